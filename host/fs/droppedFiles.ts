// Copies what the user dropped on the page into a project folder. The sources may lie anywhere and are read once; links
// are never followed, and nothing is ever overwritten.
import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, readdir, stat } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join, relative } from 'node:path';
import type { DroppedFileImportResult } from '../../shared/bridge';
import { errorCode } from '../../shared/errorCode';
import { realPathOf } from './drives';
import { copyToNewFile, partialName } from './partialFile';
import { isWithin, type PathScope } from './pathScope';
import { remove, replace } from './retry';

/** How long an import that is under way may go on after the application has closed. */
const FAREWELL_MS = 5_000;

export class DroppedFilesImporter {
  private readonly scope: PathScope;
  private readonly imports = new Set<Promise<unknown>>();
  private readonly closing = new AbortController();

  constructor(scope: PathScope) {
    this.scope = scope;
  }

  async run(sources: unknown, directory: string, root: string): Promise<DroppedFileImportResult[]> {
    if (!Array.isArray(sources) || !sources.every((source) => typeof source === 'string')) {
      throw new Error('Invalid drop sources');
    }
    const realRoot = await this.scope.locate(root);
    const destination = await this.scope.locate(directory);
    if (!isWithin(realRoot, destination) || !(await stat(destination)).isDirectory()) {
      throw new Error('Invalid drop destination');
    }
    const results: DroppedFileImportResult[] = [];
    const running = (async () => {
      for (const source of sources) {
        results.push(await new DropImport(source, destination, this.scope, this.closing.signal).run());
      }
    })();
    this.imports.add(running);
    await running.finally(() => this.imports.delete(running));
    return results;
  }

  /** Waits for imports; those that take too long are aborted, and what they have copied is removed. */
  async finish(): Promise<void> {
    const timer = setTimeout(() => this.closing.abort(), FAREWELL_MS);
    await Promise.allSettled(this.imports);
    clearTimeout(timer);
  }
}

/** The import of one dropped item. */
class DropImport {
  private readonly source: string;
  private readonly destination: string;
  private readonly scope: PathScope;
  private readonly closing: AbortSignal;
  private readonly skipped: string[] = [];

  constructor(source: string, destination: string, scope: PathScope, closing: AbortSignal) {
    this.source = source;
    this.destination = destination;
    this.scope = scope;
    this.closing = closing;
  }

  async run(): Promise<DroppedFileImportResult> {
    const result = { name: basename(this.source), skipped: this.skipped };
    try {
      return { ...result, path: await this.copy() };
    } catch (error) {
      const message = error instanceof Error ? error.message : '';
      return { ...result, error: errorCode(error) || message || 'COPY_FAILED' };
    }
  }

  private async copy(): Promise<string> {
    if (basename(this.source) === '' || !isAbsolute(this.source)) throw new Error('INVALID_SOURCE');
    const entry = await lstat(this.source);
    if (entry.isSymbolicLink()) throw new Error('LINK_SKIPPED');
    const realSource = await realPathOf(this.source);
    if (entry.isFile()) return this.underFreeName((target) => copyToNewFile(this.source, target));
    if (!entry.isDirectory()) throw new Error('UNSUPPORTED_FILE');
    if (isWithin(realSource, this.destination)) throw new Error('DESTINATION_INSIDE_SOURCE');
    return this.copyFolder(realSource);
  }

  /** The folder gets its name when it is whole: until then nobody sees it, and a failure leaves nothing of it. */
  private async copyFolder(realSource: string): Promise<string> {
    const partial = join(this.destination, partialName());
    try {
      await this.copyContents(this.source, partial, realSource);
      return await this.underFreeName(async (target) => {
        if (await lstat(target).catch(() => null)) throw Object.assign(new Error(target), { code: 'EEXIST' });
        await replace(join(dirname(target), basename(partial)), target);
      }, true);
    } catch (error) {
      await this.scope.reach(partial, remove).catch(() => {
        throw new Error('CLEANUP_FAILED');
      });
      throw error;
    }
  }

  /** Tries "photo.png", "photo (1).png", "photo (2).png" … until one can be made; `make` must refuse a taken name. */
  private async underFreeName(make: (target: string) => Promise<unknown>, folder = false): Promise<string> {
    const name = basename(this.source);
    const extension = folder ? '' : extname(name);
    const stem = name.slice(0, name.length - extension.length);
    for (let n = 0; ; n++) {
      const target = join(this.destination, n === 0 ? name : `${stem} (${n})${extension}`);
      try {
        await this.scope.reach(target, make);
        return target;
      } catch (error) {
        if (errorCode(error) !== 'EEXIST') throw error;
      }
    }
  }

  private async copyContents(from: string, to: string, realSource: string): Promise<void> {
    await this.scope.reach(to, (entry) => mkdir(entry));
    for (const name of await readdir(from)) {
      this.closing.throwIfAborted();
      const item = join(from, name);
      const entry = await lstat(item);
      if (!entry.isFile() && !entry.isDirectory()) {
        this.skipped.push(relative(this.source, item));
        continue;
      }
      if (!isWithin(realSource, await realPathOf(item))) throw new Error('SOURCE_CHANGED');
      const target = join(to, name);
      if (entry.isDirectory()) await this.copyContents(item, target, realSource);
      else await this.scope.reach(target, (place) => copyFile(item, place, constants.COPYFILE_EXCL));
    }
  }
}
