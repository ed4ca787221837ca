import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  chownSync,
  closeSync,
  constants,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { open, writeFile } from 'node:fs/promises';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { plainRefusal } from '../../shared/systemRefusal';
import { TestPage } from '../api/testing/testPage';
import { withOwnWords } from '../systemErrors';
import { buildProgram } from '../testing/buildProgram';
import { lacks } from '../testing/lacks';
import { FsScopeRegistry } from './fsScopeRegistry';
import { HiddenQuorvelDirs } from './hiddenQuorvelDirs';
import { isWithin } from './pathScope';
import { ScopedFsManager, type ScopedFsOptions } from './scopedFs';

const page = new TestPage();
let base: string;
let userData: string;
let project: string;
let outside: string;
let dialogAnswers: (string | null)[];
let dialogTitles: string[];

beforeEach(() => {
  base = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-fs-')));
  userData = join(base, 'user-data');
  project = join(base, 'games/rogue');
  outside = join(base, 'outside');
  for (const folder of [userData, project, outside]) mkdirSync(folder, { recursive: true });
  dialogAnswers = [];
  dialogTitles = [];
});
afterEach(() => rmSync(base, { recursive: true }));

/** As at the start of the application: nothing but user-data is open, apart from what the disk remembers. */
function createManager(options: Pick<ScopedFsOptions, 'hiddenDirs' | 'leaveFolder'> = {}) {
  const scope = new FsScopeRegistry({ userDataDir: userData, profileDir: join(userData, 'browser') });
  const shell = {
    locale: () => 'ko-KR',
    pickFolder: async ({ title }: { title: string }) => {
      dialogTitles.push(title);
      return dialogAnswers.shift() ?? null;
    },
    revealItem: async () => {},
  };
  return new ScopedFsManager({ scope, shell, ...options });
}

const startManager = (options?: Parameters<typeof createManager>[0]) => createManager(options).ops;

async function startWithProject() {
  const ops = startManager();
  dialogAnswers.push(project);
  await ops.selectDirectory({}, page);
  return ops;
}

const refusal = (path: string) => `Path is outside the allowed scope: ${resolve(path)}`;

describe('isWithin', () => {
  it.each([
    ['/a/b', '/a/b', 'linux', true],
    ['/a/b', '/a/b/../b/c', 'linux', true],
    ['/a/b', '/a/bc/d', 'linux', false],
    ['/a/b', '/a/B/c', 'linux', false],
    ['/', '/anything', 'linux', true],
    ['C:\\Games\\Rogue', 'c:\\games\\rogue\\art', 'win32', true],
    ['C:\\Games\\Rogue', 'C:\\Games\\Rogue2', 'win32', false],
    ['C:\\', 'C:\\Games', 'win32', true],
  ] as const)('%s around %s on %s: %s', (root, target, platform, within) => {
    expect(isWithin(root, target, platform)).toBe(within);
  });
});

describe('the scope', () => {
  it('opens a picked folder for this run and, once registered, for the next', async () => {
    const first = startManager();
    await expect(first.registerProjectRoot({ path: project }, page)).rejects.toThrow(refusal(project));
    dialogAnswers.push(join(base, 'games'), null);
    expect(await first.selectDirectory({ locale: 'fr-CA' }, page)).toEqual({ path: join(base, 'games') });
    expect(await first.selectExportDirectory({}, page)).toEqual({ path: null });
    expect(dialogTitles).toEqual(['Choisir le dossier du projet', '내보내기 폴더 선택']);
    await first.writeTextFile({ path: join(project, 'art/new/a.txt'), contents: '한' }, page);

    const second = startManager();
    await expect(second.readTextFile({ path: join(project, 'art/new/a.txt') }, page)).rejects.toThrow('outside');
    expect(await second.registerProjectRoot({ path: project }, page)).toEqual({ path: project });
    expect(await second.readTextFile({ path: join(project, 'art/new/a.txt') }, page)).toEqual({ contents: '한' });
    await expect(second.registerProjectRoot({ path: outside }, page)).rejects.toThrow(refusal(outside));
    await expect(second.registerProjectRoot({ path: '/etc' }, page)).rejects.toThrow(refusal('/etc'));
  });

  it.skipIf(lacks.links)('follows links before it decides, also for files that are yet to be made', async () => {
    const ops = await startWithProject();
    symlinkSync(outside, join(project, 'away'));
    symlinkSync(join(outside, 'nothing'), join(project, 'dangling'));
    symlinkSync(join(userData, 'browser'), join(project, 'profile'));
    for (const name of ['away/new/file.txt', 'dangling', 'profile/Cookies']) {
      const path = join(project, name);
      await expect(ops.writeTextFile({ path, contents: 'x' }, page)).rejects.toThrow('outside the allowed scope');
    }
    expect(existsSync(join(outside, 'new'))).toBe(false);
    expect(existsSync(join(outside, 'nothing'))).toBe(false);
  });

  it.runIf(process.platform === 'linux')('holds against a link that is put in the way after the check', async () => {
    const { scope } = new FsScopeRegistry({ userDataDir: userData, profileDir: join(userData, 'browser') });
    const folder = join(userData, 'art');
    mkdirSync(folder);
    const place = await scope.locate(join(folder, 'a.txt'));
    rmSync(folder, { recursive: true });
    symlinkSync(outside, folder);
    await expect(scope.reach(place, (entry) => writeFile(entry, 'x'))).rejects.toThrow(refusal(place));
    await expect(scope.makeFolder(join(folder, 'new'))).rejects.toThrow('outside the allowed scope');
    expect(readdirSync(outside)).toEqual([]);
    writeFileSync(join(outside, 'a.txt'), 'secret');
    await expect(scope.openFile(place)).rejects.toThrow(refusal(place));
  });

  it('makes the folders below a root that are missing, and the root itself only when it is asked for just that', async () => {
    const ops = await startWithProject();
    const chosen = join(project, 'new');
    await ops.registerProjectRoot({ path: chosen }, page);
    const source = join(userData, 'a.txt');
    const [path, deep] = [join(chosen, 'a.txt'), join(chosen, 'src/a.txt')];
    const writes = [
      () => ops.writeTextFile({ path, contents: 'a' }, page),
      () => ops.writeFileBytes({ path: deep, bytes: new Uint8Array(1) }, page),
      () => ops.copyFile({ sourcePath: source, targetPath: deep }, page),
      () => ops.rename({ oldPath: source, newPath: path }, page),
      () => ops.mkdir({ path: join(chosen, 'src') }, page),
    ];
    writeFileSync(source, 'a');
    for (const write of writes) await expect(write()).rejects.toMatchObject({ code: 'ENOENT', path: chosen });
    expect(readdirSync(project)).toEqual([]);

    await ops.mkdir({ path: chosen }, page);
    for (const write of writes) {
      await write();
      rmSync(join(chosen, 'src'), { recursive: true, force: true });
    }
  });

  it('keeps the browser profile and the record of picked folders closed, whatever was picked', async () => {
    const ops = startManager();
    dialogAnswers.push(base);
    await ops.selectDirectory({}, page);
    const record = join(userData, 'permissions/granted-folders.json');
    const before = readFileSync(record, 'utf8');
    writeFileSync(join(userData, 'browser/Cookies'), 'secret');

    for (const path of [join(userData, 'browser/Cookies'), join(userData, 'BROWSER/x'), '', '/etc/passwd'])
      await expect(ops.readTextFile({ path }, page)).rejects.toThrow('outside the allowed scope');
    await expect(ops.writeTextFile({ path: record, contents: '["/"]' }, page)).rejects.toThrow('outside');
    await expect(ops.delete({ path: userData }, page)).rejects.toThrow(refusal(userData));
    await expect(ops.rename({ oldPath: userData, newPath: join(project, 'u') }, page)).rejects.toThrow('outside');
    await expect(ops.renameExplorerEntry({ oldPath: userData, newPath: join(base, 'u') }, page)).rejects.toThrow(
      'outside',
    );
    await expect(ops.registerProjectRoot({ path: join(userData, 'browser') }, page)).rejects.toThrow('outside');
    expect(readFileSync(record, 'utf8')).toBe(before);
    // The rest of user-data stays open.
    await ops.writeTextFile({ path: join(userData, 'quorvel.queue.json'), contents: '[]' }, page);
  });

  it.skipIf(lacks.links)('answers uploads with the real path, and refuses one that leads outside', async () => {
    const scope = new FsScopeRegistry({ userDataDir: userData, profileDir: join(userData, 'browser') });
    writeFileSync(join(userData, 'a.png'), 'x');
    symlinkSync(join(userData, 'a.png'), join(userData, 'link.png'));
    expect(await scope.assertUploadPath(join(userData, 'link.png'))).toBe(join(userData, 'a.png'));
    await expect(scope.assertUploadPath(join(userData, 'none.png'))).rejects.toThrow('ENOENT');
    await expect(scope.assertUploadPath('/etc/passwd')).rejects.toThrow(refusal('/etc/passwd'));
  });
});

describe('file operations', () => {
  it('write, read, list and describe what is there, and take what is missing calmly', async () => {
    const ops = await startWithProject();
    const file = join(project, 'art/Hero.PNG');
    await ops.writeFileBytes({ path: file, bytes: new Uint8Array([0, 255, 7]) }, page);
    expect(await ops.readFileBase64({ path: file }, page)).toEqual({ contentsBase64: 'AP8H', mimeHint: 'image/png' });
    expect([...(await ops.readFileBytes({ path: file }, page)).bytes]).toEqual([0, 255, 7]);
    expect(await ops.stat({ path: file }, page)).toMatchObject({ exists: true, isFile: true, size: 3 });
    expect((await ops.listDir({ path: project }, page)).entries).toEqual([
      { path: join(project, 'art'), name: 'art', kind: 'directory' },
    ]);

    const missing = { path: join(project, 'none') };
    expect(await ops.exists(missing, page)).toEqual({ exists: false });
    expect(await ops.stat(missing, page)).toEqual({
      exists: false,
      isDirectory: false,
      isFile: false,
      size: 0,
      modifiedAtMs: 0,
    });
    expect(await ops.listDir(missing, page)).toEqual({ entries: [] });
    expect(await ops.delete(missing, page)).toEqual(missing);
    await expect(ops.writeFileBytes({ path: '/etc/x', bytes: [1] }, page)).rejects.toThrow('requires a byte array');
    const longName = join(project, 'name'.repeat(70), 'a.txt');
    await expect(ops.writeTextFile({ path: longName, contents: '' }, page)).rejects.toThrow(/ENAMETOOLONG|ENOENT/);
  });

  it('find what archives of a Mac have named with letters that are taken apart', async () => {
    const ops = await startWithProject();
    const [apart, whole] = ['é/한글.png'.normalize('NFD'), 'é/한글.png'.normalize()];
    mkdirSync(dirname(join(project, apart)));
    writeFileSync(join(project, apart), 'old');
    const path = join(project, whole);
    expect(await ops.stat({ path }, page)).toMatchObject({ exists: true, size: 3 });
    await ops.writeTextFile({ path, contents: 'new' }, page);
    expect(await ops.readTextFile({ path }, page)).toEqual({ contents: 'new' });
    expect(readdirSync(project)).toHaveLength(1);
    expect(readdirSync(dirname(join(project, apart)))).toHaveLength(1);
  });

  it('pass long files and full folders whole, or in parts if asked, and write none whose beginning has gone with its page', async () => {
    const ops = await startWithProject();
    const path = join(project, 'history.json');
    ops.sendAhead({ ahead: 'a', part: '[1,' }, page);
    // The old document goes on until the next one is there.
    page.startNavigation();
    ops.sendAhead({ ahead: 'a', part: '2,' }, page);
    await ops.writeTextFile({ path, contents: '3]', ahead: 'a' }, page);
    expect(readFileSync(path, 'utf8')).toBe('[1,2,3]');
    ops.sendAhead({ ahead: 'a', part: '[4,' }, page);
    page.reload();
    await expect(ops.writeTextFile({ path, contents: '5]', ahead: 'a' }, page)).rejects.toThrow('is gone');
    expect(readFileSync(path, 'utf8')).toBe('[1,2,3]');

    // With a byte order mark where a part would begin.
    const long = `한${'😀'.repeat(124_999)}x\uFEFF${'😀'.repeat(500_000)}`;
    writeFileSync(path, long);
    expect((await ops.readTextFile({ path }, page)).contents === long).toBe(true);
    const text = await ops.readTextFile({ path, inParts: true }, page);
    const bytes = await ops.readFileBytes({ path, inParts: true }, page);
    const parts = { text: [text.contents], bytes: [bytes.bytes] as Uint8Array[] };
    for (const [kind, { rest }] of Object.entries({ text, bytes })) {
      for (let isLast = false; !isLast; ) {
        const next = await ops.readRest({ name: rest?.name }, page);
        parts[kind as 'text'].push(next.part as string);
        isLast = next.isLast;
      }
    }
    expect(parts.text.join('') === long).toBe(true);
    expect(Buffer.concat(parts.bytes).equals(Buffer.from(long))).toBe(true);
    expect(Math.max(...Object.values(parts).flatMap((all) => all.map(({ length }) => length)))).toBe(250_000);
    expect(parts.text.filter((part) => part.startsWith('\uFEFF'))).toEqual([]);

    const names = Array.from({ length: 2_500 }, (_, index) => `${index}.png`);
    mkdirSync(join(project, '2d'));
    for (const name of names) writeFileSync(join(project, '2d', name), '');
    expect((await ops.listDir({ path: join(project, '2d') }, page)).entries).toHaveLength(2_500);
    const { entries, rest } = await ops.listDir({ path: join(project, '2d'), inParts: true }, page);
    const { part, isLast } = await ops.readRest({ name: rest?.name }, page);
    expect([entries.length, isLast]).toEqual([2_000, true]);
    const listed = [...entries, ...(part as typeof entries)].map(({ name }) => name);
    expect(listed.sort()).toEqual(names.sort());

    const unread = ops.readTextFile({ path, inParts: true }, page);
    page.reload();
    expect(await unread).not.toHaveProperty('rest');
    expect(page.isWatched).toBe(false);
  });

  it.skipIf(lacks.links)('tell of many files at once, and of none that is out of reach', async () => {
    const ops = await startWithProject();
    mkdirSync(join(project, 'src'));
    writeFileSync(join(project, 'src/a.gd'), 'pass');
    writeFileSync(join(outside, 'secret'), 'key');
    symlinkSync(join(outside, 'secret'), join(project, 'link'));
    const names = ['src/a.gd', 'src', 'gone', 'link', '../../outside/secret'];
    const { stats } = await ops.statFiles({ path: project, names }, page);
    expect(stats.map(({ isFile, size }) => (isFile ? size : null))).toEqual([4, null, null, null, null]);
    const { contents } = await ops.readFiles({ path: project, names }, page);
    expect(contents.map((bytes) => bytes && Buffer.from(bytes).toString())).toEqual(['pass', null, null, null, null]);
    await expect(ops.readFiles({ path: outside, names: ['secret'] }, page)).resolves.toEqual({ contents: [null] });
  });

  it('never copy over an existing file, but rename over one', async () => {
    const ops = await startWithProject();
    const [one, two] = [join(project, 'one'), join(project, 'two')];
    writeFileSync(one, '1');
    writeFileSync(two, '2');
    await expect(ops.copyFile({ sourcePath: one, targetPath: two }, page)).rejects.toThrow('EEXIST');
    await expect(ops.copyFile({ sourcePath: project, targetPath: join(project, 'x') }, page)).rejects.toThrow(
      'Copy source must be a file.',
    );
    expect(readFileSync(two, 'utf8')).toBe('2');
    await ops.rename({ oldPath: one, newPath: two }, page);
    expect(readFileSync(two, 'utf8')).toBe('1');
    expect(existsSync(one)).toBe(false);
  });

  it.skipIf(lacks.links)('take a link for a file, and take it away, never what it leads to', async () => {
    const ops = await startWithProject();
    const [folder, link, moved] = [join(project, 'art'), join(project, 'link'), join(project, 'moved')];
    mkdirSync(folder);
    writeFileSync(join(folder, 'hero.png'), 'x');
    symlinkSync(folder, link);
    expect((await ops.listDir({ path: project }, page)).entries).toContainEqual({
      path: link,
      name: 'link',
      kind: 'file',
    });
    await ops.rename({ oldPath: link, newPath: moved }, page);
    expect(readdirSync(project).sort()).toEqual(['art', 'moved']);
    await ops.delete({ path: moved }, page);
    expect(readdirSync(project)).toEqual(['art']);
    expect(readdirSync(folder)).toEqual(['hero.png']);
  });

  it.skipIf(lacks.permissions)(
    'replace a file whole, where a link leads, and keep who may do what with it',
    async () => {
      const ops = await startWithProject();
      const [script, link] = [join(project, 'run.sh'), join(project, 'link.sh')];
      writeFileSync(script, 'old', { mode: 0o750 });
      symlinkSync(script, link);
      const reader = openSync(script, 'r');
      await ops.writeTextFile({ path: link, contents: 'new' }, page);
      expect(readFileSync(script, 'utf8')).toBe('new');
      expect(statSync(script).mode & 0o777).toBe(0o750);
      // Whoever was reading the old contents has all of them.
      expect(readFileSync(reader, 'utf8')).toBe('old');
      closeSync(reader);
      expect(readdirSync(project).sort()).toEqual(['link.sh', 'run.sh']);
      expect(lstatSync(link).isSymbolicLink()).toBe(true);
    },
  );

  it('say which file keeps a folder from being removed, and leave it in its place', async ({ skip }) => {
    const ops = await startWithProject();
    const [folder, file] = [join(project, 'art'), join(project, 'art/hero.png')];
    mkdirSync(folder);
    writeFileSync(file, 'x');
    // Not every disk can lock a file against everybody, and not everybody may.
    if (spawnSync('chattr', ['+i', file]).status !== 0) skip();
    try {
      const failure = await Promise.resolve(ops.delete({ path: folder }, page)).catch(withOwnWords);
      expect((failure as Error).message).toBe(`EPERM: operation not permitted, unlink '${file}'`);
      expect(readFileSync(file, 'utf8')).toBe('x');
    } finally {
      spawnSync('chattr', ['-i', file]);
    }
  });

  it('leave a file whole when the application is killed in the middle', async () => {
    const path = join(userData, 'state.txt');
    const program = await buildProgram(
      `
        import { FsScopeRegistry } from './fsScopeRegistry';
        import { ScopedFsManager } from './scopedFs';
        const [, , userDataDir, path] = process.argv;
        const scope = new FsScopeRegistry({ userDataDir, profileDir: userDataDir + '/browser' });
        const { ops } = new ScopedFsManager({ scope, shell: {} });
        for (let n = 0; ; n++) {
          await ops.writeTextFile({ path, contents: String(n % 10).repeat(8_000_000) });
          if (n === 0) console.log('written');
        }`,
      import.meta.dirname,
      base,
    );
    for (const pause of [5, 20]) {
      const writer = spawn(process.execPath, [program, userData, path], { stdio: ['ignore', 'pipe', 'inherit'] });
      await once(writer.stdout, 'data');
      await new Promise((resolve) => setTimeout(resolve, pause));
      writer.kill('SIGKILL');
      await once(writer, 'exit');
      const text = readFileSync(path, 'utf8');
      expect(text === text.charAt(0).repeat(8_000_000)).toBe(true);
    }
  });

  it.skipIf(lacks.unixPrograms)('refuse a pipe at once instead of waiting for its other end', async () => {
    const ops = await startWithProject();
    const path = join(project, 'pipe');
    execFileSync('mkfifo', [path]);
    const attempts = [ops.readTextFile({ path }, page), ops.writeTextFile({ path, contents: '' }, page)];
    for (const attempt of attempts) await expect(attempt).rejects.toThrow('NOT_A_FILE');
    await expect(ops.readFileBase64({ path: project }, page)).rejects.toThrow('EISDIR');
  });

  const [anna, ben, team] = [61_001, 61_002, 61_100];

  /** Runs a script as Ben, who belongs to the team. It finds the operations as `ops`, and what it is given as `args`. */
  async function runAsBen(script: string, ...args: string[]): Promise<string> {
    chownSync(base, ben, ben);
    chownSync(userData, ben, ben);
    const program = await buildProgram(
      `
      import { FsScopeRegistry } from './fsScopeRegistry';
      import { ScopedFsManager } from './scopedFs';
      const [, , userDataDir, ...args] = process.argv;
      process.setgroups([${team}]);
      process.setgid(${ben});
      process.setuid(${ben});
      const scope = new FsScopeRegistry({ userDataDir, profileDir: userDataDir + '/browser' });
      const { ops } = new ScopedFsManager({ scope, shell: {} });
      ${script}`,
      import.meta.dirname,
      base,
    );
    chmodSync(program, 0o644);
    return execFileSync(process.execPath, [program, userData, ...args], { encoding: 'utf8' });
  }

  it.skipIf(process.getuid?.() !== 0)(
    'leave everything as it is where only owners may take files away, and say why',
    async () => {
      const shared = join(userData, 'shared');
      mkdirSync(shared);
      writeFileSync(join(shared, 'plan.md'), 'by Anna');
      for (const path of [shared, join(shared, 'plan.md')]) chownSync(path, anna, team);
      chmodSync(shared, 0o1770);
      chmodSync(join(shared, 'plan.md'), 0o660);
      const said = await runAsBen(
        `
        const [path, newPath] = args;
        const tell = ({ code, syscall }) => console.log(code, syscall);
        await ops.renameExplorerEntry({ oldPath: path, newPath }).catch(tell);
        await ops.delete({ path }).catch(tell);`,
        join(shared, 'plan.md'),
        join(shared, 'new.md'),
      );
      expect(said.split('\n').filter(Boolean)).toEqual(['EPERM rename', 'EPERM unlink']);
      expect(readdirSync(shared)).toEqual(['plan.md']);
    },
  );

  it.skipIf(process.getuid?.() !== 0)(
    'leave files of a team to all of its members, and private ones private',
    async () => {
      const shared = join(userData, 'shared');
      const closed = join(userData, 'closed');
      const files = [
        { path: join(shared, 'plan.md'), uid: anna, gid: team, mode: 0o660 },
        { path: join(shared, 'own.md'), uid: ben, gid: team, mode: 0o640 },
        { path: join(closed, 'notes.md'), uid: anna, gid: team, mode: 0o664 },
        { path: join(shared, 'history.json'), uid: ben, gid: ben, mode: 0o600 },
      ];
      for (const [folder, mode] of [
        [shared, 0o770],
        [closed, 0o750],
      ] as const) {
        mkdirSync(folder);
        chownSync(folder, anna, team);
        chmodSync(folder, mode);
      }
      for (const { path, uid, gid, mode } of files) {
        writeFileSync(path, 'an older and longer text');
        chownSync(path, uid, gid);
        chmodSync(path, mode);
      }
      await runAsBen(
        `
        const history = args.pop();
        for (const path of args) await ops.writeTextFile({ path, contents: 'new' });
        await ops.writeTextFile({ path: history + '.tmp-1767225600000-7', contents: 'new' });
        await ops.rename({ oldPath: history + '.tmp-1767225600000-7', newPath: history });`,
        ...files.map(({ path }) => path),
      );
      const found = files.map(({ path }) => {
        const { uid, gid, mode } = statSync(path);
        expect(readFileSync(path, 'utf8')).toBe('new');
        return { path, uid, gid, mode: mode & 0o777 };
      });
      expect(found).toEqual(files);
      expect([...readdirSync(shared), ...readdirSync(closed)]).toHaveLength(files.length);
    },
  );

  it('end what runs in a folder before they take it away', async () => {
    const left: string[] = [];
    const ops = startManager({
      leaveFolder: async (path) => {
        expect(existsSync(path)).toBe(true);
        left.push(path);
      },
    });
    const path = join(userData, 'game');
    await ops.writeTextFile({ path: join(path, 'src/a.gd'), contents: '' }, page);
    await ops.delete({ path }, page);
    expect(left).toEqual([path]);
    expect(readdirSync(userData).filter((name) => name.includes('game') || name.startsWith('.'))).toEqual([]);
  });

  describe.runIf(process.platform === 'win32')('beside a program that has a file open', () => {
    /** Locks a file for all others, until the returned function is called. */
    const hold = (path: string) => {
      const file = openSync(path, constants.O_RDWR | 0x10000000);
      return () => closeSync(file);
    };

    it('wait for it, and change nothing when it keeps the file', async () => {
      const ops = await startWithProject();
      const [one, two, three] = ['one', 'two', 'three'].map((name) => join(project, name)) as [string, string, string];
      writeFileSync(one, '1');
      setTimeout(hold(one), 100);
      await ops.renameExplorerEntry({ oldPath: one, newPath: two }, page);
      const release = hold(two);
      await expect(ops.renameExplorerEntry({ oldPath: two, newPath: three }, page)).rejects.toThrow(
        expect.objectContaining({ code: 'EBUSY' }),
      );
      expect(readdirSync(project)).toEqual(['two']);
      release();
    });

    it.skipIf(lacks.heldFolders)('take nothing out of a folder around it', async () => {
      const ops = await startWithProject();
      const names = ['art', 'art\\a.png', 'art\\deep', 'art\\deep\\b.png'];
      mkdirSync(join(project, 'art/deep'), { recursive: true });
      for (const name of names) if (name.endsWith('png')) writeFileSync(join(project, name), '');
      const release = hold(join(project, 'art/deep/b.png'));
      await expect(ops.delete({ path: join(project, 'art') }, page)).rejects.toThrow(
        expect.objectContaining({ code: 'EBUSY' }),
      );
      expect(readdirSync(project, { recursive: true }).sort()).toEqual(names);
      release();
    });
  });

  it('clear away what an earlier run left half-written, once it writes beside it', async () => {
    const names = ['.quorvel-partial-x', 'a.json.tmp-1767225600000-7'];
    const kept = ['notes.tmp-1', 'b.json.tmp-1767225600000-8', '.downloads'];
    for (const name of [...names, ...kept]) writeFileSync(join(project, name), '');
    const yesterday = Date.now() / 1_000 - 86_400;
    for (const name of [...names, 'notes.tmp-1', '.downloads']) utimesSync(join(project, name), yesterday, yesterday);
    const ops = await startWithProject();
    await ops.writeTextFile({ path: join(project, 'a.json'), contents: '{}' }, page);
    expect(readdirSync(project).sort()).toEqual(['a.json', ...kept].sort());
  });

  it('say which disk is full', async () => {
    const ops = await startWithProject();
    const path = join(project, 'notes.txt');
    const file = await open(join(outside, 'any'), 'w');
    const refusal = Object.assign(new Error('ENOSPC: no space left on device, write'), {
      code: 'ENOSPC',
      syscall: 'write',
    });
    vi.spyOn(Object.getPrototypeOf(file), 'appendFile').mockRejectedValueOnce(refusal);
    await file.close();
    const failure = await Promise.resolve(ops.writeTextFile({ path, contents: 'new' }, page)).catch(withOwnWords);
    expect(plainRefusal((failure as Error).message)).toBe(`The disk is full: ${project}`);
    expect(readdirSync(project)).toEqual([]);
  });

  it('replace a file as a whole also on a disk that keeps no permissions', async () => {
    const ops = await startWithProject();
    const path = join(project, 'notes.txt');
    await ops.writeTextFile({ path, contents: 'old' }, page);
    const { ino } = statSync(path);
    const file = await open(path);
    const refusal = vi.spyOn(Object.getPrototypeOf(file), 'chmod').mockRejectedValue(new Error('ENOTSUP'));
    await file.close();
    await ops.writeTextFile({ path, contents: 'new' }, page);
    refusal.mockRestore();
    expect(readFileSync(path, 'utf8')).toBe('new');
    expect(statSync(path).ino).not.toBe(ino);
  });

  it('bring no folder back from which the scope has been taken away', async () => {
    const ops = await startWithProject();
    rmSync(join(base, 'games'), { recursive: true });
    const path = join(project, 'art/a.txt');
    await expect(ops.writeTextFile({ path, contents: '' }, page)).rejects.toThrow('ENOENT');
    expect(existsSync(join(base, 'games'))).toBe(false);
  });

  it('run one after another, so that the last write wins', async () => {
    const ops = await startWithProject();
    const path = join(project, 'state.json');
    const long = 'x'.repeat(5_000_000);
    await Promise.allSettled([
      ops.writeTextFile({ path, contents: long }, page),
      ops.writeTextFile({ path: '/etc/refused', contents: '' }, page),
      ops.writeTextFile({ path, contents: 'last' }, page),
    ]);
    expect(readFileSync(path, 'utf8')).toBe('last');
  });

  it.skipIf(lacks.creationTimes)('hide .quorvel on Windows once for each time it is made', async () => {
    const hidden: string[] = [];
    const ops = startManager({ hiddenDirs: new HiddenQuorvelDirs('win32', (folder) => hidden.push(folder)) });
    const records = join(userData, 'game/.quorvel');
    for (const name of ['project.json', 'plugins/a/history.json'])
      await ops.writeTextFile({ path: join(records, name), contents: '{}' }, page);
    expect(hidden).toEqual([records]);
    await ops.delete({ path: records }, page);
    await ops.mkdir({ path: join(records, 'folders') }, page);
    expect(hidden).toEqual([records, records]);
  });
});

describe('downloads', () => {
  let server: Server;
  let address: string;
  let whileServing: (response: ServerResponse) => void;
  beforeEach(async () => {
    whileServing = () => {};
    server = createServer((request, response) => {
      whileServing(response);
      if (response.headersSent) return;
      if (request.url === '/endless') response.writeHead(200).write('begun');
      else if (request.url === '/moved') response.writeHead(302, { Location: '/file' }).end();
      else response.writeHead(request.url === '/file' ? 200 : 404).end('content');
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterEach(() => {
    vi.useRealTimers();
    server.close();
    server.closeAllConnections();
  });

  it('arrive whole, or fail with the status and write nothing', async () => {
    const ops = await startWithProject();
    const path = join(project, 'models/hero.fbx');
    expect(await ops.downloadToFile({ url: `${address}/moved`, path }, page)).toEqual({ path, bytes: 7 });
    expect(readFileSync(path, 'utf8')).toBe('content');
    const missing = join(project, 'none');
    await expect(ops.downloadToFile({ url: `${address}/none`, path: missing }, page)).rejects.toThrow(
      `Download failed (404): ${address}/none`,
    );
    expect(existsSync(missing)).toBe(false);
    // A download that can't be placed leaves no partial file.
    await expect(ops.downloadToFile({ url: `${address}/file`, path: dirname(path) }, page)).rejects.toThrow();
    expect(readdirSync(project)).toEqual(['models']);
    await expect(ops.downloadToFile({ url: 'ftp://host/file', path }, page)).rejects.toThrow(
      'Blocked download protocol: ftp:',
    );
  });

  it.each([
    ['a page', { 'Content-Type': 'text/html; charset=utf-8' }, '<h1>Welcome to the hotel</h1>'],
    ['an empty file', { 'Content-Type': 'image/png' }, ''],
  ])('are no files when the server sends %s', async (what, headers, body) => {
    const ops = await startWithProject();
    whileServing = (response) => response.writeHead(200, headers).end(body);
    const download = ops.downloadToFile({ url: `${address}/hero.png`, path: join(project, 'hero.png') }, page);
    await expect(download).rejects.toThrow(`The server has sent ${what}`);
    expect(readdirSync(project)).toEqual([]);
  });

  it('begin again when the connection breaks off or falls silent, and go on while it is slow', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const ops = await startWithProject();
    const path = join(project, 'hero.fbx');
    const responses: ServerResponse[] = [];
    whileServing = (response) => responses.push(response.writeHead(200, { 'Content-Length': 7 }));
    const until = async (isSo: () => boolean, passedMs = 0) => {
      while (!isSo()) {
        await vi.advanceTimersByTimeAsync(passedMs);
        await new Promise(setImmediate);
      }
    };
    const download = ops.downloadToFile({ url: `${address}/file`, path }, page);
    await until(() => responses.length === 1);
    responses[0]!.destroy();
    await until(() => responses.length === 2, 100);
    responses[1]!.write('con');
    await until(() => responses.length === 3, 100);
    const arrived = () => readdirSync(project).map((name) => readFileSync(join(project, name), 'utf8'));
    for (let length = 1; length < 7; length++) {
      responses[2]!.write('content'[length - 1]);
      await until(() => arrived()[0]?.length === length);
      await vi.advanceTimersByTimeAsync(29_000);
    }
    responses[2]!.end('t');
    expect(await download).toEqual({ path, bytes: 7 });
    expect(arrived()).toEqual(['content']);

    whileServing = (response) => response.writeHead(200).destroy();
    let failure: unknown;
    const other = join(project, 'other.fbx');
    Promise.resolve(ops.downloadToFile({ url: `${address}/file`, path: other }, page)).catch((error: unknown) => {
      failure = error;
    });
    await until(() => failure !== undefined, 100);
    expect(failure).toMatchObject({ message: expect.stringMatching(/^net::ERR_/) });
    expect(arrived()).toEqual(['content']);
  });

  it('leave nothing behind when the application closes meanwhile', async () => {
    const manager = createManager();
    const path = join(userData, 'models/hero.fbx');
    const download = manager.ops.downloadToFile({ url: `${address}/endless`, path }, page);
    const ended = expect(download).rejects.toThrow('closing');
    await vi.waitFor(() => expect(readdirSync(dirname(path))).toHaveLength(1));
    expect(await manager.ops.listDir({ path: dirname(path) }, page)).toEqual({ entries: [] });
    await manager.finish();
    await ended;
    expect(readdirSync(dirname(path))).toEqual([]);
  });

  it.skipIf(lacks.links)('are not written where a folder became a link to elsewhere meanwhile', async () => {
    const ops = await startWithProject();
    whileServing = () => symlinkSync(outside, join(project, 'models'));
    const download = ops.downloadToFile({ url: `${address}/file`, path: join(project, 'models/a') }, page);
    await expect(download).rejects.toThrow('outside the allowed scope');
    expect(existsSync(join(outside, 'a'))).toBe(false);
  });
});
