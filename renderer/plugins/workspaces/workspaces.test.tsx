/*
 * Checks the way from a project and a plugin type to an open workspace: the context built for it,
 * the loading of its layout, the bar above it, the provisional document workspace and the older
 * work channel addresses. Components are rendered through `show` over one hand-made services
 * record, which answers from `all` and `channel`. Where something should lead elsewhere, the test
 * reads the route from `NavigationStore`; that store is shared, so it is set back to home before
 * each test.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { type ComponentType, lazy, type ReactElement } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { NavigationStore } from '../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { createWorkChannelRecord, parseWorkChannel, type WorkChannel } from '../../projects/model/workChannel';
import { definePlugin } from '../catalog/definePlugin';
import { LegacyWorkChannelRoute } from './LegacyWorkChannelRoute';
import { ProjectPluginWorkspace, type WorkspaceLayouts } from './ProjectPluginWorkspace';
import { buildProjectPluginContext, type PluginWorkspaceProps } from './projectPluginContext';
import { DocumentWorkspace } from './provisional/ProvisionalPluginWorkspace';
import { WorkspaceBar } from './WorkspaceBar';

/**
 * No category is passed, yet the tests expect `sound` for `sound.bgm`. The order of the input
 * modes matters: the first test expects the first one, `prompt_only`, for a plugin without an
 * older channel.
 */
const pluginOf = (pluginType: string, displayName: string, availability: PluginDefinition['availability']) =>
  definePlugin({
    pluginType,
    displayName,
    availability,
    shortDescription: `All about ${displayName}`,
    outputs: [],
    manifest: {
      supportedInputModes: ['prompt_only', 'none'],
      workspaceLayoutType: 'AudioWorkspace',
      supportedExportAdapters: [],
    },
  });
const music = pluginOf('sound.bgm', 'Music', 'available');
const effects = pluginOf('sound.sfx', 'Effects', 'available');
const voice = pluginOf('sound.voice', 'Voice', 'disabled');
const artwork = pluginOf('image.artwork', 'Artwork', 'available');
const all = [music, effects, voice, artwork];

/**
 * Name and input mode differ from what `music` gives (`Old theme` against `Music`, `none` against
 * `prompt_only`), so an expectation shows which of the two a value came from. The id stands after
 * the spread and so replaces any that the record brings along.
 */
const channel: WorkChannel = {
  ...createWorkChannelRecord({
    projectId: 'prj_1',
    folderId: null,
    name: 'Old theme',
    category: 'sound',
    pluginType: 'sound.bgm',
    inputMode: 'none',
  }),
  id: 'wc_1',
};

const services = {
  plugins: {
    list: async () => all,
    getByPluginType: async (type: string) => all.find(({ pluginType }) => pluginType === type) ?? null,
  },
  projects: { getById: async (id: string) => (id === 'prj_1' ? {} : null) },
  workChannels: {
    // Answers with the channel of `prj_1` whatever project is asked for, so a caller that must not
    // mix projects has to compare `projectId` itself.
    listByProject: async () => [channel],
    // Nobody has opened its project yet.
    getById: async () => null,
  },
} as unknown as AppServices;

const layoutsWith = (layouts: Partial<WorkspaceLayouts>) => layouts as WorkspaceLayouts;
const show = (element: ReactElement) => render(<ServicesProvider services={services}>{element}</ServicesProvider>);
const route = () => NavigationStore.getState().route;

beforeEach(() => NavigationStore.setState({ route: { name: 'home' } }));

it('takes name and input mode from an older work channel, else from the plugin', () => {
  expect(buildProjectPluginContext('prj_1', music)).toEqual({
    scopeKey: 'prj_1:sound.bgm',
    projectId: 'prj_1',
    pluginType: 'sound.bgm',
    category: 'sound',
    name: 'Music',
    inputMode: 'prompt_only',
  });
  expect(buildProjectPluginContext('prj_1', music, channel)).toMatchObject({
    name: 'Old theme',
    inputMode: 'none',
    legacyWorkChannelId: 'wc_1',
    legacyStatus: 'draft',
  });
});

it('opens the workspace that the manifest names, once it is loaded', async () => {
  // The gate holds the layout back until the test opens it, so the loading message can be read
  // before the workspace appears.
  const loaded = gate<{ default: ComponentType<PluginWorkspaceProps> }>();
  const layouts = layoutsWith({ AudioWorkspace: lazy(() => loaded.passed) });
  show(<ProjectPluginWorkspace projectId="prj_1" pluginType="sound.bgm" layouts={layouts} />);
  expect(screen.getByRole('status').textContent).toBe('Loading workspace…');
  await act(async () =>
    loaded.open({ default: ({ channel, plugin }) => `${channel.name} by ${plugin.displayName}` as never }),
  );
  // The name proves that the channel from `listByProject` reached the context: the plugin alone
  // would give `Music`.
  await screen.findByText('Old theme by Music');
});

// The rows fail for different reasons: the project is null, the plugin is null, or the plugin is
// found but disabled. The message is the same for the three, and Back aims at the given project id
// even where that project is gone.
it.each([
  ['a project that is gone', 'prj_2', 'sound.bgm'],
  ['a plugin that nobody knows', 'prj_1', 'sound.choir'],
  ['a plugin that the server no longer has', 'prj_1', 'sound.voice'],
])('leads back from %s', async (_, projectId, pluginType) => {
  show(<ProjectPluginWorkspace {...{ projectId, pluginType }} layouts={layoutsWith({})} />);
  await screen.findByText('WorkChannel not found');
  await userEvent.click(screen.getByRole('button', { name: 'Back' }));
  expect(route()).toMatchObject({ name: 'project', projectId });
});

it('leads from the bar above a workspace to another plugin of its kind', async () => {
  const bar = (plugin: PluginDefinition) => <WorkspaceBar channel={buildProjectPluginContext('prj_1', plugin)} />;
  const { unmount } = show(bar(music));
  const modules = await screen.findByRole('navigation', { name: 'Plugin modules' });
  // The labels run together in the order of `all`. The disabled Voice is among them; Artwork, of
  // another category, is not.
  expect(modules.textContent).toBe('MusicEffectsVoice');
  await userEvent.click(screen.getByRole('button', { name: 'Effects' }));
  expect(route()).toMatchObject({ projectId: 'prj_1', pluginType: 'sound.sfx', workspaceTab: 'sound' });
  // Otherwise the first bar would still be in the document, and its navigation would fail the last
  // check.
  unmount();

  show(bar(artwork));
  expect(screen.getByText('Image workspace')).toBeDefined();
  expect(screen.queryByRole('navigation')).toBeNull();
});

it('shows all that is known of a plugin whose runs are yet to come', () => {
  const run = (hour: string, status: string) => ({ id: hour, status, startedAt: `2026-06-18T${hour}:00:00Z` });
  // The runs are handed over out of order. Their numbers follow the start time and the newest
  // stands first: 12 o'clock becomes Run #3, 11 o'clock Run #2 and 10 o'clock Run #1.
  const legacyChannel = parseWorkChannel({
    ...channel,
    inputMode: 'document',
    runRecords: [run('10', 'failed'), run('12', 'completed'), run('11', 'running')],
  });
  const planner = definePlugin({
    pluginType: 'planning.notes',
    displayName: 'Notes',
    availability: 'available',
    shortDescription: '',
    outputs: [{ key: 'sheet', label: 'Sheet', kind: 'spritesheet', required: true, multiple: true }],
    manifest: {
      supportedInputModes: ['document'],
      workspaceLayoutType: 'DocumentWorkspace',
      supportedExportAdapters: ['raw_files'],
    },
  });
  show(
    <ProjectPluginWorkspace
      {...{ projectId: 'prj_1', pluginType: 'planning.notes', plugin: planner, legacyChannel }}
      layouts={layoutsWith({ DocumentWorkspace })}
    />,
  );
  // Read without waiting: `planner` isn't in `all`, but plugin and channel come as props, so the
  // workspace can show them at once.
  expect(screen.getByRole('heading', { name: 'Old theme' })).toBeDefined();
  expect([screen.getByText('draft'), screen.getByText('Draft')]).toHaveLength(2);
  expect(screen.getByText('Sheet ×N').nextSibling?.textContent).toBe('Sprite Sheet · required · awaiting run');
  expect(
    screen.getAllByText(/^Run #/).map((line) => [line.textContent, line.closest('div')?.lastChild?.textContent]),
  ).toEqual([
    ['Run #3', 'completed'],
    ['Run #2', 'running'],
    ['Run #1', 'failed'],
  ]);
  for (const name of ['Run', 'Add to queue']) {
    expect(screen.getByRole<HTMLButtonElement>('button', { name }).disabled).toBe(true);
  }
});

it('leads from the address of a work channel to its plugin, but not into another project', async () => {
  const openProjectPlugin = vi.spyOn(NavigationStore.getState(), 'openProjectPlugin');
  // The list holds `wc_1` here too, though it belongs to `prj_1`; the route has to notice that and
  // must not navigate.
  const { rerender } = show(<LegacyWorkChannelRoute projectId="prj_2" workChannelId="wc_1" />);
  await screen.findByText('WorkChannel not found');
  expect(openProjectPlugin).not.toHaveBeenCalled();
  // `rerender` replaces the whole tree, so the provider that `show` adds has to be repeated. The
  // route component stays mounted and must react to the new project id.
  rerender(
    <ServicesProvider services={services}>
      <LegacyWorkChannelRoute projectId="prj_1" workChannelId="wc_1" />
    </ServicesProvider>,
  );
  await waitFor(() => expect(route()).toMatchObject({ projectId: 'prj_1', pluginType: 'sound.bgm' }));
  vi.restoreAllMocks();
});
