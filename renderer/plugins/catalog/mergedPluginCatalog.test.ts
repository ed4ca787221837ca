// @vitest-environment node
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { ApiClient, ResponseSchema } from '../../core/api/apiClient';
import { AuthRetryApiClient } from '../../core/api/authRetryApiClient';
import { SessionStore } from '../../core/sessionStore';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { FetchApiClient } from '../../withoutHost/fetchApiClient';
import { BuiltinPluginRepository } from './builtinPluginRepository';
import { MergedPluginCatalog } from './mergedPluginCatalog';

interface StandInService {
  url: string;
  control: {
    reset(): Promise<void>;
    clearRequests(): Promise<void>;
    requests(path: string): Promise<unknown[]>;
    answer(planned: object): Promise<void>;
    release(): Promise<void>;
  };
  close(): Promise<void>;
}

let service: StandInService;
let catalog: MergedPluginCatalog;

beforeAll(async () => {
  // The service is Node's code: an import statement would check it with the types of the page.
  const { startService } = await vi.importActual<{ startService(): Promise<StandInService> }>(
    '../../../service/createService',
  );
  service = await startService();
  // The service loads all that it draws with, which takes its time beside other tests.
}, 60_000);
afterAll(() => service.close());
beforeEach(async () => {
  await service.control.reset();
  await service.control.clearRequests();
  catalog = new MergedPluginCatalog(
    new FetchApiClient(`${service.url}/external-api`, async () => null),
    new BuiltinPluginRepository(),
  );
});
afterEach(() => vi.restoreAllMocks());

const typesOf = (plugins: { pluginType: string | null }[]) => plugins.map(({ pluginType }) => pluginType);
const answerPlugins = (plugins: object[]) =>
  service.control.answer({ method: 'GET', path: '/plugins', body: { plugins } });
const entry = (pluginKey: string, more: object = {}) => ({
  id: 1,
  title: pluginKey,
  pluginKey,
  creditPrice: { billingType: 'FIXED', credit: '10' },
  ...more,
});

it('joins the plugins of the server and the built-in ones', async () => {
  const plugins = await catalog.list();
  const named = (pluginType: string) => plugins.find((plugin) => plugin.pluginType === pluginType);
  expect(typesOf(plugins).slice(0, 2)).toEqual(['planning.game_planning', 'image.artwork']);
  expect(typesOf(plugins).slice(-2)).toEqual(['code.godot', 'sprite.sprite_editor']);
  expect(new Set(typesOf(plugins)).size).toBe(plugins.length);
  expect(named('image.artwork')).toMatchObject({
    id: 'plg_image_artwork',
    displayName: 'Artwork',
    manifest: { workspaceLayoutType: 'ImageGenerationWorkspace', creditCost: { base: 10, variable: false } },
  });
  // The server's words and price on what the application does itself.
  expect(named('code.godot')).toMatchObject({
    id: 'plg_code_godot',
    displayName: 'Godot code editor',
    manifest: {
      displayName: 'Godot code editor',
      supportedExportAdapters: ['source_bundle', 'raw_files'],
      creditCost: { base: 15, variable: true },
    },
  });
});

it('hides two plugins from the lists, yet finds them', async () => {
  expect(typesOf(await catalog.list())).not.toContain('code.unity');
  expect(typesOf(await catalog.listCatalog())).not.toContain('code.unity');
  expect(await catalog.getByPluginType('code.unity')).toMatchObject({ displayName: 'Unity code agent' });
});

it('asks once for each language, in that language', async () => {
  const [korean] = await Promise.all([catalog.list('ko'), catalog.listCatalog('ko'), catalog.list('en')]);
  await catalog.getByPluginType('image.artwork');
  expect(korean[1]?.displayName).toBe('게임 아트');
  expect(await service.control.requests('/plugins')).toHaveLength(2);
});

it('asks again when an account is found out meanwhile', async () => {
  await service.control.answer({ method: 'GET', path: '/plugins', hold: true });
  const api = new AuthRetryApiClient(new FetchApiClient(`${service.url}/external-api`, async () => null), {
    onAuthFailure: () => {},
    refresh: async () => {},
    skipPaths: new Set(),
    getSessionEpoch: () => SessionStore.getState().sessionEpoch,
  });
  const plugins = new MergedPluginCatalog(api, new BuiltinPluginRepository()).list();
  await vi.waitFor(async () => expect(await service.control.requests('/plugins')).toHaveLength(1));
  SessionStore.getState().setAccount('cus_mina');
  await service.control.release();
  expect(typesOf(await plugins)).toContain('image.artwork');
});

it('lists what it cannot run, in the order of the catalogue', async () => {
  await answerPlugins([
    entry('PIXEL_WIZARD', { sortNum: 2 }),
    entry('ART_GENERATOR', { sortNum: 1, description: null }),
    entry('GENERAL_GAME_DESIGN_AGENT'),
  ]);
  const listed = await catalog.listCatalog();
  expect(typesOf(listed)).toEqual([null, 'image.artwork', null]);
  expect(listed[1]).toMatchObject({ title: 'ART_GENERATOR', description: '', sortNum: 1 });
  expect(typesOf(await catalog.list())).toEqual(['image.artwork', 'code.godot', 'sprite.sprite_editor']);
});

it('leaves out an entry that makes no sense, and no other', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await answerPlugins([
    entry('ART_GENERATOR'),
    entry('CURATION_SOUND_BGM_GENERATOR', { creditPrice: { billingType: 'FIXED', credit: '1.5' } }),
    { id: 'x' },
  ]);
  expect(typesOf(await catalog.listCatalog())).toEqual(['image.artwork']);
  expect(typesOf(await catalog.list())).toEqual(['image.artwork', 'code.godot', 'sprite.sprite_editor']);
  expect(warn).toHaveBeenCalledTimes(2);
});

it('makes do with the built-in plugins until the server answers', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await service.control.answer({ method: 'GET', path: '/plugins', status: 503, body: {}, times: 4 });
  const [plugins] = await Promise.all([catalog.list(), catalog.list()]);
  expect(typesOf(plugins)).toEqual(['code.godot', 'sprite.sprite_editor']);
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    'Plugin catalog unavailable; using local definitions.',
    expect.objectContaining({ status: 503 }),
  );
  expect(await catalog.getByPluginType('image.artwork')).toMatchObject({
    displayName: 'image.artwork',
    availability: 'disabled',
  });
  expect(await catalog.getByPluginType('image.standing_image')).toBeNull();
  await expect(catalog.listCatalog()).rejects.toMatchObject({ status: 503 });

  expect(typesOf(await catalog.list())).toContain('image.artwork');
});

it('makes do with the built-in plugins also while the server is slow, and waits for its answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const get = vi.fn(async (_path: string, schema: ResponseSchema<unknown>) => {
    await new Promise((resolve) => setTimeout(resolve, 40_000));
    return schema.parse({ plugins: [entry('ART_GENERATOR')] });
  });
  const slow = new MergedPluginCatalog({ get } as unknown as ApiClient, new BuiltinPluginRepository());
  const early = slow.list();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(typesOf(await early)).toEqual(['code.godot', 'sprite.sprite_editor']);
  const late = slow.list();
  await vi.advanceTimersByTimeAsync(15_000);
  await late;
  const last = slow.list();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(typesOf(await last)).toContain('image.artwork');
  expect(get).toHaveBeenCalledExactlyOnceWith('/plugins', expect.anything(), { language: 'en' });
});

it('disables a built-in plugin that only the server could run', async () => {
  const [editor] = await new BuiltinPluginRepository().list();
  const painter = {
    ...editor,
    pluginType: 'image.painter',
    manifest: { ...editor?.manifest, pluginKind: 'generation' },
  };
  const builtins = { list: async () => [], getByPluginType: async () => painter as PluginDefinition };
  const api = new FetchApiClient(`${service.url}/external-api`, async () => null);
  expect(await new MergedPluginCatalog(api, builtins).getByPluginType('image.painter')).toMatchObject({
    pluginType: 'image.painter',
    availability: 'disabled',
  });
});
