// Copies what the user dropped on the page into a project folder. The sources may lie anywhere and are read once; links
// are never followed, and nothing is ever overwritten.
import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, readdir, realpath, rm, stat } from 'node:fs/promises';
import { basename, extname, isAbsolute, join, relative } from 'node:path';
import type { DroppedFileImportResult } from '../../shared/bridge';
import { errorCode } from '../errorCode';
import { isWithin, type ScopeTest } from './pathScope';

export async function importDroppedFiles(
  sources: unknown,
  directory: string,
  root: string,
  assertAllowed: ScopeTest,
): Promise<DroppedFileImportResult[]> {
  if (!Array.isArray(sources) || !sources.every((source) => typeof source === 'string')) {
    throw new Error('Invalid drop sources');
  }
  const realRoot = assertAllowed(root);
  const destination = assertAllowed(directory);
  if (!isWithin(realRoot, destination) || !(await stat(destination)).isDirectory()) {
    throw new Error('Invalid drop destination');
  }
  const results: DroppedFileImportResult[] = [];
  for (const source of sources) results.push(await new DropImport(source, destination, assertAllowed).run());
  return results;
}

/** The import of one dropped item. */
class DropImport {
  readonly #source: string;
  readonly #destination: string;
  readonly #assertAllowed: ScopeTest;
  readonly #skipped: string[] = [];
  /** The folder that this import made and may therefore remove. */
  #ownFolder: string | null = null;

  constructor(source: string, destination: string, assertAllowed: ScopeTest) {
    this.#source = source;
    this.#destination = destination;
    this.#assertAllowed = assertAllowed;
  }

  async run(): Promise<DroppedFileImportResult> {
    const result = { name: basename(this.#source), skipped: this.#skipped };
    try {
      return { ...result, path: await this.#copy() };
    } catch (error) {
      const message = error instanceof Error ? error.message : '';
      const reason = errorCode(error) || message || 'COPY_FAILED';
      return { ...result, error: (await this.#cleanUp()) ? reason : 'CLEANUP_FAILED' };
    }
  }

  async #copy(): Promise<string> {
    if (basename(this.#source) === '' || !isAbsolute(this.#source)) throw new Error('INVALID_SOURCE');
    const entry = await lstat(this.#source);
    if (entry.isSymbolicLink()) throw new Error('LINK_SKIPPED');
    const realSource = await realpath(this.#source);
    if (entry.isFile()) {
      return this.#underFreeName((target) => copyFile(this.#source, target, constants.COPYFILE_EXCL));
    }
    if (!entry.isDirectory()) throw new Error('UNSUPPORTED_FILE');
    if (isWithin(realSource, this.#destination)) throw new Error('DESTINATION_INSIDE_SOURCE');
    const folder = await this.#underFreeName((target) => mkdir(target), true);
    this.#ownFolder = folder;
    await this.#copyContents(this.#source, folder, realSource);
    return folder;
  }

  /** Tries "photo.png", "photo (1).png", "photo (2).png" … until one can be made; `make` must refuse a taken name. */
  async #underFreeName(make: (target: string) => Promise<unknown>, folder = false): Promise<string> {
    const name = basename(this.#source);
    const extension = folder ? '' : extname(name);
    const stem = name.slice(0, name.length - extension.length);
    for (let n = 0; ; n++) {
      this.#assertAllowed(this.#destination);
      const target = join(this.#destination, n === 0 ? name : `${stem} (${n})${extension}`);
      try {
        await make(target);
        return target;
      } catch (error) {
        if (errorCode(error) !== 'EEXIST') throw error;
      }
    }
  }

  async #copyContents(from: string, to: string, realSource: string): Promise<void> {
    for (const name of await readdir(from)) {
      const item = join(from, name);
      const entry = await lstat(item);
      if (!entry.isFile() && !entry.isDirectory()) {
        this.#skipped.push(relative(this.#source, item));
        continue;
      }
      if (!isWithin(realSource, await realpath(item))) throw new Error('SOURCE_CHANGED');
      this.#assertAllowed(to);
      const target = join(to, name);
      if (entry.isFile()) {
        await copyFile(item, target, constants.COPYFILE_EXCL);
      } else {
        await mkdir(target);
        await this.#copyContents(item, target, realSource);
      }
    }
  }

  /** False when a partial copy had to stay. */
  async #cleanUp(): Promise<boolean> {
    if (this.#ownFolder === null) return true;
    try {
      this.#assertAllowed(this.#ownFolder);
      await rm(this.#ownFolder, { recursive: true, force: true });
      return true;
    } catch {
      return false;
    }
  }
}
