import { describe, expect, it, vi } from 'vitest';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import { createProject } from '../../projects/model/project';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { SimulatedTerminal } from '../../withoutHost/simulatedTerminal';
import type { LineTerminalEvent } from '../model/codeServices';
import { type CodeWorkspaceState, DEFAULT_EDITOR_PREFERENCES } from '../model/codeWorkspaceState';
import { CodeWorkspaceStateStore } from './codeWorkspaceStateStore';
import { DesktopExplorerFileSystem } from './desktopExplorerFileSystem';
import { DesktopTerminal } from './desktopTerminal';
import { DesktopLanguageServerService } from './languageServerService';
import { readSourceFile } from './readSourceFile';

describe('DesktopExplorerFileSystem', () => {
  it('registers its folder once, and again after a failure', async () => {
    let isThere = false;
    const host = installFakeBridge(({ op }) => {
      if (op === 'registerProjectRoot' && !isThere) throw new Error('Path is outside the allowed scope');
      return { entries: [] };
    });
    const fs = new DesktopExplorerFileSystem('C:\\Game\\');
    await expect(fs.getRoot()).rejects.toThrow('outside the allowed scope');
    isThere = true;
    await Promise.all(['', '.', '/', 'scripts\\a', 'D:/x', '\\\\server\\x'].map((path) => fs.listDir(path)));
    expect(host.argsOf('registerProjectRoot')).toHaveLength(2);
    expect(host.argsOf('listDir').map(({ path }) => path)).toEqual([
      ...['C:\\Game\\', 'C:\\Game\\', 'C:\\Game\\', 'C:\\Game\\scripts\\a', 'D:/x', '\\\\server\\x'],
    ]);
  });

  it('gives back every byte of a text, and knows what is none', async () => {
    const files = new Map<unknown, Uint8Array>();
    installFakeBridge(({ op, args }) => {
      if (op === 'writeFileBytes') files.set(args.path, args.bytes as Uint8Array);
      const bytes = files.get(args.path) ?? new Uint8Array();
      if (op === 'stat') return { size: args.path === '/game/huge.log' ? 20 * 1024 * 1024 + 1 : bytes.length };
      if (op !== 'readFiles') return {};
      return { contents: (args.names as string[]).map((name) => files.get(`${args.path}${name}`) ?? null) };
    });
    const fs = new DesktopExplorerFileSystem('/game');
    const text = '\uFEFFusing 한글;\r\n// \uFFFD stands here on purpose 🎮';
    await fs.writeFile('a.cs', text);
    expect([...(files.get('/game/a.cs') ?? [])].slice(0, 3)).toEqual([0xef, 0xbb, 0xbf]);
    expect(await fs.readFile('a.cs')).toBe(text);
    expect(await readSourceFile(fs, 'a.cs')).toEqual({ text });

    // "한글" as older Korean editors write it.
    await fs.writeBytes('euc-kr.lua', new Uint8Array([0xc7, 0xd1, 0xb1, 0xdb]));
    expect(await readSourceFile(fs, 'euc-kr.lua')).toMatchObject({ readonlyReason: 'encoding' });
    expect(await readSourceFile(fs, 'huge.log')).toEqual({ text: '', readonlyReason: 'size' });
  });
});

describe('MemoryExplorerFileSystem', () => {
  it('lists, moves and refuses as a disk does', async () => {
    const fs = new MemoryExplorerFileSystem('~/dev/game');
    await fs.createEntry('/r/a', 'folder');
    await fs.writeFile('\\r\\a\\deep\\x.txt', '한');
    await fs.createEntry('/r/a.txt', 'file');
    await fs.renameEntry('/r/a', '/r/b/');
    expect(await fs.listDir('/r/')).toEqual([
      { path: '/r/a.txt', name: 'a.txt', kind: 'file' },
      { path: '/r/b', name: 'b', kind: 'directory' },
    ]);
    expect(await fs.readFile('/r/b/deep/x.txt')).toBe('한');
    expect(await fs.stat('/r/b/deep/x.txt')).toMatchObject({ isFile: true, size: 3, modifiedAtMs: 3 });
    expect([await fs.exists('/r/a'), await fs.readFile('/r/a/deep/x.txt')]).toEqual([false, '']);

    await expect(fs.renameEntry('/r/b', '/r/a.txt')).rejects.toThrow('NAME_CONFLICT');
    await expect(fs.createEntry('/r/b', 'folder')).rejects.toThrow('NAME_CONFLICT');
    await expect(fs.renameEntry('/r/gone', '/r/c')).rejects.toThrow('ENOENT');
    await expect(fs.createEntry('/r/nul.txt', 'file')).rejects.toThrow('INVALID_NAME');
  });
});

describe('the terminals', () => {
  const texts = (events: LineTerminalEvent[]) =>
    events.map((event) => (event.kind === 'line' ? `${event.line.kind}: ${event.line.text}` : event.exitCode));

  it('answers a few commands without a computer', async () => {
    const terminal = new SimulatedTerminal();
    const { id } = await terminal.createSession('bash');
    const events: LineTerminalEvent[] = [];
    const unsubscribe = terminal.subscribe(id, (event) => events.push(event));
    for (const command of ['  Echo  a   b ', 'PWD', 'Git push', ' ']) await terminal.runCommand(id, command);
    unsubscribe();
    await terminal.runCommand(id, 'ls');
    expect(texts(events)).toEqual([
      ...['input: Echo  a   b', 'stdout: a b', 0],
      ...['input: PWD', 'stdout: /project', 0],
      ...['input: Git push', "stderr: Command not available in the simulated terminal: Git. Try 'help'.", 0],
    ]);
    expect((await terminal.snapshot(id)).lines).toHaveLength(10);
    await terminal.clear(id);
    expect((await terminal.snapshot(id)).lines).toEqual([]);
    await terminal.disposeSession(id);
    await expect(terminal.snapshot(id)).rejects.toThrow(`Unknown terminal session: ${id}`);
  });

  it("lists and hears only the folder's own sessions of the host", async () => {
    const view = { shellType: 'bash', cwd: '/game', busy: false };
    const host = installFakeBridge(({ op }) => {
      if (op === 'terminalCreate') return { id: 'mine', ...view };
      if (op === 'terminalList') return { sessions: ['other', 'mine'].map((id) => ({ id, ...view })) };
      return {};
    });
    const terminal = new DesktopTerminal('/game');
    expect(await terminal.listSessions()).toEqual([]);
    await terminal.createSession('bash');
    expect(await terminal.listSessions()).toEqual([{ id: 'mine', shellType: 'bash', cwd: '/game' }]);

    const events: LineTerminalEvent[] = [];
    terminal.subscribe('mine', (event) => events.push(event));
    const emit = (sessionId: string, text: string) =>
      host.emit('quorvel:code_terminal_event', { sessionId, kind: 'line', line: { kind: 'stdout', text } });
    emit('other', 'no');
    emit('mine', 'yes');
    host.emit('quorvel:code_terminal_event', { sessionId: 'mine', kind: 'ptyData', data: 'no', sequence: 1 });
    expect(texts(events)).toEqual(['stdout: yes']);
  });
});

it('names the language server of a project plugin by both', async () => {
  const host = installFakeBridge(() => ({ started: true }));
  const service = new DesktopLanguageServerService();
  const session = { projectId: 'prj_1', pluginType: 'code.godot' };
  await service.startSession({ ...session, serverId: 'auto', rootPath: '/game', activeFilePath: '' });
  await service.stopSession(session);
  const sessionKey = 'prj_1:code.godot';
  expect(host.calls.map(({ args }) => args)).toEqual([
    { sessionKey, serverId: 'auto', rootPath: '/game', pluginType: 'code.godot' },
    { sessionKey },
  ]);
});

describe('CodeWorkspaceStateStore', () => {
  const state: CodeWorkspaceState = {
    panels: { bottomHidden: true, chatHidden: false, bottomTab: 'assets' },
    editor: { ...DEFAULT_EDITOR_PREFERENCES, tabSize: 4 },
    openFileIds: ['/game/a.gd'],
    activeFileId: '/game/a.gd',
    leftWidth: 300,
    rightWidth: 400,
    bottomHeight: 200,
  };
  const local = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p' });
  const cloud = createProject({ name: 'Cloud' });
  const path = '/p/.quorvel/plugins/code.godot/workspace.json';
  const legacyPath = '/p/.quorvel/workchannels/wc_1/workspace.json';
  const scope = { projectId: local.id, pluginType: 'code.godot', legacyWorkChannelId: 'wc_1' };
  const open = (disk: FaultyFileSystem) =>
    new CodeWorkspaceStateStore(disk, {
      getById: async (id) => [local, cloud].find((project) => project.id === id) ?? null,
    });

  it('gives back what was saved, in the project alone', async () => {
    const disk = new FaultyFileSystem();
    await open(disk).save(scope, state);
    await open(disk).save({ ...scope, projectId: cloud.id }, state);
    expect(Object.keys(disk.texts())).toEqual([path]);
    expect(await open(disk).load(scope)).toEqual(state);
    expect(await open(disk).load({ ...scope, projectId: cloud.id })).toBeNull();

    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    disk.failAfter(0);
    expect(await open(disk).save(scope, { ...state, openFileIds: [] })).toBe(false);
    expect(warn.mock.lastCall?.[0]).toBe(`Failed to save workspace state for ${local.id}/code.godot`);
    warn.mockRestore();
    expect(await open(disk).load(scope)).toEqual(state);
  });

  it.each([
    ['sizes out of bounds', { leftWidth: 100, bottomHeight: 900 }, { leftWidth: 180, bottomHeight: 520 }],
    [
      'the old tab of problems',
      { panels: { ...state.panels, bottomTab: 'problems' } },
      { panels: { bottomTab: 'terminal' } },
    ],
    ['a later version', { schemaVersion: 3 }, { leftWidth: 333 }],
    ['a font nobody can read', { editor: { ...state.editor, fontSize: 40 } }, { leftWidth: 333 }],
  ])('reads %s', async (_, stored, expected) => {
    const disk = new FaultyFileSystem();
    await disk.writeTextFile(legacyPath, JSON.stringify({ schemaVersion: 1, ...state, leftWidth: 333 }));
    await disk.writeTextFile(path, JSON.stringify({ schemaVersion: 2, ...state, ...stored }));
    expect(await open(disk).load(scope)).toMatchObject(expected);
  });
});
