import { z } from 'zod';
import { mapInSlices } from '../../../core/mapInSlices';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { yieldRegularly } from '../../../core/yieldRegularly';
import type { SetAsideEntries } from '../setAsideStore';
import { mergeSides } from './mergeSides';
import { fileVersion, replaceFile, replaceShared } from './replaceFile';
import { UnreadableFile } from './unreadableFile';

/** The entries that can be read, and whether those are all. Fails for a value that is no such list. */
export async function readEntries<T>(
  value: unknown,
  list: SetAsideEntries['list'],
  entry: z.ZodType<T>,
): Promise<{ entries: T[]; isWhole: boolean }> {
  const stored = z.object({ schemaVersion: z.literal(1), [list]: z.array(z.unknown()) }).parse(value)[
    list
  ] as unknown[];
  const read = await mapInSlices(stored, (one) => entry.safeParse(one));
  const entries = read.flatMap(({ success, data }) => (success ? [data] : []));
  return { entries, isWhole: entries.length === stored.length };
}

/** Joins the two sides of a merge conflict. Entries that both have are the first side's. */
function joined<T>([first = [], ...others]: T[][]): T[] {
  const idOf = (entry: T) => (entry as { id?: unknown }).id;
  const known = new Set(first.map(idOf));
  return others.length === 0 ? first : [...others.flat().filter((entry) => !known.has(idOf(entry))), ...first];
}

const PART_LENGTH = 100_000;

/** The text of the whole list, in parts and without holding up what moves on the page. */
async function listText(list: string, entries: readonly unknown[]): Promise<string[]> {
  const yieldToPage = yieldRegularly();
  const parts: string[] = [];
  let part = `{\n  "schemaVersion": 1,\n  "${list}": [`;
  for (const [index, entry] of entries.entries()) {
    const text = JSON.stringify(entry, null, 2).replaceAll('\n', '\n    ');
    part += `${index === 0 ? '' : ','}\n    ${text}`;
    if (part.length < PART_LENGTH) continue;
    parts.push(part);
    part = '';
    await yieldToPage();
  }
  return [...parts, `${part}${entries.length === 0 ? '' : '\n  '}]\n}`];
}

/** What can't be understood counts as damaged once it has stayed as it is for so long. */
const SETTLED_AFTER_MS = 250;

/**
 * A JSON file that holds a list, such as the project index, the job queue or a plugin's history, and is replaced whole.
 * An entry that can't be understood costs no other one: the file as it was is kept beside the new one.
 */
export class StoredList<T> {
  private readonly unreadable: UnreadableFile;
  /** A cache, since thousands of entries take long to read. */
  private latest: { version: string; entries: T[] } | null = null;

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
    if (version === null) {
      this.latest = null;
      return null;
    }
    if (this.latest?.version === version) return this.latest.entries;
    const yieldToPage = yieldRegularly();
    // Not `readText`: the file was there a moment ago, so its absence is a failure.
    const text = await this.fs.readTextFile(this.path);
    // A long one was just put together, and takes as long again to be understood.
    await yieldToPage();
    return this.remember(version, await this.parse(text));
  }

  async write(entries: T[]): Promise<void> {
    await replaceFile(this.fs, this.path, await this.prepare(entries));
    // Fills the cache. A failure costs no more than the next read.
    const version = await this.readVersion().catch(() => null);
    if (version !== null) this.remember(version, entries);
  }

  /** For a list that other computers write too: fails with a `StaleFileError` where one of them has, since it was read. */
  async writeShared(entries: T[]): Promise<void> {
    const { version: known = null } = this.latest ?? {};
    const version = await replaceShared(this.fs, this.path, await this.prepare(entries), known);
    if (version !== null) this.remember(version, entries);
  }

  /** Gives the text to write. */
  private async prepare(entries: T[]): Promise<string[]> {
    this.latest = null;
    await this.unreadable.keep();
    return listText(this.list, entries);
  }

  private async parse(text: string): Promise<T[]> {
    try {
      const { entries, isWhole } = await this.readSides(mergeSides(text));
      if (isWhole) return entries;
      console.warn(`Some entries of ${this.path} can't be read.`);
      await this.unreadable.setAside(text);
      return entries;
    } catch (error) {
      // Another program may be in the middle of writing it.
      await new Promise((resolve) => setTimeout(resolve, SETTLED_AFTER_MS));
      const now = await this.fs.readTextFile(this.path);
      if (now !== text) return this.parse(now);
      console.warn(this.warning, error);
      await this.unreadable.setAside(text);
      return [];
    }
  }

  private async readSides(texts: string[]): ReturnType<typeof readEntries<T>> {
    const sides = await Promise.allSettled(
      texts.map(async (text) => readEntries(JSON.parse(text), this.list, this.entry)),
    );
    const read = sides.flatMap((side) => (side.status === 'fulfilled' ? side.value : []));
    if (read.length === 0) throw sides.find((side) => side.status === 'rejected')?.reason;
    return {
      entries: joined(read.map(({ entries }) => entries)),
      isWhole: read.length === texts.length && read.every(({ isWhole }) => isWhole),
    };
  }

  private readVersion(): Promise<string | null> {
    return fileVersion(this.fs, this.path);
  }

  private remember(version: string, entries: T[]): T[] {
    this.latest = { version, entries };
    return entries;
  }
}
