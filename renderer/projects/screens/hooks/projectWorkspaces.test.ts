// @vitest-environment node
import { expect, it } from 'vitest';
import { buildWorkspaceTabs, pickWorkspacePlugin } from './projectWorkspaces';

const category = (categoryCode: string, sortNum: number, isActive = true) => ({
  categoryCode,
  displayName: `${categoryCode} (server)`,
  sortNum,
  isActive,
});

it.each([
  [null, ['game-design', '2d', '3d', 'sound']],
  [[], ['game-design', '2d', '3d', 'sound']],
  [
    [category('GAME_DESIGN', 0, false), category('IMAGE_GENERATION', 2), category('SOUND_GENERATION', 1)],
    ['sound', '2d'],
  ],
  [[category('VIBE_CODING_AGENT', 0), category('NEW_THING', 1)], []],
])('shows the categories of %j, and always the editors', (categories, expected) => {
  expect(buildWorkspaceTabs(categories).map(({ tab }) => tab)).toEqual([...expected, 'code-editor', 'sprite-editor']);
});

it('names the tabs as the server does', () => {
  expect(buildWorkspaceTabs([category('SOUND_GENERATION', 1)])).toEqual([
    { tab: 'sound', label: 'SOUND_GENERATION (server)' },
    { tab: 'code-editor', label: null },
    { tab: 'sprite-editor', label: null },
  ]);
});

it('picks what the address asks for, or the first of what there is', () => {
  const plugins = (...keys: string[]) => keys.map((key) => ({ key, plugin: key.toUpperCase() }));
  const workspaces = [
    { key: '2d', plugins: plugins('artwork', 'icon') },
    { key: 'sound', plugins: plugins('bgm') },
    { key: '3d', plugins: [] },
  ];
  const pick = (...wanted: [string, string?, 'first'?]) => {
    const { workspace, plugin } = pickWorkspacePlugin(workspaces, ...wanted);
    return [workspace?.key, plugin];
  };
  expect(pick('2d', 'icon')).toEqual(['2d', 'ICON']);
  expect(pick('sound', 'icon')).toEqual(['sound', 'BGM']);
  expect(pick('3d')).toEqual(['3d', undefined]);
  expect(pick('gone', 'icon')).toEqual([undefined, undefined]);
  expect(pick('gone', 'icon', 'first')).toEqual(['2d', 'ICON']);
});
