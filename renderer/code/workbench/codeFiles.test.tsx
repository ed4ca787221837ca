import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { describe, expect, it, vi } from 'vitest';
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import { type AppServices, ServicesProvider } from '../../core/services';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { gate } from '../../core/testing/gate';
import { findExplorerNode } from '../explorer/explorerTree';
import { useProjectTree } from '../explorer/useProjectTree';
import { engineProfileOf } from '../model/engineProfile';
import { MemoryExplorerFileSystem } from '../services/memoryExplorerFileSystem';
import { useAgentPatches } from './useAgentPatches';
import { useCodeFiles } from './useCodeFiles';
import { useOpenFiles } from './useOpenFiles';

const folder = { projectId: 'p', pluginType: 'code.godot', rootPath: '/game' };
const language = { notifyDidOpen() {}, notifyDidChange() {}, notifyDidClose() {} };

async function openWorkbench(texts: Record<string, string>) {
  installFakeBridge();
  const fs = new MemoryExplorerFileSystem('/game');
  for (const path of ['/game', '/game/lib']) await fs.mkdir(path);
  for (const [name, text] of Object.entries(texts)) await fs.writeFile(`/game/${name}`, text);
  const codeGraph = { invalidate: async () => {}, isCurrent: async () => true };
  const services = { fileSystemForRoot: () => fs, codeGraph, scopedFs: fs } as unknown as AppServices;
  const askAboutUnsaved = vi.fn(async () => 'cancel' as const);
  const mayOverwrite = vi.fn(async () => false);
  const { result } = renderHook(
    () => {
      const tree = useProjectTree('/game', engineProfileOf('code.godot'));
      const tabs = useOpenFiles();
      const files = useCodeFiles({ folder, tree, tabs, language, mayOverwrite });
      return {
        tree,
        tabs,
        files,
        patches: useAgentPatches({ folder, fs: files.fs, texts: files.texts, askAboutUnsaved }),
      };
    },
    {
      wrapper: ({ children }: { children: ReactNode }) => (
        <ServicesProvider services={services}>{children}</ServicesProvider>
      ),
    },
  );
  await waitFor(() => expect(result.current.tree.tree.children?.length).toBeGreaterThan(0));
  const node = (path: string) => findExplorerNode(result.current.tree.tree, `/game/${path}`)!;
  for (const name of Object.keys(texts)) await act(() => result.current.files.open(node(name)));
  return {
    ...{ fs, result, node, askAboutUnsaved, mayOverwrite },
    type: (name: string, text: string) => act(() => result.current.files.change(`/game/${name}`, text)),
    tab: (name: string) => result.current.tabs.find(`/game/${name}`),
  };
}

const patchOf = (path: string, removed: string, added: string): AgentPatch => {
  const name = path.replace('./', '');
  const unifiedDiff = `--- a/${path}\n+++ b/${path}\n@@ -1,1 +1,1 @@\n-${removed}\n+${added}\n`;
  return { baseGraphVersion: 1, validation: [], changes: [{ path, operation: 'modify', reason: name, unifiedDiff }] };
};

describe('a patch', () => {
  it.each([
    ['beside it', 'old\nend\ntyped\n', { content: 'new\nend\ntyped\n', savedContent: 'new\nend\n' }],
    // The next save asks which of the two shall stay.
    ['in the same place', 'typed\nend\n', { content: 'typed\nend\n', savedContent: 'old\nend\n' }],
  ])('keeps what is typed %s while its files are written', async (_, typed, expected) => {
    const { fs, result, type, tab, mayOverwrite } = await openWorkbench({ 'a.gd': 'old\nend\n' });
    const write = fs.writeFile.bind(fs);
    const writing = gate();
    fs.writeFile = async (path, text) => {
      await writing.passed;
      return write(path, text);
    };
    const applying = result.current.patches.applyPatch(patchOf('a.gd', 'old', 'new'));
    await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
    type('a.gd', typed);
    writing.open();
    await act(() => applying);
    expect(await fs.readFile('/game/a.gd')).toBe('new\nend\n');
    expect(tab('a.gd')).toMatchObject(expected);
    await act(() => result.current.files.save('/game/a.gd').catch(() => {}));
    expect(mayOverwrite).toHaveBeenCalledTimes(expected.savedContent.startsWith('new') ? 0 : 1);
  });

  it('asks about unsaved edits, however its path is written', async () => {
    const { fs, result, type, askAboutUnsaved } = await openWorkbench({ 'a.gd': 'old\n' });
    type('a.gd', 'old\nmine\n');
    await expect(result.current.patches.applyPatch(patchOf('./a.gd', 'old', 'new'))).rejects.toThrow('unsaved changes');
    expect(askAboutUnsaved).toHaveBeenCalledOnce();
    expect(await fs.readFile('/game/a.gd')).toBe('old\n');
  });
});

describe('the tabs', () => {
  it('go with a renamed folder, also those that the tree did not know', async () => {
    const { fs, result, node, type, tab } = await openWorkbench({ 'lib/a.gd': 'a' });
    const before = { ...node('lib'), children: [] };
    type('lib/a.gd', 'edited');
    const renamed = await act(() => result.current.tree.renameEntry(before, 'core'));
    act(() => void result.current.files.follow(before, renamed));
    expect(tab('core/a.gd')).toMatchObject({ content: 'edited', savedContent: 'a' });
    await act(() => result.current.files.save('/game/core/a.gd'));
    expect([await fs.readFile('/game/core/a.gd'), await fs.exists('/game/lib/a.gd')]).toEqual(['edited', false]);
    // The editor learns of the new name when it is drawn.
    act(() => result.current.files.type('/game/lib/a.gd', () => 'typed'));
    expect(tab('core/a.gd')).toMatchObject({ content: 'typed', savedContent: 'edited' });
  });

  it('are not all saved while one of them is being edited again', async () => {
    const { fs, result, type } = await openWorkbench({ 'a.gd': '', 'b.gd': '' });
    type('a.gd', 'first');
    type('b.gd', 'second');
    const write = fs.writeFile.bind(fs);
    fs.writeFile = async (path, text) => {
      if (path === '/game/b.gd') type('a.gd', 'first, and more');
      return write(path, text);
    };
    await act(() => expect(result.current.files.saveAll()).rejects.toThrow('changed while saving'));
    await act(() => result.current.files.saveAll());
    expect(await fs.readFile('/game/a.gd')).toBe('first, and more');
  });

  it('give back a file that another program has deleted', async () => {
    const { fs, result } = await openWorkbench({ 'a.gd': 'text' });
    await fs.delete('/game/a.gd');
    await act(() => result.current.files.save('/game/a.gd'));
    expect(await fs.readFile('/game/a.gd')).toBe('text');
  });
});
