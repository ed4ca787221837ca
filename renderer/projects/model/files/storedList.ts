import { z } from 'zod';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import type { SetAsideEntries } from '../setAsideStore';
import { replaceFile } from './replaceFile';
import { UnreadableFile } from './unreadableFile';

/** The entries that can be read, and whether those are all. Throws for a value that is no such list. */
export function readEntries<T>(
  value: unknown,
  list: SetAsideEntries['list'],
  entry: z.ZodType<T>,
): { entries: T[]; isWhole: boolean } {
  const stored = z.object({ schemaVersion: z.literal(1), [list]: z.array(z.unknown()) }).parse(value)[
    list
  ] as unknown[];
  const entries = stored.flatMap((one) => {
    const { success, data } = entry.safeParse(one);
    return success ? [data] : [];
  });
  return { entries, isWhole: entries.length === stored.length };
}

const LONG_TEXT = 1_000_000;

/**
 * A JSON file that holds a list, such as the project index, the job queue or a plugin's history, and is replaced whole.
 * An entry that can't be understood costs no other one: the file as it was is kept beside the new one.
 */
export class StoredList<T> {
  private readonly unreadable: UnreadableFile;
  /** Thousands of entries take long to read; they go when nobody shows them and the room is needed. */
  private latest: { version: string; entries: WeakRef<T[]> } | null = null;

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly path: string,
    private readonly list: SetAsideEntries['list'],
    private readonly entry: z.ZodType<T>,
    /** For the log, when nothing of the file can be understood. */
    private readonly warning = `Unreadable file at ${path}; starting fresh.`,
  ) {
    this.unreadable = new UnreadableFile(fs, path, list);
  }

  /**
   * null when there is no file. Rejects when it can't be reached: nobody may take it for an empty one. The list must not be
   * changed in place.
   */
  async read(): Promise<T[] | null> {
    const version = await this.readVersion();
    if (version === null) return null;
    const latest = this.latest?.version === version ? this.latest.entries.deref() : undefined;
    if (latest) return latest;
    const text = await this.fs.readTextFile(this.path);
    return this.remember(version, await this.parse(text));
  }

  async write(entries: T[]): Promise<void> {
    this.latest = null;
    await this.unreadable.keep();
    const text = JSON.stringify({ schemaVersion: 1, [this.list]: entries }, null, 2);
    // Sending it takes as long again: the page draws between the two.
    if (text.length > LONG_TEXT) await new Promise((next) => setTimeout(next));
    await replaceFile(this.fs, this.path, text);
    // Only saves the next reading.
    const version = await this.readVersion().catch(() => null);
    if (version !== null) this.remember(version, entries);
  }

  private async parse(text: string): Promise<T[]> {
    try {
      const { entries, isWhole } = readEntries(JSON.parse(text), this.list, this.entry);
      if (isWhole) return entries;
      console.warn(`Some entries of ${this.path} can't be read.`);
      await this.unreadable.setAside(text);
      return entries;
    } catch (error) {
      console.warn(this.warning, error);
      await this.unreadable.setAside(text);
      return [];
    }
  }

  /** Changes with the file's contents; null when there is no file. */
  private async readVersion(): Promise<string | null> {
    const { exists, size, modifiedAtMs } = await this.fs.stat(this.path);
    return exists ? `${modifiedAtMs} ${size}` : null;
  }

  private remember(version: string, entries: T[]): T[] {
    this.latest = { version, entries: new WeakRef(entries) };
    return entries;
  }
}
