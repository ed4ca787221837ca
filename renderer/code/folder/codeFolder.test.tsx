import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import { PresentationProvider } from '../../plugins/workspaces/presentation';
import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import { createProject, type Project, withCodeSourceRoot } from '../../projects/model/project';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import type { CodeWorkspaceStates, ExplorerFileSystem } from '../model/codeServices';
import { type CodeWorkspaceState, DEFAULT_EDITOR_PREFERENCES } from '../model/codeWorkspaceState';
import { ConnectFolderPrompt } from './ConnectFolderPrompt';
import { connectProjectFolder, switchCodeFolder } from './connectFolder';
import { prepareCodeRoot } from './prepareCodeRoot';
import { resolveCodeRoot } from './resolveCodeRoot';
import { textsOnDisk } from './textFiles';
import { WorkbenchLayout } from './workbenchLayout';

const local = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/home/u/game' });
const cloud = createProject({ name: 'Cloud' });
const channel: ProjectPluginContext = {
  scopeKey: 's',
  projectId: cloud.id,
  pluginType: 'code.godot',
  category: 'code',
  name: 'Godot / 코드',
  inputMode: 'prompt_only',
};

/** Projects and a disk on which the given folders lie. */
async function setUp(...folders: string[]) {
  const scopedFs = new MockScopedFileSystem();
  for (const folder of folders) await scopedFs.mkdir(folder);
  const stored = new Map([local, cloud].map((project) => [project.id, project]));
  const projects = {
    list: async () => [...stored.values()],
    getById: async (id: string) => stored.get(id) ?? null,
    save: async (project: Project) => {
      stored.set(project.id, project);
      return project;
    },
  };
  return { services: { scopedFs, projects } as unknown as AppServices, scopedFs, stored };
}

it('finds the code of a plugin', () => {
  const linked = { ...channel, legacyCodeSource: { kind: 'linked_folder' as const, path: ' D:\\old ' } };
  expect(resolveCodeRoot(withCodeSourceRoot(local, 'code.godot', ' D:\\games\\proj '), linked)).toBe('D:\\games\\proj');
  expect(resolveCodeRoot(withCodeSourceRoot(local, 'code.unity', '/unity'), linked)).toBe('D:\\old');
  expect(resolveCodeRoot(local, channel)).toBe('/home/u/game/code-editor');
  expect(resolveCodeRoot(cloud, channel)).toBe('~/dev/Godot _ 코드');
  expect(resolveCodeRoot(null, { ...channel, name: ' ' })).toBe('~/dev/project');
});

describe('prepareCodeRoot', () => {
  it('makes the default folder alone', async () => {
    const { scopedFs } = await setUp('/home/u/game');
    await prepareCodeRoot(scopedFs, local, '/home/u/game/code-editor');
    expect(await scopedFs.stat('/home/u/game/code-editor')).toMatchObject({ isDirectory: true });
    await prepareCodeRoot(scopedFs, local, '~/dev/game');

    const prepare = (codeRoot: string, project: Project | null = local) => prepareCodeRoot(scopedFs, project, codeRoot);
    await expect(prepare('/chosen')).rejects.toThrow('Working directory not available: /chosen');
    await expect(prepare('/home/u/game/code-editor/gone', null)).rejects.toThrow('Working directory not available');
    await scopedFs.delete('/home/u/game/code-editor');
    await scopedFs.writeTextFile('/home/u/game/code-editor', 'a file');
    await expect(prepare('/home/u/game/code-editor')).rejects.toThrow('Working directory not available');
    await scopedFs.delete('/home/u/game');
    await expect(prepare('/home/u/game/code-editor')).rejects.toThrow('Project directory not available: /home/u/game');
  });
});

it('shows no text where a file holds none', async () => {
  const latin1 = new Uint8Array([0x67, 0x6c, 0x54, 0x46, 0xe9]);
  const stat = async () => ({ size: latin1.length });
  const fs = { stat, readBytes: async () => latin1 } as unknown as ExplorerFileSystem;
  const { read } = textsOnDisk(fs, new MockScopedFileSystem(), async () => {});
  const names = ['hero.glb', 'jump.ogg', 'title.TTF', 'old.lua', 'hero.webp'];
  const files = await Promise.all(names.map((name) => read({ id: `/game/${name}`, name })));
  expect(files.map(({ readonlyReason }) => readonlyReason)).toEqual(['type', 'type', 'type', 'encoding', 'encoding']);
});

describe('another folder', () => {
  it('becomes that of a plugin once it is there', async () => {
    const { services, stored } = await setUp('/code');
    const change = (rootPath: string, projectId = local.id) =>
      switchCodeFolder(services, { projectId, pluginType: 'code.godot', rootPath });
    await expect(change(' ')).rejects.toThrow('A code folder is required.');
    await expect(change('/code', 'prj_gone')).rejects.toThrow('The project could not be loaded.');
    await expect(change('/gone')).rejects.toThrow('The selected code folder no longer exists.');
    expect(stored.get(local.id)).toBe(local);
    await change(' /code ');
    expect(stored.get(local.id)?.codeSourceRoots).toEqual({ 'code.godot': '/code' });
  });

  it('becomes that of a project unless another project has it', async () => {
    const { services, scopedFs, stored } = await setUp('/new', '/taken/.quorvel');
    await scopedFs.writeTextFile('/taken/.quorvel/project.json', '{}');
    const connect = (rootPath: string, projectId = cloud.id) => connectProjectFolder(services, { projectId, rootPath });
    await expect(connect('')).rejects.toThrow('A project folder is required.');
    await expect(connect('/HOME/u/game/')).rejects.toThrow('This folder is already connected to another project.');
    await expect(connect('/taken')).rejects.toThrow('This folder already contains an QUORVEL project.');
    expect(await connect('/Home/u/game', local.id)).toBe(local);
    expect(stored.get(cloud.id)).toBe(cloud);
    expect(await connect('/new')).toMatchObject({ storageMode: 'local', quorvelRootPath: '/new', managedRoot: false });
    expect(await scopedFs.listDir('/new')).toEqual([]);
  });

  it('is asked for where a project has none', async () => {
    const { services, scopedFs, stored } = await setUp('/new');
    const picked = gate<string>();
    vi.spyOn(scopedFs, 'selectDirectory').mockResolvedValueOnce('/home/u/game').mockReturnValueOnce(picked.passed);
    render(
      <ServicesProvider services={services}>
        <PresentationProvider>
          <ConnectFolderPrompt channel={channel} />
        </PresentationProvider>
      </ServicesProvider>,
    );
    const button = screen.getByRole('button', { name: 'Connect project folder' });
    await userEvent.click(button);
    expect(screen.getByRole('alert').textContent).toBe('This folder is already connected to another project.');
    await userEvent.click(button);
    expect(screen.queryByRole('alert')).toBeNull();
    expect(screen.getByRole('button', { name: 'Connecting…' })).toHaveProperty('disabled', true);
    await act(async () => picked.open('/new'));
    expect(stored.get(cloud.id)?.quorvelRootPath).toBe('/new');
  });
});

describe('WorkbenchLayout', () => {
  const scope = { projectId: 'prj_1', pluginType: 'code.godot' };
  const tabs = { openFileIds: ['/a', '/b'], activeFileId: '/b' };
  const stored: CodeWorkspaceState = {
    panels: { bottomHidden: true, chatHidden: false, bottomTab: 'assets' },
    editor: { ...DEFAULT_EDITOR_PREFERENCES, fontSize: 20 },
    leftWidth: 300,
    rightWidth: 400,
    bottomHeight: 200,
    ...tabs,
  };
  const rest = (ms = 400) => vi.advanceTimersByTimeAsync(ms);
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => {
    vi.useRealTimers();
    localStorage.clear();
  });

  async function open(state: CodeWorkspaceState | null, load = async () => state) {
    const save = vi.fn<CodeWorkspaceStates['save']>(async () => true);
    const layout = new WorkbenchLayout({ load, save }, scope);
    return { layout, save, lastTabs: await layout.lastTabs };
  }

  it('brings back the last visit, and saves nothing before its tabs are open', async () => {
    const { layout, save, lastTabs } = await open(stored);
    expect({ ...layout.state.getState(), ...lastTabs }).toEqual(stored);
    layout.keepTabs(tabs);
    await rest();
    expect(save).not.toHaveBeenCalled();
    layout.resize('left', 310);
    layout.keepTabs({ openFileIds: ['/a'], activeFileId: '/a' });
    await rest();
    expect(save.mock.calls).toEqual([[scope, { ...stored, openFileIds: ['/a'], activeFileId: '/a', leftWidth: 310 }]]);
  });

  it('saves once after many changes, within the limits of the panels', async () => {
    const { layout, save } = await open(null);
    layout.keepTabs({ openFileIds: [], activeFileId: null });
    for (const size of [300, 400, 648]) {
      layout.splitter('left').onChange(size);
      await rest(300);
    }
    layout.resize('right', -40);
    expect(save).not.toHaveBeenCalled();
    await rest();
    expect(save).toHaveBeenCalledTimes(1);
    expect(save.mock.lastCall?.[1]).toMatchObject({ leftWidth: 520, rightWidth: 280, bottomHeight: 220 });
  });

  it('tries again after a save that failed', async () => {
    const { layout, save } = await open(stored);
    layout.keepTabs(tabs);
    save.mockResolvedValueOnce(false);
    layout.resize('left', 420);
    await rest();
    layout.keepTabs(tabs);
    await rest();
    expect(save).toHaveBeenCalledTimes(2);
  });

  it('starts from the defaults when nothing can be read', async () => {
    const { layout, save } = await open(null, () => Promise.reject(new Error('gone')));
    layout.keepTabs({ openFileIds: [], activeFileId: null });
    layout.resize('bottom', 300);
    await layout.flush();
    expect(save.mock.lastCall?.[1]).toMatchObject({ editor: DEFAULT_EDITOR_PREFERENCES, bottomHeight: 300 });
  });
});
