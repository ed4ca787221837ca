import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { ListChanges } from '../model/files/listChanges';
import { assertProjectFolder, holdsProjectRecord } from '../model/files/projectFolder';
import { StoredList } from '../model/files/storedList';
import { waitWhile } from '../model/files/waitWhile';
import { type MediaHistoryEntry, MediaHistoryManifest } from '../model/mediaHistory';

const StoredEntry = MediaHistoryManifest.shape.entries.element;

interface HistoryPlace {
  fs: ScopedFileSystem;
  /** The project's folder. */
  root: string;
  /** The one with the plugin's history. */
  folder: string;
}

/** The file with the history of one project plugin. Whatever is changed at the same time is written once. */
export class HistoryManifest {
  /** The folder of a legacy history, which is only read, until there is a new file. */
  legacyFolder?: string;
  private readonly changes: ListChanges<MediaHistoryEntry>;
  private readonly isAway: () => Promise<boolean>;
  /**
   * The last known entries. Sync clients, restores and git take the file away, for a moment or for good: a new history
   * in its place would have lost every earlier entry.
   */
  private known: MediaHistoryEntry[] | null = null;
  /** The project is there, but has no history yet. */
  private isNew = false;

  constructor({ fs, root, folder }: HistoryPlace) {
    const file = open(fs, folder);
    const readOnceBack = async () => {
      let entries = await file.read();
      if (entries || (this.isNew && !this.known)) return entries;
      await waitWhile(async () => {
        entries = await file.read();
        return !entries && (await (this.known ? holdsProjectRecord(fs, root) : hasHadHistory(fs, folder)));
      });
      if (entries) return entries;
      // All of the project may have been away, and be back with its history.
      await assertProjectFolder(fs, root);
      this.isNew = true;
      return file.read();
    };
    this.isAway = async () => !(await fs.stat(`${folder}/history.json`)).exists && holdsProjectRecord(fs, root);
    this.changes = new ListChanges({
      read: async () => {
        this.known = (await readOnceBack()) ?? this.known;
        return this.known ?? ((this.legacyFolder && (await open(fs, this.legacyFolder).read())) || []);
      },
      write: async (entries) => {
        await assertProjectFolder(fs, root);
        await file.writeShared(entries);
        this.known = entries;
      },
    });
  }

  async read(): Promise<MediaHistoryEntry[]> {
    // Only who changes something has to wait for the file.
    return this.known && (await this.isAway()) ? this.known : this.changes.read();
  }

  /** Puts the entry first, or in the place that it has. */
  async save(entry: MediaHistoryEntry, place: 'first' | 'same'): Promise<void> {
    // Validated here: an invalid entry would be lost with the next read.
    const stored = StoredEntry.parse(entry);
    await this.changes.change((entries) =>
      place === 'first'
        ? [stored, ...entries.filter(({ id }) => id !== entry.id)]
        : entries.map((other) => (other.id === entry.id ? stored : other)),
    );
  }

  /** Entries that this server project lists, or an unknown one, are the project's own from now on. */
  async makeOwn(remoteProjectId: number | undefined): Promise<void> {
    const isListed = (entry: MediaHistoryEntry) =>
      entry.origin !== 'local' && [undefined, remoteProjectId].includes(entry.remoteProjectId);
    await this.changes.change((entries) =>
      entries.some(isListed)
        ? entries.map((entry) =>
            isListed(entry) ? { ...entry, origin: 'local' as const, remoteProjectId: undefined } : entry,
          )
        : entries,
    );
  }

  async remove(entryId: string): Promise<void> {
    await this.changes.change((entries) => entries.filter(({ id }) => id !== entryId));
  }
}

/** Its folder is made with the history, unless a plugin keeps something else there. */
async function hasHadHistory(fs: ScopedFileSystem, folder: string): Promise<boolean> {
  if (!(await fs.exists(folder))) return false;
  return (await fs.listDir(folder)).every(({ name }) => name === 'references' || name.startsWith('history'));
}

function open(fs: ScopedFileSystem, folder: string): StoredList<z.infer<typeof StoredEntry>> {
  const path = `${folder}/history.json`;
  return new StoredList(fs, path, 'entries', StoredEntry, `Unreadable history manifest at ${path}; starting fresh.`);
}
