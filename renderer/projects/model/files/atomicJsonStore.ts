import type { z } from 'zod';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { temporaryPath } from './replaceFile';
import { TaskChains } from './taskChains';

const UNREADABLE = 'Unable to read saved records';

const backupOf = (path: string) => `${path}.bak`;

interface LoadOptions {
  /** Records that are there but can't be read throw, so that nobody starts from empty ones. */
  throwOnError?: boolean;
}

/** Keeps records as JSON files, each with its previous version as a backup, which is read when the file is damaged. */
export class AtomicJsonStore {
  /** Reads take their turn too: none meets a file that is just being replaced. */
  private readonly turns = new TaskChains();
  /** Files whose backup is their last good version. */
  private readonly recoveredFromBackup = new Set<string>();

  constructor(private readonly fs: ScopedFileSystem) {}

  /** null when there is no record yet. */
  load<T>(path: string, schema: z.ZodType<T>, { throwOnError = false }: LoadOptions = {}): Promise<T | null> {
    return this.turns.run(path, async () => {
      const failures: unknown[] = [];
      for (const candidate of [path, backupOf(path)]) {
        const text = await this.readText(candidate).catch((cause: unknown) => {
          if (throwOnError) throw new Error(UNREADABLE, { cause });
          return null;
        });
        if (text === null) continue;
        try {
          const record = schema.parse(JSON.parse(text));
          if (candidate === path) this.recoveredFromBackup.delete(path);
          else this.recoveredFromBackup.add(path);
          return record;
        } catch (failure) {
          failures.push(failure);
        }
      }
      if (throwOnError && failures.length > 0) throw new AggregateError(failures, UNREADABLE);
      return null;
    });
  }

  save(path: string, record: unknown): Promise<void> {
    return this.turns.run(path, () => this.replace(path, JSON.stringify(record, null, 2)));
  }

  private async readText(path: string): Promise<string | null> {
    if (!(await this.fs.exists(path))) return null;
    try {
      return await this.fs.readTextFile(path);
    } catch (failure) {
      // Another store may have renamed it away since.
      if (await this.fs.exists(path)) throw failure;
      return null;
    }
  }

  private async replace(path: string, text: string): Promise<void> {
    const temporary = temporaryPath(path);
    let isMovedToBackup = false;
    try {
      await this.fs.writeTextFile(temporary, text);
      if (!this.recoveredFromBackup.has(path) && (await this.fs.exists(path))) {
        await this.fs.rename(path, backupOf(path));
        isMovedToBackup = true;
      }
      await this.fs.rename(temporary, path);
      this.recoveredFromBackup.delete(path);
    } catch (failure) {
      if (isMovedToBackup) await this.fs.rename(backupOf(path), path).catch(() => {});
      await this.fs.delete(temporary).catch(() => {});
      throw failure;
    }
  }
}
