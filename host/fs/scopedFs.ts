// The page's file operations, confined to the folders that the scope allows.
import { randomUUID } from 'node:crypto';
import type { Stats } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { Backoff } from '../../shared/backoff';
import type {
  FsDirectoryEntry,
  FsDownloadResult,
  FsOps,
  FsOptionalPathResult,
  FsPart,
  FsPathResult,
  FsRest,
  FsStat,
} from '../../shared/bridge';
import { partsOf } from '../../shared/contentParts';
import { errorCode } from '../../shared/errorCode';
import { nativeLocale, nativeMessages } from '../nativeTexts';
import { type OpHandlers, textArg } from '../ops';
import type { PageSender, Shell } from '../shell/shell';
import { systemError } from '../systemErrors';
import { ConnectionLost, requestFile } from './arrivingFile';
import { assertWhole, BrokenFile } from './brokenFile';
import { contentsOf, statusOf } from './drives';
import { DriveTurns } from './driveTurns';
import { createExplorerEntry, renameExplorerEntry } from './explorerEntries';
import type { FsScopeRegistry } from './fsScopeRegistry';
import { HeldParts } from './heldParts';
import { HiddenQuorvelDirs } from './hiddenQuorvelDirs';
import { copyToNewFile, isPartial, PartialFile, removeOldPartials, removeWhole } from './partialFile';
import { openedPath, type PathScope, withPath } from './pathScope';
import { replace, retryReading } from './retry';

const MIME_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.gif', 'image/gif'],
  ['.apng', 'image/apng'],
  ['.wav', 'audio/wav'],
  ['.mp3', 'audio/mpeg'],
  ['.ogg', 'audio/ogg'],
  ['.flac', 'audio/flac'],
]);

/** With pauses of 1, 2, 4 and 8 seconds: a computer that wakes up is back in its network by then. */
const DOWNLOAD_ATTEMPTS = 5;

const MISSING: FsStat = { exists: false, isDirectory: false, isFile: false, size: 0, modifiedAtMs: 0 };

/** For a failure that only says that there is nothing at the path. */
const unlessMissing =
  <T>(instead: T) =>
  (error: unknown): T => {
    if (errorCode(error) === 'ENOENT') return instead;
    throw error;
  };

const forEachBelow = <T>(folder: string, names: unknown, use: (path: string) => Promise<T>): Promise<T[]> =>
  Promise.all((Array.isArray(names) ? names : []).map((name) => use(join(folder, textArg(name)))));

export interface ScopedFsOptions {
  scope: FsScopeRegistry;
  shell: Pick<Shell, 'locale' | 'pickFolder' | 'revealItem'>;
  platform?: NodeJS.Platform;
  hiddenDirs?: HiddenQuorvelDirs;
  /** Ends what the application itself runs in a folder that is about to go. */
  leaveFolder?: (path: string) => Promise<void>;
}

export class ScopedFsManager {
  private readonly registry: FsScopeRegistry;
  private readonly scope: PathScope;
  private readonly shell: ScopedFsOptions['shell'];
  private readonly platform: NodeJS.Platform;
  private readonly hiddenDirs: HiddenQuorvelDirs;
  private readonly leaveFolder: (path: string) => Promise<void>;
  private readonly turns = new DriveTurns();
  /** Parts of files that a page is about to write, and those that it has still to read. */
  private readonly ahead = new HeldParts<string | Uint8Array>();
  private readonly rest = new HeldParts<FsPart>();
  /** Folders already cleared of orphaned partial files. */
  private readonly tidied = new Set<string>();
  private readonly downloads = new Set<Promise<unknown>>();
  private readonly closing = new AbortController();

  constructor({ scope, shell, platform = process.platform, hiddenDirs, leaveFolder }: ScopedFsOptions) {
    this.registry = scope;
    this.scope = scope.scope;
    this.shell = shell;
    this.platform = platform;
    this.hiddenDirs = hiddenDirs ?? new HiddenQuorvelDirs(platform);
    this.leaveFolder = leaveFolder ?? (async () => {});
  }

  /** Waits for all operations. Downloads are aborted: nobody knows how long they take. */
  async finish(): Promise<void> {
    this.closing.abort(new Error('The application is closing.'));
    await Promise.allSettled(this.downloads);
    await this.turns.finish();
  }

  private readonly readWhole = this.reading((path) => this.read(path));
  private readonly entriesIn = this.reading(async (path) => {
    const inside = join(await this.scope.locate(path), 'any');
    const list = (entry: string) => readdir(dirname(entry), { withFileTypes: true });
    const children = await this.scope.reach(inside, list).catch(unlessMissing([]));
    return children
      .filter(({ name }) => !isPartial(name))
      .map(
        (child): FsDirectoryEntry => ({
          path: join(path, child.name),
          name: child.name,
          kind: child.isDirectory() ? 'directory' : 'file',
        }),
      );
  });

  readonly ops: OpHandlers<FsOps> = {
    createExplorerEntry: this.inTurn(async (path, { kind }) => {
      await this.scope.reach(await this.scope.locateEntry(path), (entry) => createExplorerEntry(entry, kind));
      return { path };
    }),
    renameExplorerEntry: this.fromTo(async (oldPath, newPath) => {
      const source = await this.scope.locateRemovable(oldPath);
      const target = await this.scope.locateEntry(newPath);
      await this.between(source, target, (from, to) =>
        renameExplorerEntry(source, target, { platform: this.platform, from, to }),
      );
    }),
    readTextFile: async (args, page) => {
      const text = this.readWhole(args).then((bytes) => bytes.toString('utf8'));
      const { first, ...rest } = await this.answer(text, args, page);
      return { contents: first, ...rest };
    },
    sendAhead: ({ ahead, part }, page) => {
      if (typeof part !== 'string' && !(part instanceof Uint8Array)) throw new Error('sendAhead requires contents.');
      this.ahead.add(textArg(ahead), [part], page);
      return { held: true };
    },
    writeTextFile: ({ path, contents, ahead }) => this.write(path, textArg(contents), ahead),
    readFileBase64: this.reading(async (path) => ({
      contentsBase64: (await this.read(path)).toString('base64'),
      mimeHint: MIME_BY_EXTENSION.get(extname(path).toLowerCase()) ?? 'application/octet-stream',
    })),
    readFileBytes: async (args, page) => {
      const { first, ...rest } = await this.answer(this.readWhole(args), args, page);
      return { bytes: first, ...rest };
    },
    readRest: ({ name }) => this.rest.takeNext(textArg(name)),
    writeFileBytes: async ({ path, bytes, ahead }) => {
      if (!(bytes instanceof Uint8Array)) throw new Error('writeFileBytes requires a byte array.');
      return this.write(path, bytes, ahead);
    },
    copyFile: ({ sourcePath, targetPath }) => this.copy({ oldPath: sourcePath, newPath: targetPath }),
    downloadToFile: ({ url, path }) => {
      const download = this.download(new URL(textArg(url)), resolve(textArg(path)));
      this.downloads.add(download);
      return download.finally(() => this.downloads.delete(download));
    },
    revealInFolder: async (args) => {
      const path = resolve(textArg(args.path));
      const found = await this.turns.run([path], () => this.stat(path));
      // File managers open whatever folder they can find instead, and report no failure.
      if (!found) throw systemError('ENOENT', 'open', path);
      await this.shell.revealItem(path);
      return { path };
    },
    mkdir: this.inTurn(async (path) => {
      const target = await this.scope.locate(path);
      await this.tidy(target);
      await this.scope.makeFolder(target);
      this.hiddenDirs.hideAround(path);
      return { path };
    }),
    exists: this.reading(async (path) => ({ exists: (await this.stat(path)) !== null })),
    stat: this.reading((path) => this.describe(path)),
    listDir: async (args, page) => {
      const { first, ...rest } = await this.answer(this.entriesIn(args), args, page);
      return { entries: first, ...rest };
    },
    statFiles: this.inTurn(async (folder, { names }) => ({
      stats: await forEachBelow(folder, names, (path) => this.describe(path).catch(() => MISSING)),
    })),
    readFiles: this.inTurn(async (folder, { names }) => ({
      contents: await forEachBelow(folder, names, (path) => this.read(path).catch(() => null)),
    })),
    rename: this.fromTo(async (oldPath, newPath) => {
      const source = await this.scope.locateRemovable(oldPath);
      const target = await this.scope.locateEntry(newPath);
      await this.bring(target, () => this.between(source, target, replace));
    }),
    delete: this.inTurn(async (path) => {
      const target = await this.scope.locateRemovable(path);
      await this.tidy(target);
      await this.leaveFolder(path);
      await this.scope.reach(target, removeWhole).catch(unlessMissing(undefined));
      return { path };
    }),
    registerProjectRoot: this.reading(async (path) => ({ path: await this.registry.registerProjectRoot(path) })),
    vaultCacheDir: () => ({ path: this.registry.createOwnFolder('vault-cache') }),
    userDataDir: () => ({ path: this.registry.createOwnFolder() }),
    selectDirectory: ({ locale }) => this.selectDirectory('projectDirectory', locale),
    selectExportDirectory: ({ locale }) => this.selectDirectory('exportDirectory', locale),
  };

  /** An operation on one path, which it gets in absolute form. */
  private inTurn<Args extends { path?: unknown }, Result>(run: (path: string, args: Args) => Promise<Result>) {
    return (args: Args): Promise<Result> => {
      const path = resolve(textArg(args.path));
      return this.turns.run([path], () => run(path, args));
    };
  }

  /** An operation that changes nothing. It waits for its retries outside its turn, so that others go on meanwhile. */
  private reading<Args extends { path?: unknown }, Result>(read: (path: string, args: Args) => Promise<Result>) {
    const once = this.inTurn(read);
    return (args: Args): Promise<Result> => retryReading(() => once(args));
  }

  /** An operation that brings something from one path to another, which it answers. */
  private fromTo(run: (oldPath: string, newPath: string) => Promise<void>) {
    return async (args: { oldPath?: unknown; newPath?: unknown }): Promise<FsPathResult> => {
      const [oldPath, newPath] = [resolve(textArg(args.oldPath)), resolve(textArg(args.newPath))];
      await this.turns.run([oldPath, newPath], () => run(oldPath, newPath));
      return { path: newPath };
    };
  }

  private readonly copy = this.fromTo(async (sourcePath, targetPath) => {
    const source = await this.scope.locate(sourcePath);
    const target = await this.scope.locateEntry(targetPath);
    if (!(await statusOf(source)).isFile()) throw new Error('Copy source must be a file.');
    const file = await this.scope.openFile(source);
    const from = openedPath(file, source);
    try {
      await this.bring(target, () => this.scope.reach(target, (to) => copyToNewFile(from, to)));
    } catch (error) {
      // The source could be opened: the refusal is about the target.
      const told = error as { path?: string; dest?: string };
      if (told.path === from && told.dest !== undefined) told.path = told.dest;
      throw withPath(error, from, source);
    } finally {
      await file.close();
    }
  });

  /** Retries with a new folder where the target's is missing. */
  private async bring(target: string, put: () => Promise<void>): Promise<void> {
    try {
      await put();
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') throw error;
      await this.scope.makeFolderOf(target);
      await put();
    }
  }

  private between(source: string, target: string, use: (from: string, to: string) => Promise<void>): Promise<void> {
    return this.scope.reach(source, (from) =>
      dirname(source) === dirname(target)
        ? use(from, join(dirname(from), basename(target)))
        : this.scope.reach(target, (to) => use(from, to)),
    );
  }

  private async stat(path: string): Promise<Stats | null> {
    return statusOf(await this.scope.locate(path)).catch(unlessMissing(null));
  }

  private async describe(path: string): Promise<FsStat> {
    const found = await this.stat(path);
    if (!found) return MISSING;
    return {
      exists: true,
      isDirectory: found.isDirectory(),
      isFile: found.isFile(),
      size: found.size,
      modifiedAtMs: found.mtimeMs,
    };
  }

  private async read(path: string) {
    const file = await this.scope.openFile(await this.scope.locate(path));
    try {
      return await contentsOf(file, path);
    } finally {
      await file.close();
    }
  }

  /** Whole, or the first part: the page asks for the others, which are kept unless its document is gone. */
  private async answer<T extends FsPart>(
    reading: Promise<T>,
    { inParts }: { inParts?: unknown },
    page: PageSender,
  ): Promise<{ first: T; rest?: FsRest }> {
    if (inParts !== true) return { first: await reading };
    let isAwaited = true;
    const stopWatching = page.onDocumentGone(() => {
      isAwaited = false;
    });
    const contents = await reading.finally(stopWatching);
    const [first = contents, ...others] = partsOf(contents);
    if (others.length === 0 || !isAwaited) return { first };
    const name = randomUUID();
    this.rest.add(name, others, page);
    return { first, rest: { name, length: contents.length - first.length } };
  }

  private async write(to: unknown, contents: string | Uint8Array, ahead: unknown): Promise<FsPathResult> {
    // Taken before the turn, which never comes when the drive has stopped answering.
    const parts = ahead === undefined ? [] : this.ahead.takeAll(textArg(ahead));
    const path = resolve(textArg(to));
    return this.turns.run([path], async () => {
      const partial = await this.begin(path);
      try {
        for (const part of [...parts, contents]) await partial.append(part);
        await partial.place();
      } finally {
        await partial.end();
      }
      return { path };
    });
  }

  private async begin(path: string): Promise<PartialFile> {
    const target = await this.scope.locate(path);
    await this.tidy(target);
    const partial = await PartialFile.create(this.scope, target);
    this.hiddenDirs.hideAround(path);
    return partial;
  }

  /** Clears the folder around an entry of orphaned partial files, once a run. */
  private async tidy(target: string): Promise<void> {
    const folder = dirname(target);
    if (this.tidied.has(folder)) return;
    this.tidied.add(folder);
    // A folder that isn't there yet has nothing left in it.
    await this.scope.reach(target, (entry) => removeOldPartials(dirname(entry))).catch(() => {});
  }

  /** Tries again when the connection is lost, each time from the beginning. */
  private async download(address: URL, path: string): Promise<FsDownloadResult> {
    if (!/^https?:$/.test(address.protocol)) throw new Error(`Blocked download protocol: ${address.protocol}`);
    await this.turns.run([path], () => this.scope.locate(path));
    const backoff = new Backoff();
    for (let attempt = 1; ; attempt++) {
      try {
        return { path, bytes: await this.receive(address, path) };
      } catch (error) {
        const mayHelp = error instanceof ConnectionLost || error instanceof BrokenFile;
        if (!mayHelp || attempt === DOWNLOAD_ATTEMPTS) throw error;
        await backoff.wait(this.closing.signal);
      }
    }
  }

  /** Only the beginning and the end take a turn: other operations go on while the file arrives. */
  private async receive(address: URL, path: string): Promise<number> {
    const connection = new AbortController();
    try {
      const contents = await requestFile(address, AbortSignal.any([connection.signal, this.closing.signal]));
      const partial = await this.turns.run([path], () => this.begin(path));
      try {
        let bytes = 0;
        for await (const chunk of contents) {
          await partial.append(chunk);
          bytes += chunk.length;
        }
        await assertWhole(partial.file, bytes, path);
        await this.turns.run([path], () => partial.place());
        return bytes;
      } finally {
        await partial.end();
      }
    } finally {
      connection.abort();
    }
  }

  private async selectDirectory(
    titleKey: 'projectDirectory' | 'exportDirectory',
    locale: unknown,
  ): Promise<FsOptionalPathResult> {
    const title = nativeMessages[nativeLocale(locale ?? this.shell.locale())][titleKey];
    const picked = await this.shell.pickFolder({ title });
    return { path: picked ? await retryReading(() => this.registry.grantPicked(picked)) : null };
  }
}
