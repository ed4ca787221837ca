// @vitest-environment node
import { expect, it } from 'vitest';
import { packProject } from '../archive/packProject';
import { drawPng } from '../testing/writeApng';
import { readEntrySprite } from './entrySprite';

it('opens what was kept of an animation, and how it looks where nothing was or another program has changed it', async () => {
  const [animation, changed] = [drawPng(2, 2, 1), drawPng(2, 2, 2)];
  const project = await packProject({ frames: [] } as never, new Map(), new Blob([animation]));
  const kept = new Uint8Array(await project.arrayBuffer());
  const context = {
    projectId: 'prj_1',
    pluginType: 'sprite.sprite_editor',
    category: 'sprite',
    pluginName: '',
  } as const;
  // As another workspace hands it over: without the entry.
  const read = async (seed: string, file: typeof animation | null, document = kept) => {
    const sources = {
      scopedFs: { readFileBytes: async () => file ?? Promise.reject(new Error('ENOENT')) },
      remoteAssets: { readArrayBuffer: () => Promise.reject(new Error('offline')) },
      mediaHistory: { readDocument: async (_: unknown, id: string) => (id === 'edit_1' ? document : null) },
    };
    const output = {
      id: 'out_1',
      name: 'walk.png',
      kind: 'spritesheet',
      seed,
      aspect: '1:1',
      localPath: '/a',
    } as const;
    return (await readEntrySprite(sources, context, { outputs: [output] })).bytes;
  };
  expect(await read('edit_1', animation)).toBe(kept);
  expect(await read('edit_1', null)).toBe(kept);
  expect(await read('edit_1', animation, kept.slice(0, 50))).toBe(animation);
  expect(await read('edit_1', changed)).toBe(changed);
  // It is still being copied, or git has left a pointer in its place.
  for (const broken of [changed.slice(0, -20), new Uint8Array()]) expect(await read('edit_1', broken)).toBe(kept);
  expect(await read('edit_2', animation)).toBe(animation);
});
