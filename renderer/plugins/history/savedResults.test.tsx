import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import type { Artifact } from '../../projects/model/artifact';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { PluginCategory } from '../../projects/model/pluginDefinition';
import type { Project } from '../../projects/model/project';
import { createGenerationJob } from '../../projects/results/queueJobs';
import { entryGenerationContext } from './historyEntries';
import { mergeCategoryHistory, mergeHistoryEntries } from './mergeHistory';
import { resolveSavedLocally } from './savedLocally';
import { channel, entry, output } from './testEntries';
import { pluginsOfCategory } from './useCategoryHistory';
import { useOtherWork } from './useOtherWork';
import { useSaveOutput, useSaveOutputs } from './useSaveOutput';

const url = 'https://x/hero.png';
const idsOf = (entries: readonly MediaHistoryEntry[]) => entries.map(({ id }) => id);

it('shows each result once, with its file, and none that the server no longer has', () => {
  const saved = output({ id: 'out_9', url, name: '14-20-03.png', localPath: '/game/2d/14-20-03.png' });
  const local = [
    entry({ id: 'msg_1', origin: 'server', outputs: [saved] }),
    entry({ id: 'msg_2', origin: 'server', outputs: [output({ url: 'https://x/gone.png' })] }),
    entry({ id: 'edit_a', origin: 'local', createdAt: '2026-07-01', outputs: [output()] }),
  ];
  const server = [entry({ id: 'msg_7', outputs: [output({ url })] }), entry({ id: 'msg_1' })];
  const merged = mergeHistoryEntries(server, local);
  expect(idsOf(merged)).toEqual(['edit_a', 'msg_7', 'msg_1']);
  const shown = { id: 'out_1', name: '14-20-03.png', localPath: '/game/2d/14-20-03.png' };
  expect(merged[1]).toMatchObject({ origin: 'server', outputs: [shown] });
  // No server can be asked.
  expect(idsOf(mergeHistoryEntries(null, local))).toEqual(['edit_a', 'msg_1', 'msg_2']);
});

it('has the history of the whole tab, whatever plugin of it is chosen', async () => {
  const pictures = ['image.artwork', 'ui_icon.skill_icon', 'sprite.sprite', 'sprite.sprite_editor'];
  const definitions = [...pictures, 'sound.bgm', 'three_d.ai_maker'].map((pluginType) => ({
    pluginType,
    category: pluginType.split('.')[0],
    displayName: pluginType,
    manifest: { supportedInputModes: ['prompt_only'] },
  }));
  const services = { plugins: { list: async () => definitions }, workChannels: { listByProject: async () => [] } };
  const shownWith = async (category: PluginCategory) => {
    const plugins = await pluginsOfCategory(services as unknown as AppServices, 'prj_1', category);
    return plugins.map(({ plugin }) => plugin.pluginType);
  };
  expect(await shownWith('image')).toEqual(pictures);
  expect(await shownWith('sprite')).toEqual(pictures);
  expect(await shownWith('sound')).toEqual(['sound.bgm']);
});

it('never lets a page of the server hide a finished result, or show it again under another number', () => {
  const artwork = channel('image.artwork');
  const finished = entry({ outputs: [output({ url })] });
  const items = [{ key: 'msg_1', channel: artwork, plugin: null, entry: finished }];
  const pages = [
    { pluginType: 'image.artwork', entry: entry({ status: 'pending' }) },
    { pluginType: 'image.artwork', entry: entry({ id: 'msg_9', outputs: [output({ url })] }) },
    { pluginType: 'sprite.sprite', entry: entry({ id: 'msg_2', createdAt: '2026-07-01' }) },
    { pluginType: null, entry: entry({ id: 'msg_3' }) },
  ];
  const merged = mergeCategoryHistory(items, pages, artwork, new Set(['msg_3']));
  expect(merged.map((item) => [item.key, item.channel.pluginType, item.entry.outputs.length])).toEqual([
    ['msg_2', 'sprite.sprite', 0],
    ['msg_1', 'image.artwork', 1],
  ]);
});

it('lists what the other plugins of the tab are making, to whoever has asked for it', async () => {
  const jobs = ['image.artwork', 'ui_icon.skill_icon', 'sound.bgm'].map((pluginType) => {
    const context = { projectId: 'prj_1', pluginType, pluginName: pluginType };
    return { ...createGenerationJob(context, 'A lighthouse'), status: 'running' };
  });
  const showTo = (project: Partial<Project>) => {
    const getById = async () => project;
    const services = { projects: { getById }, queue: { listByProject: async () => jobs } } as unknown as AppServices;
    const { result } = renderHook(() => useOtherWork({ ...channel('image.artwork'), projectId: 'prj_1' }), {
      wrapper: ({ children }) => (
        <QueryClientProvider client={new QueryClient()}>
          <ServicesProvider services={services}>{children}</ServicesProvider>
        </QueryClientProvider>
      ),
    });
    return () => result.current.map(({ pluginType, entry }) => [pluginType, entry.status]);
  };
  const shownToOther = showTo({ remoteConnectionAccess: 'other-account' });
  const shown = showTo({});
  await waitFor(() => expect(shown()).toEqual([['ui_icon.skill_icon', 'pending']]));
  await act(() => new Promise((done) => setTimeout(done, 20)));
  expect(shownToOther()).toEqual([]);
});

it('finds the files of results: where the history says, or where they were saved later', async () => {
  const names = Array.from({ length: 40 }, (_, index) => `${index}.png`);
  const entries = names.map((name, index) =>
    entry({ id: `msg_${index}`, outputs: [output({ url: `https://x/${name}`, localPath: `/game/2d/${name}` })] }),
  );
  const elsewhere = {
    ref: { type: 'local_path', value: '/desktop/0.png' },
    metadata: { sourceUrl: 'https://x/0.png' },
  } as unknown as Artifact;
  const files = {
    // The first two were deleted. One list answers for the rest.
    listDir: vi.fn(async () => names.slice(2).map((name) => ({ path: `/game/2d/${name}` }))),
    exists: vi.fn(async (path: string) => path === '/desktop/0.png'),
  };
  const found = await resolveSavedLocally(entries, [], [elsewhere], files as never);
  expect(found.map(({ savedLocally }) => savedLocally)).toEqual(names.map((_, index) => index !== 1));
  expect(found[0]?.outputs[0]?.localPath).toBe('/desktop/0.png');
  expect([files.listDir.mock.calls.length, files.exists.mock.calls.length]).toEqual([1, 3]);
});

function renderSave({ isInProject }: { isInProject: boolean }) {
  const files = new Set<string>(['/desktop/hero.png']);
  const scopedFs = {
    exists: async (path: string) => files.has(path),
    mkdir: async () => {},
    selectExportDirectory: vi.fn(async () => '/desktop'),
    downloadToFile: async (_url: string, path: string) => void files.add(path),
    moveToNew: async (from: string, to: string) => !files.has(to) && files.delete(from) && files.add(to).has(to),
    delete: async (path: string) => files.delete(path),
    revealInFolder: vi.fn(async () => {}),
  };
  const artifacts = { save: vi.fn(async (_artifact: Artifact) => {}) };
  const mediaHistory = {
    downloadOutput: async (_context: unknown, given: { localPath?: string }) =>
      isInProject ? { ...given, localPath: '/game/2d/hero.png' } : given,
  };
  const services = { scopedFs, artifacts, mediaHistory } as unknown as AppServices;
  const context = entryGenerationContext({ channel: channel('image.artwork'), plugin: null });
  const { result } = renderHook(() => ({ save: useSaveOutput(context), saveAll: useSaveOutputs(2) }), {
    wrapper: ({ children }) => <ServicesProvider services={services}>{children}</ServicesProvider>,
  });
  return { ...result.current, context, files, scopedFs, artifacts };
}

it('asks where to save a result whose file is gone from a project without a folder', async () => {
  const { save, files, scopedFs, artifacts } = renderSave({ isInProject: false });
  const { success, message } = await save(output({ url, localPath: '/gone/hero.png' }), { entry: entry() });
  expect([success, files.size]).toEqual([true, 2]);
  const [[path]] = scopedFs.revealInFolder.mock.calls as unknown as [[string]];
  expect(path).not.toBe('/desktop/hero.png');
  expect(message).toBe(`Saved ${path.replace('/desktop/', '')}.`);
  expect(artifacts.save.mock.calls[0]?.[0]).toMatchObject({
    ref: { value: path },
    metadata: { historyEntryId: 'msg_1', sourceUrl: url },
  });

  // Several that are called the same.
  const chooseFolder = async () => '/desktop';
  await Promise.all(['a', 'b', 'c'].map((id) => save(output({ url: `${url}?${id}`, id }), { chooseFolder })));
  expect([files.size, scopedFs.selectExportDirectory.mock.calls.length]).toEqual([5, 1]);

  scopedFs.selectExportDirectory.mockResolvedValue(null as never);
  expect((await save(output({ url }))).success).toBe(false);
  expect(files.size).toBe(5);
});

it('asks once where to save several, and opens one folder', async () => {
  const { saveAll, context, files, scopedFs } = renderSave({ isInProject: false });
  const [a, b, c] = ['a', 'b', 'c'].map((id) => ({
    output: output({ url: `${url}?${id}`, id }),
    context,
    entry: entry(),
  }));
  expect(await saveAll([a!, b!, c!])).toBe(true);
  const { selectExportDirectory, revealInFolder } = scopedFs;
  expect([files.size, selectExportDirectory.mock.calls.length, revealInFolder.mock.calls.length]).toEqual([4, 1, 1]);

  // What can't be saved ends it.
  expect(await saveAll([{ ...a!, output: output({}) }, b!, c!])).toBe(false);
  expect(files.size).toBe(5);
});

it('saves into the project without a question, and shows what is there already', async () => {
  const { save, scopedFs, artifacts } = renderSave({ isInProject: true });
  const presses = [save(output({ url }), { reveal: false }), save(output({ url }), { reveal: false })];
  expect((await Promise.all(presses)).map(({ success }) => success)).toEqual([true, true]);
  expect(artifacts.save).toHaveBeenCalledOnce();
  expect([scopedFs.selectExportDirectory, scopedFs.revealInFolder].map(({ mock }) => mock.calls.length)).toEqual([
    0, 0,
  ]);
  expect((await save(output({ url, localPath: '/desktop/hero.png' }))).success).toBe(true);
  expect([scopedFs.revealInFolder.mock.calls, artifacts.save.mock.calls.length]).toEqual([[['/desktop/hero.png']], 1]);
});
