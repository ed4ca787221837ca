import { act, fireEvent, render, renderHook, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ReactNode } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { ResponseSchema } from '../../core/api/apiClient';
import { type AppServices, ServicesProvider } from '../../core/services';
import { createProject } from '../../projects/model/project';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import { loadProjectTree } from '../explorer/loadProjectTree';
import type { ProjectAsset } from '../model/projectAsset';
import { AssetImportRegistry } from './assetImportRegistry';
import { collectProjectAssets } from './collectProjectAssets';
import { queueAssetCopy } from './copyAsset';
import { isPreviewableImage, readImagePreview } from './imagePreview';
import { ProjectAssetBrowser, type ProjectAssetBrowserProps } from './ProjectAssetBrowser';
import { assetKindForFileName } from './projectAssets';
import { useProjectAssets } from './useProjectAssets';

const CODE = '/sky/code-editor';
const project = {
  ...createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/sky' }),
  remoteProjectId: 7,
};
const hero: ProjectAsset = { id: 'a', name: 'hero.png', kind: 'image', origin: 'x', localPath: '/sky/2d/hero.png' };

let fs: MockScopedFileSystem;
beforeEach(async () => {
  localStorage.clear();
  fs = new MockScopedFileSystem();
  await fs.mkdir(`${CODE}/assets`);
  await fs.mkdir('/sky/2d');
  await fs.writeTextFile('/sky/2d/hero.png', 'hero');
});

/** A project with pictures and models, here and on the server. */
function services(): AppServices {
  const output = { id: 'o1', name: 'hero.png', kind: 'image', seed: '', aspect: '1:1' };
  const plugin = (pluginType: string, category: string) => ({
    pluginType,
    category,
    displayName: pluginType.toUpperCase(),
    manifest: { supportedInputModes: ['prompt_only'] },
  });
  const model = (id: number, content: object, status = 'completed') => ({
    id,
    role: 'assistant',
    status,
    createdAt: `2026-01-0${id}`,
    content,
  });
  return {
    scopedFs: fs,
    plugins: { list: async () => [plugin('img', 'image'), plugin('maker', 'three_d'), plugin('code.godot', 'code')] },
    workChannels: { listByProject: async () => [] },
    mediaHistory: {
      listEntries: async ({ pluginType }: { pluginType: string }) => {
        if (pluginType !== 'img') throw new Error('unreadable');
        return [
          {
            id: 'e1',
            createdAt: '2026-01-03',
            outputs: [{ ...output, localPath: '\\SKY\\2d\\hero.png', url: 'https://x/1' }],
          },
          { id: 'e2', createdAt: '2026-01-04', outputs: [output, { ...output, id: 'o2', url: 'https://x/1' }] },
        ];
      },
    },
    threeDGeneration: {
      // The second page leads back to the first.
      listHistory: async (_: unknown, { cursor }: { cursor: number | null }) => ({
        items: cursor
          ? [model(2, { result: 'https://x/b', result_format: 'fbx' })]
          : [model(1, { result: 'https://x/a' }), model(5, {})],
        hasNext: true,
        nextCursor: 9,
      }),
    },
    apiClient: {
      send: async () => {
        throw new Error('offline');
      },
    },
    codeGraph: { invalidate: vi.fn(async () => {}) },
  } as unknown as AppServices;
}

it('tells files and pictures by their names', () => {
  const names = ['A.GLB', 'a.ogg', 'a.ts', 'a.webp', 'a.txt', 'png'];
  expect(names.map(assetKindForFileName)).toEqual(['model', 'audio', 'sound_code', 'image', null, null]);
  expect(['a.JPG', 'a.b.apng', 'a.webp', 'png'].map(isPreviewableImage)).toEqual([
    'image/jpeg',
    'image/apng',
    null,
    null,
  ]);
});

it('previews pictures up to 20 MB', async () => {
  const files = (size: number) => ({
    stat: async () => ({ exists: true, isFile: true, isDirectory: false, size, modifiedAtMs: 0 }),
    readFileBase64: async () => ({ contentsBase64: 'AA==', mimeHint: '' }),
  });
  expect(await readImagePreview(files(20_971_520), '/a.png', 'a.png')).toBe('data:image/png;base64,AA==');
  await expect(readImagePreview(files(20_971_521), '/a.png', 'a.png')).rejects.toThrow('up to 20 MB');
});

it('collects each file once, newest first, from whatever can be read', async () => {
  await fs.writeTextFile('/sky/2d/notes.txt', '');
  await fs.writeTextFile('/sky/sound/wind.ogg', '');
  const assets = await collectProjectAssets(services(), project);
  expect(assets.map(({ id, name, origin }) => [id, name, origin])).toEqual([
    ['img:e1:o1', 'hero.png', 'IMG'],
    ['maker:server_2:model_2', 'model_2.fbx', 'MAKER'],
    ['maker:server_1:model_1', 'model_1.glb', 'MAKER'],
    ['disk:/sky/sound/wind.ogg', 'wind.ogg', 'sound'],
  ]);
});

it('asks for no further page once nobody waits for the assets', async () => {
  const app = services();
  const leaving = new AbortController();
  const firstPage = await app.threeDGeneration.listHistory({} as never, { limit: 1 });
  const listHistory = vi.spyOn(app.threeDGeneration, 'listHistory').mockImplementation(async () => {
    leaving.abort();
    return firstPage;
  });
  await collectProjectAssets(app, project, { signal: leaving.signal });
  expect(listHistory).toHaveBeenCalledOnce();
});

describe('queueAssetCopy', () => {
  const copy = (asset: ProjectAsset, folder = CODE) => queueAssetCopy(fs, asset, '/sky', CODE, folder);

  it('copies under a free name, from the project, the web or a text', async () => {
    expect(await Promise.all([copy(hero), copy(hero)])).toEqual([`${CODE}/hero.png`, `${CODE}/hero (2).png`]);
    const elsewhere = { ...hero, localPath: '/home/secret.png' };
    await fs.writeTextFile('/home/secret.png', 'secret');
    await expect(copy(elsewhere)).rejects.toThrow('The original asset file is unavailable.');
    const downloaded = await copy({ ...elsewhere, name: '../w.png', url: 'https://x/1' }, `${CODE}/assets`);
    expect(downloaded).toMatch(/^\/sky\/code-editor\/assets\/[^/]+$/);
    expect(await fs.readTextFile(downloaded)).toBe('mock-download:https://x/1');
    const code = await copy({ ...hero, localPath: undefined, kind: 'sound_code', name: 's.js', code: 'play()' });
    expect(await fs.readTextFile(code)).toBe('play()');
  });

  it.each([
    ['/sky', 'outside the code project'],
    [`${CODE}/../2d`, 'outside the code project'],
    [`${CODE}/gone`, 'no longer exists'],
  ])('refuses %s', (folder, message) => expect(copy(hero, folder)).rejects.toThrow(message));
});

it('copies an asset into a folder once, unless asked again or the copy is gone', async () => {
  const app = services();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={app}>{children}</ServicesProvider>
  );
  const tree = await loadProjectTree(fs, { id: CODE, name: 'code-editor' });
  const projectTree = { mode: 'disk' as const, tree, reload: vi.fn(async () => {}) };
  const codeFolder = { projectId: project.id, pluginType: 'code.godot', rootPath: CODE };
  const options = { project, codeFolder, projectTree, selectedFolderId: `${CODE}/assets` };
  const listPlugins = vi.spyOn(app.plugins, 'list');
  const { result, rerender } = renderHook((now) => useProjectAssets({ ...options, ...now }), {
    wrapper,
    initialProps: { shown: false, projectTree },
  });
  expect(listPlugins).not.toHaveBeenCalled();
  rerender({ shown: true, projectTree });
  await waitFor(() => expect(result.current.panel.assets).toHaveLength(3));
  // There may be more after a look elsewhere.
  listPlugins.mockClear();
  rerender({ shown: false, projectTree });
  rerender({ shown: true, projectTree });
  await waitFor(() => expect(listPlugins).toHaveBeenCalled());
  const add = (force = false) => act(() => result.current.panel.onAddAsset('img:e1:o1', force));
  const path = `${CODE}/assets/hero.png`;
  expect([await add(), await add(), await add(true)]).toEqual([path, path, `${CODE}/assets/hero (2).png`]);
  expect(app.codeGraph.invalidate).toHaveBeenCalledWith(codeFolder, ['assets/hero.png']);
  expect(result.current.panel).toMatchObject({
    assetTargetName: 'assets',
    addedAssetPaths: { 'img:e1:o1': `${CODE}/assets/hero (2).png` },
  });
  // Another program deletes the copy.
  await fs.delete(`${CODE}/assets/hero (2).png`);
  rerender({ shown: true, projectTree: { ...projectTree, tree: { ...tree } } });
  await waitFor(() => expect(result.current.panel.addedAssetPaths).toEqual({}));
  expect(await add()).toBe(`${CODE}/assets/hero (2).png`);

  await fs.delete(CODE);
  expect(await add(true)).toBeNull();
  expect(result.current.panel.assetsError).toBe('Target folder no longer exists.');
});

it('reads the newest results of the server, and the older ones for whoever looks for them', async () => {
  const get = vi.fn(async (path: string, schema: ResponseSchema<unknown>) => {
    const query = new URL(path, 'https://x').searchParams;
    const [from, limit] = [Number(query.get('cursor')), Number(query.get('limit'))];
    const items = Array.from({ length: limit }, (_, index) => ({
      id: 1000 - from - index,
      role: 'assistant',
      status: 'completed',
      createdAt: '2026-01-01',
      categoryCode: query.get('category'),
      content: { result: `https://x/${from + index}.png` },
    }));
    return schema.parse({ items, nextCursor: `${from + limit}`, hasNext: from + limit < 1000 });
  });
  const app = { ...services(), apiClient: { get } } as unknown as AppServices;
  const tree = await loadProjectTree(fs, { id: CODE, name: 'code-editor' });
  const options = {
    project,
    codeFolder: { projectId: project.id, pluginType: 'code.godot', rootPath: CODE },
    shown: true,
    projectTree: { mode: 'disk' as const, tree, reload: vi.fn(async () => {}) },
    selectedFolderId: null,
  };
  const { result } = renderHook(() => useProjectAssets(options), {
    wrapper: ({ children }) => <ServicesProvider services={app}>{children}</ServicesProvider>,
  });
  const ofServer = () => result.current.panel.assets.filter(({ id }) => id.includes('msg_')).length;
  await waitFor(() => expect(ofServer()).toBe(200));
  expect(get).toHaveBeenCalledTimes(2);
  act(() => result.current.panel.onSeekAssets?.());
  await waitFor(() => expect(ofServer()).toBe(2000));
  expect(result.current.panel.onSeekAssets).toBeUndefined();
});

it('starts anew where the stored imports are damaged', () => {
  localStorage.setItem('quorvel.code.assetImports.v1', '{"version":2,"entries":{"t":{"a":"/x"}}}');
  expect(AssetImportRegistry.list('t')).toEqual({});
  AssetImportRegistry.record('t', 'a', '/y');
  AssetImportRegistry.record('u', 'b', '/z');
  expect(AssetImportRegistry.read()).toEqual({ t: { a: '/y' }, u: { b: '/z' } });
});

describe('ProjectAssetBrowser', () => {
  const many = Array.from({ length: 130 }, (_, index) => ({ ...hero, id: `${index}`, name: `p${index}.png` }));
  function open(props: Partial<ProjectAssetBrowserProps>) {
    const all = {
      assets: many,
      addedPaths: {},
      loading: false,
      live: true,
      targetName: 'art',
      onAdd: async () => null,
    };
    render(
      <ServicesProvider services={services()}>
        <ProjectAssetBrowser {...all} {...props} />
      </ServicesProvider>,
    );
    return userEvent.setup();
  }
  const count = () => document.querySelectorAll('li').length;

  it('shows 60 at a time, and the first 60 again for another search', () => {
    open({});
    fireEvent.click(screen.getByText('Load more'));
    expect(count()).toBe(120);
    const search = screen.getByLabelText('Search assets');
    fireEvent.change(search, { target: { value: 'P' } });
    expect(count()).toBe(60);
    fireEvent.change(search, { target: { value: 'zebra' } });
    screen.getByText('No matching assets');
  });

  it('finds what people type, also in names from a Mac', () => {
    open({ assets: many.slice(0, 2).map((asset, n) => ({ ...asset, name: ['한글.png'.normalize('NFD'), 'b'][n]! })) });
    fireEvent.change(screen.getByLabelText('Search assets'), { target: { value: '한글' } });
    expect(count()).toBe(1);
  });

  it('shows pictures from their files where the service has none, or none any more', async () => {
    await fs.writeTextFile('/sky/sprite-editor/walk.png', 'drawn');
    const localPath = '/sky/sprite-editor/walk.png';
    open({ assets: [undefined, 'https://x/gone.png'].map((url, id) => ({ ...hero, id: `${id}`, localPath, url })) });
    const pictures = () => Array.from(document.querySelectorAll('img'), ({ src }) => src.split(',')[1] ?? src);
    await waitFor(() => expect(pictures()).toEqual([btoa('drawn'), 'https://x/gone.png']));
    fireEvent.error(document.querySelectorAll('img')[1]!);
    await waitFor(() => expect(pictures()).toEqual([btoa('drawn'), btoa('drawn')]));
  });

  it('seeks older assets for a search, and for whoever wants more', () => {
    const onSeek = vi.fn();
    open({ assets: many.slice(0, 3), onSeek });
    fireEvent.click(screen.getByText('Load more'));
    fireEvent.change(screen.getByLabelText('Search assets'), { target: { value: 'p' } });
    expect(onSeek).toHaveBeenCalledTimes(2);
  });

  it('adds what is checked one by one, and tries the failed ones again', async () => {
    let isFull = true;
    const onAdd = vi.fn(async (id: string) => {
      if (id === '1' && isFull) throw new Error('Disk full');
      return id === '2' && isFull ? null : `/code/${id}.png`;
    });
    const user = open({ assets: many.slice(0, 3), onAdd, addedPaths: { 0: '/code/0.png' } });
    for (const box of screen.getAllByRole('checkbox')) await user.click(box);
    await user.click(screen.getByRole('button', { name: 'Add selected (3)' }));
    await screen.findByText('3/3');
    expect(screen.getAllByRole('alert').map(({ textContent }) => textContent)).toEqual([
      ...['Disk full', 'Asset could not be added'],
    ]);
    isFull = false;
    await user.click(screen.getByRole('button', { name: 'Retry failed' }));
    await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
    expect(onAdd.mock.calls.map(([id]) => id)).toEqual(['0', '1', '2', '1', '2']);
    await user.click(screen.getByRole('button', { name: 'Add copy' }));
    expect(onAdd).toHaveBeenLastCalledWith('0', true);
  });

  it('previews a sheet frame by frame, and sound code from its file', async () => {
    await fs.writeTextFile('/sky/sound/s.js', 'play()');
    const user = open({
      assets: [
        { ...hero, id: 's', name: 'walk.png', kind: 'spritesheet', localPath: undefined, url: 'https://x/walk' },
        { ...hero, id: 'c', name: 's.js', kind: 'sound_code', localPath: '/sky/sound/s.js' },
        { ...hero, id: 'm', name: 'm.glb', kind: 'model', localPath: undefined, url: 'https://x/m' },
      ],
    });
    const [sheet, sound, model] = screen.getAllByRole('button', { name: 'Preview' });
    await user.click(sheet!);
    const dialog = await screen.findByRole('dialog', { name: 'walk.png' });
    fireEvent.change(within(dialog).getByLabelText('Columns'), { target: { value: '4' } });
    fireEvent.change(within(dialog).getByLabelText('Rows'), { target: { value: '2' } });
    vi.useFakeTimers();
    try {
      fireEvent.click(within(dialog).getByRole('button', { name: 'Play' }));
      const frame = within(dialog).getByRole('img', { name: '1 / 8' });
      act(() => vi.advanceTimersByTime(700));
      expect(frame.style.backgroundPosition).toBe('100% 100%');
      act(() => vi.advanceTimersByTime(100));
      expect(frame.style.backgroundPosition).toBe('0% 0%');
    } finally {
      vi.useRealTimers();
    }
    await user.click(within(dialog).getByRole('button', { name: 'Close' }));
    await user.click(sound!);
    await screen.findByText('play()');
    await user.keyboard('{Escape}');
    await user.click(model!);
    await screen.findByText('Preview unavailable');
  });
});
