import { beforeEach, describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { errorMessage } from '../../../shared/errorMessage';
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import type { UnsavedWork } from '../../core/ports/unsavedWork';
import type { AppServices } from '../../core/services';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { gate } from '../../core/testing/gate';
import { UnsavedCopy } from '../../core/unsavedCopy';
import { createProject } from '../../projects/model/project';
import { MemoryCodeWorkspaceState } from '../../withoutHost/memoryCodeWorkspaceState';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import { findExplorerNode } from '../explorer/explorerTree';
import type { CodeWorkspaceState } from '../model/codeWorkspaceState';
import { lendFolder } from './lendFolder';
import { OpenCodeFolder } from './openCodeFolder';
import { WorkbenchLayout } from './workbenchLayout';

const place = { projectId: 'p', pluginType: 'code.godot', rootPath: '/game', rootName: 'code-editor' };
const project = { ...createProject({ name: 'Sky' }), codeSourceRoots: { 'code.godot': '/game' } };

let fs: MemoryExplorerFileSystem;
let scopedFs: MockScopedFileSystem;
let states: MemoryCodeWorkspaceState;
let unsavedWork: UnsavedWork;
const codeGraph = { invalidate: async () => {}, findChanged: async () => [], build: vi.fn() };
beforeEach(async () => {
  installFakeBridge();
  states = new MemoryCodeWorkspaceState();
  unsavedWork = memoryUnsavedWork();
  fs = new MemoryExplorerFileSystem('/game');
  scopedFs = new MockScopedFileSystem();
  await scopedFs.mkdir('/game');
  for (const path of ['/game', '/game/lib']) await fs.mkdir(path);
});

/** The workbench as it is when somebody comes back to it after a restart. */
async function openFolder(texts: Record<string, string> = {}, rootPath = '/game', rootName = place.rootName) {
  for (const [name, text] of Object.entries(texts)) await fs.writeFile(`${rootPath}/${name}`, text);
  const languageServer = { startSession: async () => ({ started: false }), stopSession: async () => {} };
  const projects = { getById: async () => project };
  const machine = { projects, scopedFs, codeGraph, languageServer, unsavedWork, fileSystemForRoot: () => fs };
  const folder = new OpenCodeFolder({ ...place, rootPath, rootName }, machine as unknown as AppServices);
  const layout = new WorkbenchLayout(states, place);
  const leave = folder.show(layout);
  await vi.waitFor(() => expect(folder.tree.state.getState().phase).not.toBe('loading'));
  const node = (path: string) => findExplorerNode(folder.tree.tree, `${rootPath}/${path}`)!;
  for (const name of Object.keys(texts)) await folder.open(node(name));
  const { applyPatch } = lendFolder(folder, codeGraph).files!;
  return {
    folder,
    layout,
    leave,
    node,
    applyPatch,
    texts: folder.texts,
    type: (name: string, text: string) => folder.texts.change(`/game/${name}`, text),
    text: (name: string) => folder.texts.find(`/game/${name}`),
    said: () => [...folder.failures.state.getState().values()].map(errorMessage),
  };
}

const keptWork = async () => {
  const copy = new UnsavedCopy(unsavedWork, { projectId: 'p', editor: 'code:code.godot:code-editor' }, () => null);
  return JSON.stringify(await copy.read(z.unknown()));
};

describe('a code folder', () => {
  it('moves the texts with their files, also those that the tree does not know', async () => {
    const { folder, node, type, text } = await openFolder({ 'lib/a.gd': 'a' });
    type('lib/a.gd', 'edited');
    await folder.rename({ ...node('lib'), children: [] }, 'core');
    expect(text('core/a.gd')).toMatchObject({ content: 'edited', savedContent: 'a' });
    await folder.save('/game/core/a.gd');
    expect([await fs.readFile('/game/core/a.gd'), await fs.exists('/game/lib/a.gd')]).toEqual(['edited', false]);
  });

  it('writes nothing under an old name while a file is renamed', async () => {
    const { folder, node, type, text } = await openFolder({ 'a.gd': 'a' });
    const rename = fs.renameEntry.bind(fs);
    const held = gate();
    fs.renameEntry = async (from, to) => {
      await rename(from, to);
      await held.passed;
    };
    const renaming = folder.rename(node('a.gd'), 'b.gd');
    type('a.gd', 'edited');
    const saving = folder.save('/game/a.gd');
    held.open();
    await Promise.all([renaming, saving]);
    expect([await fs.readFile('/game/b.gd'), await fs.exists('/game/a.gd')]).toEqual(['edited', false]);
    expect(text('b.gd')?.savedContent).toBe('edited');
  });

  it('takes the text of a file that was changed while it had edits, once they are undone', async () => {
    const { type, text } = await openFolder({ 'a.gd': 'a' });
    type('a.gd', 'edited');
    await fs.writeFile('/game/a.gd', 'of another branch');
    type('a.gd', 'a');
    await vi.waitFor(() => expect(text('a.gd')?.content).toBe('of another branch'));
  });

  it('shows what a file holds by now when people come back to its tab', async () => {
    const { texts, text } = await openFolder({ 'a.gd': 'a', 'b.gd': 'b' });
    // The look at all files with which the folder opens is over.
    await fs.writeFile('/game/b.gd', 'of git');
    await vi.waitFor(() => expect(text('b.gd')?.content).toBe('of git'));
    await fs.writeFile('/game/a.gd', 'of an engine');
    texts.activate('/game/a.gd');
    await vi.waitFor(() => expect(text('a.gd')?.content).toBe('of an engine'));
  });

  it('gives a name free at once when another program has deleted its file', async () => {
    const { folder, node } = await openFolder({ 'a.gd': 'a', 'b.gd': 'b' });
    await fs.delete('/game/a.gd');
    await folder.rename(node('b.gd'), 'a.gd');
    expect(await fs.readFile('/game/a.gd')).toBe('b');
  });

  it('gives no edits up for a file that takes the place of theirs', async () => {
    const { folder, node, type, text } = await openFolder({ 'a.gd': 'a', 'b.gd': 'b' });
    type('a.gd', 'only here');
    await fs.delete('/game/a.gd');
    await folder.refresh();
    await folder.rename(node('b.gd'), 'a.gd');
    expect(text('a.gd')).toMatchObject({ content: 'only here', savedContent: 'a' });
  });

  it('says that it is gone, and keeps its tree and what is unsaved until it is back', async () => {
    const { folder, type, text, said } = await openFolder({ 'a.gd': 'a' });
    type('a.gd', 'edited');
    await scopedFs.delete('/game');
    await folder.save('/game/a.gd');
    await folder.refresh().catch(() => {});
    const gone = 'Working directory not available: /game';
    const unsaved = folder.saving.state.getState().get('/game/a.gd');
    expect([said(), errorMessage(unsaved)]).toEqual([[gone], gone]);
    expect([folder.tree.tree.children?.length, text('a.gd')?.savedContent]).toEqual([2, 'a']);

    await scopedFs.mkdir('/game');
    await folder.refresh();
    expect([said(), folder.saving.state.getState().size]).toEqual([[], 0]);
    await folder.save('/game/a.gd');
    expect(await fs.readFile('/game/a.gd')).toBe('edited');
  });

  it('goes on saying that a file could not be saved when the explorer is read again', async () => {
    const { folder, type } = await openFolder({ 'a.gd': 'a' });
    type('a.gd', 'edited');
    vi.spyOn(fs, 'writeFile').mockRejectedValueOnce(new Error('ENOSPC: no space left on device'));
    await folder.save('/game/a.gd');
    await folder.refresh();
    expect([...folder.saving.state.getState().keys()]).toEqual(['/game/a.gd']);
  });

  it('shows a picture as it is now', async () => {
    const draw = async (content: string) => {
      await scopedFs.writeTextFile('/game/a.png', content);
      await fs.writeFile('/game/a.png', content);
    };
    await draw('drawn');
    const { folder, text } = await openFolder({ 'a.png': 'drawn' });
    await draw('drawn anew');
    await folder.refresh();
    const now = `data:image/png;base64,${btoa('drawn anew')}`;
    await vi.waitFor(() => expect(text('a.png')?.previewSrc).toBe(now));
  });

  it('tells files apart whose names differ in case only', async () => {
    const { folder, type } = await openFolder({ 'a.gd': 'small' });
    await fs.writeFile('/game/A.gd', 'capital');
    type('a.gd', 'edited');
    expect(await Promise.all(['a', 'A'].map((name) => folder.readText(`/game/${name}.gd`)))).toEqual([
      'edited',
      'capital',
    ]);
  });

  it('says why a file can’t be opened until one can', async () => {
    const { folder, said } = await openFolder({ 'a.gd': 'a' });
    const readBytes = fs.readBytes.bind(fs);
    fs.readBytes = () => Promise.reject(new Error('EBUSY'));
    folder.texts.close(['/game/a.gd']);
    await folder.openPath('a.gd');
    expect(said()).toEqual(['EBUSY']);
    fs.readBytes = readBytes;
    await folder.openPath('a.gd');
    expect([said(), folder.texts.state.getState().activeId]).toEqual([[], '/game/a.gd']);
  });

  it('comes back with what was left unsaved although its project has moved', async () => {
    const { type } = await openFolder({ 'lib/a.gd': 'a' });
    type('lib/a.gd', 'only here');
    await vi.waitFor(async () => expect(await keptWork()).toContain('only here'));
    fs = new MemoryExplorerFileSystem('/moved');
    for (const path of ['/moved', '/moved/lib']) await fs.mkdir(path);
    await scopedFs.mkdir('/moved');
    const { folder } = await openFolder({ 'lib/a.gd': 'a' }, '/moved');
    await vi.waitFor(() => expect(folder.texts.find('/moved/lib/a.gd')?.content).toBe('only here'));
  });

  it('comes back with what was left unsaved after every crash, also outside of its project', async () => {
    const { type } = await openFolder({ 'a.gd': 'a' }, '/game', '/game');
    const keep = vi.spyOn(unsavedWork, 'keep');
    type('a.gd', 'only here');
    for (let crash = 1; crash <= 3; crash++) {
      await vi.waitFor(() => expect(keep).toHaveBeenCalledTimes(crash), 5000);
      const { text } = await openFolder({}, '/game', '/game');
      await vi.waitFor(() => expect(text('a.gd')?.content).toBe('only here'));
    }
  });

  it('comes back with its tabs and with what was left unsaved, also where the files have changed or gone', async () => {
    const first = await openFolder({ 'a.gd': 'a', 'b.gd': 'b', 'lib/c.gd': 'c', 'gone.gd': 'x', 'saved.gd': '' });
    first.type('a.gd', 'a, edited');
    first.type('saved.gd', 'saved');
    first.type('gone.gd', 'x, edited');
    await vi.waitFor(async () => expect(await keptWork()).toContain('gone.gd'), 5000);
    await first.layout.flush();
    await fs.writeFile('/game/a.gd', 'by another program');
    // Saved just before the application ended.
    await fs.writeFile('/game/saved.gd', 'saved');
    for (const name of ['gone.gd', 'lib/c.gd']) await fs.delete(`/game/${name}`);

    const { texts, folder, text } = await openFolder();
    await vi.waitFor(() => expect(texts.all()).toHaveLength(4));
    expect(texts.all().map(({ name }) => name)).toEqual(['a.gd', 'b.gd', 'gone.gd', 'saved.gd']);
    expect(text('saved.gd')?.savedContent).toBe('saved');
    expect(text('a.gd')).toMatchObject({ content: 'a, edited', savedContent: 'a' });
    expect(text('gone.gd')).toMatchObject({ content: 'x, edited', savedContent: 'x' });
    const asked = vi.spyOn(folder.overwriting, 'ask');
    await folder.save('/game/a.gd');
    await folder.save('/game/gone.gd');
    expect(asked).toHaveBeenCalledOnce();
    expect(await fs.readFile('/game/gone.gd')).toBe('x, edited');

    // People have answered what becomes of the rest.
    texts.discardAll();
    await vi.waitFor(async () => expect(await keptWork()).toBe('null'), 5000);
  });

  it('keeps what is unsaved for whoever has left with its disk, although the next person goes on without saving', async () => {
    const { folder, layout, leave, type, text } = await openFolder({ 'a.gd': 'a', 'b.gd': 'b' });
    const guard = () => useCodeEditorGuard.getState().handlers;
    type('a.gd', 'only here');
    await scopedFs.delete('/game');
    guard()?.discardAll();
    expect(guard()?.getDirtyNames()).toEqual([]);
    leave();
    await vi.waitFor(async () => expect(await keptWork()).toContain('only here'));
    await vi.waitFor(() => expect(text('a.gd')).toBeUndefined());

    await scopedFs.mkdir('/game');
    folder.show(layout);
    await vi.waitFor(() => expect(text('a.gd')).toMatchObject({ content: 'only here', savedContent: 'a' }));
    guard()?.discardAll();
    await vi.waitFor(async () => expect(await keptWork()).toBe('null'));
    expect(text('a.gd')?.content).toBe('a');
  });

  it('writes nothing over unsaved texts that it can not read, until people begin without them', async () => {
    const first = await openFolder({ 'a.gd': 'a', 'b.gd': 'b' });
    first.type('a.gd', 'a, edited');
    first.type('b.gd', 'b, edited');
    await vi.waitFor(async () => expect(await keptWork()).toContain('b.gd'), 5000);
    const before = await keptWork();
    const refusal = new Error('Another program is using this file');
    vi.spyOn(unsavedWork, 'readPiece').mockRejectedValueOnce(refusal);

    const { folder, texts, text, node } = await openFolder();
    const asked = () => folder.unread.state.getState().subject;
    // Nobody could answer before the screen was there.
    await vi.waitFor(() => expect(unsavedWork.readPiece).toHaveBeenCalled());
    const hide = folder.unread.show();
    vi.mocked(unsavedWork.readPiece).mockRejectedValueOnce(refusal);
    const opening = folder.open(node('a.gd'));
    await vi.waitFor(() => expect(asked()).toBe(refusal));
    expect([texts.all(), await keptWork()]).toEqual([[], before]);
    folder.unread.answer('again');
    await opening;
    expect([text('a.gd')?.content, text('b.gd')?.content]).toEqual(['a, edited', 'b, edited']);

    const setAside = vi.spyOn(unsavedWork, 'setAside');
    vi.spyOn(unsavedWork, 'read').mockRejectedValue(refusal);
    const later = await openFolder();
    later.folder.unread.show();
    const without = later.folder.open(later.node('a.gd'));
    await vi.waitFor(() => expect(later.folder.unread.state.getState().subject).toBe(refusal));
    later.folder.unread.answer('without');
    await without;
    expect(setAside).toHaveBeenCalled();
    expect(later.texts.unsaved()).toEqual([]);
    hide();
  });

  it('brings back the rest when a piece of the unsaved texts is gone, and says so', async () => {
    const first = await openFolder({ 'a.gd': 'a', 'b.gd': 'b' });
    first.type('a.gd', 'a, edited');
    first.type('b.gd', 'b, edited');
    await vi.waitFor(async () => expect(await keptWork()).toContain('b.gd'), 5000);
    vi.spyOn(unsavedWork, 'readPiece').mockRejectedValueOnce(Object.assign(new Error(), { code: 'ENOENT' }));
    const { texts } = await openFolder();
    await vi.waitFor(() => expect(texts.state.getState().isIncomplete).toBe(true));
    expect(texts.unsaved().map(({ content }) => content)).toEqual(['b, edited']);
  });

  it('asks before it is left with unsaved texts, and forgets no tab that another folder has', async () => {
    const { layout, leave, type, texts } = await openFolder({ 'a.gd': 'a' });
    type('a.gd', 'edited');
    expect(useCodeEditorGuard.getState().handlers?.getDirtyNames()).toEqual(['a.gd']);
    leave();
    expect(useCodeEditorGuard.getState().handlers).toBeNull();
    texts.close(['/game/a.gd']);
    await layout.flush();
    expect((await states.load(place)) as CodeWorkspaceState).toMatchObject({ openFileIds: ['/game/a.gd'] });
  });
});
const patchOf = (path: string, removed: string, added: string): AgentPatch => {
  const unifiedDiff = `--- a/${path}\n+++ b/${path}\n@@ -1,1 +1,1 @@\n-${removed}\n+${added}\n`;
  return { baseGraphVersion: 1, validation: [], changes: [{ path, operation: 'modify', reason: '', unifiedDiff }] };
};

describe('a patch', () => {
  const beside = { content: 'new\r\nend\r\ntyped\r\n', savedContent: 'new\r\nend\r\n' };
  it.each([
    ['beside it', 'readBytes', 'old\r\nend\r\ntyped\r\n', beside],
    ['beside it', 'writeFile', 'old\r\nend\r\ntyped\r\n', beside],
    // The next save asks which of the two shall stay.
    [
      'in the same place',
      'writeFile',
      'typed\r\nend\r\n',
      { content: 'typed\r\nend\r\n', savedContent: 'old\r\nend\r\n' },
    ],
  ] as const)('keeps what is typed %s during %s of its files', async (_, step, typed, expected) => {
    const { folder, applyPatch, type, text } = await openFolder({ 'a.gd': 'old\r\nend\r\n' });
    const [begun, held] = [gate(), gate()];
    const run = fs[step].bind(fs) as (...values: string[]) => Promise<never>;
    fs[step] = async (...values: string[]) => {
      begun.open();
      await held.passed;
      return run(...values);
    };
    const applying = applyPatch(patchOf('a.gd', 'old', 'new'));
    await begun.passed;
    type('a.gd', typed);
    held.open();
    await applying;
    expect(await fs.readFile('/game/a.gd')).toBe('new\r\nend\r\n');
    expect(text('a.gd')).toMatchObject(expected);
    const asked = vi.spyOn(folder.overwriting, 'ask');
    await folder.save('/game/a.gd');
    expect(asked).toHaveBeenCalledTimes(expected.savedContent.startsWith('new') ? 0 : 1);
  });

  it('writes over nothing that is saved while its files are written', async () => {
    const { folder, applyPatch, type, text } = await openFolder({ 'a.gd': 'old\nend\n' });
    const write = fs.writeFile.bind(fs);
    const [writing, held] = [gate(), gate()];
    fs.writeFile = async (path, text) => {
      const isPatch = text === 'new\nend\n';
      writing.open();
      if (isPatch) await held.passed;
      return write(path, text);
    };
    const applying = applyPatch(patchOf('a.gd', 'old', 'new'));
    await writing.passed;
    type('a.gd', 'old\nend\nsaved\n');
    const saving = folder.save('/game/a.gd');
    // The save gets as far as it can.
    await new Promise((resolve) => setImmediate(resolve));
    held.open();
    await Promise.all([applying, saving]);
    expect(await fs.readFile('/game/a.gd')).toBe('new\nend\nsaved\n');
    expect(text('a.gd')).toMatchObject({ content: 'new\nend\nsaved\n', savedContent: 'new\nend\nsaved\n' });
  });

  it('asks about unsaved edits, however its path is written', async () => {
    const { folder, applyPatch, type } = await openFolder({ 'a.gd': 'old\n' });
    type('a.gd', 'old\nmine\n');
    const asked = vi.spyOn(folder.patching, 'ask');
    await expect(applyPatch(patchOf('./a.gd', 'old', 'new'))).rejects.toThrow('unsaved changes');
    expect(asked).toHaveBeenCalledOnce();
    expect(await fs.readFile('/game/a.gd')).toBe('old\n');
  });

  it('says which file keeps it from being made', async () => {
    const { folder, applyPatch, type } = await openFolder({ 'a.gd': 'old\n' });
    type('a.gd', 'old\nmine\n');
    await fs.writeFile('/game/a.gd', 'of git\n');
    vi.spyOn(folder.patching, 'ask').mockResolvedValue('save');
    vi.spyOn(folder.overwriting, 'ask').mockResolvedValue(false);
    const reason = /^a\.gd: another program has changed this file/;
    await expect(applyPatch(patchOf('a.gd', 'old', 'new'))).rejects.toThrow(reason);
    await expect(folder.texts.saveAll()).rejects.toThrow(reason);
  });

  it('discards unsaved edits only for a change that fits what stays', async () => {
    const { folder, applyPatch, type, text } = await openFolder({ 'a.gd': 'old\n' });
    type('a.gd', 'mine\n');
    vi.spyOn(folder.patching, 'ask').mockResolvedValue('discard');
    await expect(applyPatch(patchOf('a.gd', 'mine', 'new'))).rejects.toThrow('Nothing was discarded');
    expect(text('a.gd')).toMatchObject({ content: 'mine\n', savedContent: 'old\n' });
    const writeFile = vi.spyOn(fs, 'writeFile').mockRejectedValueOnce(new Error('The disk is full'));
    await expect(applyPatch(patchOf('a.gd', 'old', 'new'))).rejects.toThrow('full');
    expect(text('a.gd')?.content).toBe('mine\n');
    await applyPatch(patchOf('a.gd', 'old', 'new'));
    expect(writeFile).toHaveBeenCalledTimes(2);
    expect(text('a.gd')).toMatchObject({ content: 'new\n', savedContent: 'new\n' });
  });
});
