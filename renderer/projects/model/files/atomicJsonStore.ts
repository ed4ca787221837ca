import type { z } from 'zod';
import { errorCode } from '../../../../shared/errorCode';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { readText } from '../../../core/readText';
import { parseRecord } from './mergeSides';
import { replaceShared, temporaryPath, temporaryPrefix } from './replaceFile';
import { TaskChains } from './taskChains';
import { waitWhile } from './waitWhile';

const UNREADABLE = 'Unable to read saved records';

const backupOf = (path: string) => `${path}.bak`;

interface LoadOptions {
  /** Records that are damaged throw an `AggregateError`, so that nobody starts from empty ones. */
  throwOnError?: boolean;
}

/** Keeps records as JSON files, each with its previous version as a backup, which is read when the file is damaged. */
export class AtomicJsonStore {
  /** Reads take their turn too: none meets a file that is just being replaced. */
  private readonly turns = new TaskChains();
  /** Damaged files: their backup is their last good version. */
  private readonly damaged = new Set<string>();
  /** Files that the last reading couldn't reach, with the reason. */
  private readonly unreached = new Map<string, unknown>();
  /** Files that have stayed away, and have nothing but a backup. */
  private readonly gone = new Set<string>();

  constructor(private readonly fs: ScopedFileSystem) {}

  /** null when there is no record yet. Rejects when the file can't be reached: nobody may take it for an empty one. */
  load<T>(path: string, schema: z.ZodType<T>, { throwOnError = false }: LoadOptions = {}): Promise<T | null> {
    return this.turns.run(path, async () => {
      const failures: unknown[] = [];
      const read = (file: string) =>
        readText(this.fs, file).catch((cause: unknown) => {
          const failure = Object.assign(new Error(UNREADABLE, { cause }), { code: errorCode(cause) });
          this.unreached.set(path, failure);
          throw failure;
        });
      for (const candidate of [path, backupOf(path)]) {
        let text = await read(candidate);
        if (text === null && candidate === path && (await this.isMissed(path))) {
          await waitWhile(async () => {
            text = await read(path);
            return text === null;
          });
          if (text === null) this.gone.add(path);
        }
        if (text === null) continue;
        try {
          const record = schema.parse(parseRecord(text));
          this.noteRead(path, failures.length > 0);
          return record;
        } catch (failure) {
          failures.push(failure);
        }
      }
      this.noteRead(path, false);
      if (throwOnError && failures.length > 0) throw new AggregateError(failures, UNREADABLE);
      return null;
    });
  }

  /** Fails after a reading that couldn't reach the file, until one does: what is there may be sound. */
  save(path: string, record: unknown): Promise<void> {
    return this.write(path, record, async (text) => {
      const temporary = temporaryPath(path);
      try {
        await this.fs.writeTextFile(temporary, text);
        await this.putInPlace(temporary, path);
      } catch (failure) {
        await this.fs.delete(temporary).catch(() => {});
        throw failure;
      }
    });
  }

  /** As `save`, for a file that other computers write too; see `replaceShared`. */
  saveShared(path: string, record: unknown, known: string | null): Promise<string | null> {
    return this.write(path, record, (text) =>
      replaceShared(this.fs, path, text, known, (next) => this.putInPlace(next, path)),
    );
  }

  private write<T>(path: string, record: unknown, replace: (text: string) => Promise<T>): Promise<T> {
    return this.turns.run(path, async () => {
      if (this.unreached.has(path)) throw this.unreached.get(path);
      return replace(JSON.stringify(record, null, 2));
    });
  }

  /**
   * Whether another program has taken the file away: its backup lacks what was written last. When a save was cut off
   * instead, the file won't come back, and what should have taken its place still lies there.
   */
  private async isMissed(path: string): Promise<boolean> {
    if (this.gone.has(path) || !(await this.fs.exists(backupOf(path)))) return false;
    const [, folder = '', name = ''] = /^(.*)[\\/](.*)$/.exec(path) ?? [];
    return !(await this.fs.listDir(folder || '/')).some((entry) => entry.name.startsWith(temporaryPrefix(name)));
  }

  private noteRead(path: string, isDamaged: boolean): void {
    this.unreached.delete(path);
    if (isDamaged) this.damaged.add(path);
    else this.damaged.delete(path);
  }

  private async putInPlace(temporary: string, path: string): Promise<void> {
    let isMovedToBackup = false;
    try {
      if (!this.damaged.has(path) && (await this.fs.exists(path))) {
        await this.fs.rename(path, backupOf(path));
        isMovedToBackup = true;
      }
      await this.fs.rename(temporary, path);
      this.damaged.delete(path);
    } catch (failure) {
      if (isMovedToBackup) await this.fs.rename(backupOf(path), path).catch(() => {});
      throw failure;
    }
  }
}
