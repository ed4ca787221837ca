import type { z } from 'zod';
import { errorCode } from '../../../core/errorCode';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { readText } from '../../../core/readText';
import { temporaryPath } from './replaceFile';
import { TaskChains } from './taskChains';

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

  constructor(private readonly fs: ScopedFileSystem) {}

  /** null when there is no record yet. Rejects when the file can't be reached: nobody may take it for an empty one. */
  load<T>(path: string, schema: z.ZodType<T>, { throwOnError = false }: LoadOptions = {}): Promise<T | null> {
    return this.turns.run(path, async () => {
      const failures: unknown[] = [];
      for (const candidate of [path, backupOf(path)]) {
        const text = await readText(this.fs, candidate).catch((cause: unknown) => {
          const failure = Object.assign(new Error(UNREADABLE, { cause }), { code: errorCode(cause) });
          this.unreached.set(path, failure);
          throw failure;
        });
        if (text === null) continue;
        try {
          const record = schema.parse(JSON.parse(text));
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
    return this.turns.run(path, async () => {
      if (this.unreached.has(path)) throw this.unreached.get(path);
      await this.replace(path, JSON.stringify(record, null, 2));
    });
  }

  private noteRead(path: string, isDamaged: boolean): void {
    this.unreached.delete(path);
    if (isDamaged) this.damaged.add(path);
    else this.damaged.delete(path);
  }

  private async replace(path: string, text: string): Promise<void> {
    const temporary = temporaryPath(path);
    let isMovedToBackup = false;
    try {
      await this.fs.writeTextFile(temporary, text);
      if (!this.damaged.has(path) && (await this.fs.exists(path))) {
        await this.fs.rename(path, backupOf(path));
        isMovedToBackup = true;
      }
      await this.fs.rename(temporary, path);
      this.damaged.delete(path);
    } catch (failure) {
      if (isMovedToBackup) await this.fs.rename(backupOf(path), path).catch(() => {});
      await this.fs.delete(temporary).catch(() => {});
      throw failure;
    }
  }
}
