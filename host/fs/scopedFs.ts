// The page's file operations, confined to the folders that the scope allows.
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { Agent, fetch } from 'undici';
import type { FsOps, FsOptionalPathResult, FsPathResult, FsStat } from '../../shared/bridge';
import { errorCode } from '../errorCode';
import { nativeLocale, nativeMessages } from '../nativeTexts';
import { type OpHandlers, textArg } from '../ops';
import type { Shell } from '../shell/shell';
import { createExplorerEntry, renameExplorerEntry } from './explorerEntries';
import type { FsScopeRegistry } from './fsScopeRegistry';
import { HiddenQuorvelDirs } from './hiddenQuorvelDirs';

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

const MISSING: FsStat = { exists: false, isDirectory: false, isFile: false, size: 0, modifiedAtMs: 0 };

/** The service may take its time with a large file. */
const patientAgent = new Agent({ headersTimeout: 0, bodyTimeout: 0 });

/** For a failure that only says that there is nothing at the path. */
const unlessMissing =
  <T>(instead: T) =>
  (error: unknown): T => {
    if (errorCode(error) === 'ENOENT') return instead;
    throw error;
  };

interface ScopedFsOptions {
  scope: FsScopeRegistry;
  shell: Pick<Shell, 'locale' | 'pickFolder' | 'revealItem'>;
  platform?: NodeJS.Platform;
  hiddenDirs?: HiddenQuorvelDirs;
}

export class ScopedFsManager {
  readonly #scope: FsScopeRegistry;
  readonly #shell: ScopedFsOptions['shell'];
  readonly #platform: NodeJS.Platform;
  readonly #hiddenDirs: HiddenQuorvelDirs;
  #lastTurn: Promise<unknown> = Promise.resolve();

  constructor({ scope, shell, platform = process.platform, hiddenDirs }: ScopedFsOptions) {
    this.#scope = scope;
    this.#shell = shell;
    this.#platform = platform;
    this.#hiddenDirs = hiddenDirs ?? new HiddenQuorvelDirs(platform);
  }

  /** Every operation that was asked for has ended. */
  async finish(): Promise<void> {
    await this.#lastTurn;
  }

  readonly ops: OpHandlers<FsOps> = {
    createExplorerEntry: this.#inTurn(async ({ path, kind }) => {
      const target = this.#allowed(path);
      await createExplorerEntry(target, kind);
      return { path: target };
    }),
    renameExplorerEntry: this.#inTurn(async ({ oldPath, newPath }) => {
      const source = this.#scope.assertRemovable(textArg(oldPath));
      const target = this.#allowed(newPath);
      await renameExplorerEntry(source, target, this.#platform);
      return { path: target };
    }),
    readTextFile: this.#inTurn(async ({ path }) => ({ contents: await readFile(this.#allowed(path), 'utf8') })),
    writeTextFile: this.#inTurn(({ path, contents }) => this.#write(this.#allowed(path), textArg(contents))),
    readFileBase64: this.#inTurn(async ({ path }) => {
      const source = this.#allowed(path);
      return {
        contentsBase64: await readFile(source, 'base64'),
        mimeHint: MIME_BY_EXTENSION.get(extname(source).toLowerCase()) ?? 'application/octet-stream',
      };
    }),
    writeFileBytes: this.#inTurn(async ({ path, bytes }) => {
      if (!(bytes instanceof Uint8Array)) throw new Error('writeFileBytes requires a byte array.');
      return this.#write(this.#allowed(path), bytes);
    }),
    copyFile: this.#inTurn(async ({ sourcePath, targetPath }) => {
      const source = this.#allowed(sourcePath);
      const target = this.#allowed(targetPath);
      if (!(await stat(source)).isFile()) throw new Error('Copy source must be a file.');
      await mkdir(dirname(target), { recursive: true });
      await copyFile(source, target, constants.COPYFILE_EXCL);
      return { path: target };
    }),
    downloadToFile: async ({ url, path }) => {
      const address = new URL(textArg(url));
      if (!/^https?:$/.test(address.protocol)) throw new Error(`Blocked download protocol: ${address.protocol}`);
      const target = this.#allowed(path);
      const response = await fetch(address, { dispatcher: patientAgent });
      if (!response.ok) {
        await response.body?.cancel();
        throw new Error(`Download failed (${response.status}): ${address.href}`);
      }
      const bytes = new Uint8Array(await response.arrayBuffer());
      // A link in the path may have changed while the download ran, so the path is looked at again.
      await this.#inTurn(async () => this.#writeWhole(this.#allowed(target), bytes))();
      return { path: target, bytes: bytes.byteLength };
    },
    revealInFolder: async ({ path }) => {
      const target = this.#allowed(path);
      await this.#shell.revealItem(target);
      return { path: target };
    },
    mkdir: this.#inTurn(async ({ path }) => {
      const target = this.#allowed(path);
      await mkdir(target, { recursive: true });
      this.#hiddenDirs.hideAround(target);
      return { path: target };
    }),
    exists: this.#inTurn(async ({ path }) => ({
      exists: (await stat(this.#allowed(path)).catch(unlessMissing(null))) !== null,
    })),
    stat: this.#inTurn(async ({ path }) => {
      const found = await stat(this.#allowed(path)).catch(unlessMissing(null));
      if (!found) return MISSING;
      return {
        exists: true,
        isDirectory: found.isDirectory(),
        isFile: found.isFile(),
        size: found.size,
        modifiedAtMs: found.mtimeMs,
      };
    }),
    listDir: this.#inTurn(async ({ path }) => {
      const folder = this.#allowed(path);
      const children = await readdir(folder, { withFileTypes: true }).catch(unlessMissing([]));
      return {
        entries: children.map((child) => ({
          path: join(folder, child.name),
          name: child.name,
          kind: child.isDirectory() ? 'directory' : 'file',
        })),
      };
    }),
    rename: this.#inTurn(async ({ oldPath, newPath }) => {
      const source = this.#scope.assertRemovable(textArg(oldPath));
      const target = this.#allowed(newPath);
      await mkdir(dirname(target), { recursive: true });
      await rename(source, target);
      return { path: target };
    }),
    delete: this.#inTurn(async ({ path }) => {
      const target = this.#scope.assertRemovable(textArg(path));
      await rm(target, { recursive: true, force: true });
      return { path: target };
    }),
    registerProjectRoot: ({ path }) => ({ path: this.#scope.registerProjectRoot(textArg(path)) }),
    vaultCacheDir: () => ({ path: this.#scope.createOwnFolder('vault-cache') }),
    userDataDir: () => ({ path: this.#scope.createOwnFolder() }),
    selectDirectory: ({ locale }) => this.#selectDirectory('projectDirectory', locale),
    selectExportDirectory: ({ locale }) => this.#selectDirectory('exportDirectory', locale),
  };

  /** File operations run one at a time and each to its end, so that the last of two writes wins. */
  #inTurn<Args extends unknown[], Result>(run: (...args: Args) => Promise<Result>) {
    return (...args: Args): Promise<Result> => {
      const turn = this.#lastTurn.then(() => run(...args));
      this.#lastTurn = turn.catch(() => {});
      return turn;
    };
  }

  #allowed(path: unknown): string {
    return this.#scope.assertAllowed(textArg(path));
  }

  async #write(target: string, contents: string | Uint8Array): Promise<FsPathResult> {
    await mkdir(dirname(target), { recursive: true });
    this.#hiddenDirs.hideAround(target);
    // Flushed: else a power cut can leave an empty file behind a rename that came after it.
    await writeFile(target, contents, { flush: true });
    return { path: target };
  }

  /** Goes beside its place first, so that a full disk leaves no half file there. */
  async #writeWhole(target: string, bytes: Uint8Array): Promise<void> {
    const partial = join(dirname(target), `.download-${randomUUID()}`);
    try {
      await this.#write(partial, bytes);
      await rename(partial, target);
    } catch (failure) {
      await rm(partial, { force: true });
      throw failure;
    }
  }

  async #selectDirectory(
    titleKey: 'projectDirectory' | 'exportDirectory',
    locale: unknown,
  ): Promise<FsOptionalPathResult> {
    const title = nativeMessages[nativeLocale(locale ?? this.#shell.locale())][titleKey];
    const picked = await this.#shell.pickFolder({ title });
    return { path: picked ? this.#scope.grantPicked(picked) : null };
  }
}
