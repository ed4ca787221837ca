import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { ListChanges } from '../model/files/listChanges';
import { assertProjectFolder } from '../model/files/projectFolder';
import { StoredList } from '../model/files/storedList';
import { whileAway } from '../model/files/whileAway';
import { type MediaHistoryEntry, MediaHistoryManifest } from '../model/mediaHistory';

const StoredEntry = MediaHistoryManifest.shape.entries.element;

interface HistoryPlace {
  fs: ScopedFileSystem;
  /** The project's folder. */
  root: string;
  /** The one with the plugin's history. */
  folder: string;
}

/**
 * Sync clients, restores and git take a file away for a moment to replace it. A new history in its place would have lost
 * every earlier entry.
 */
class HistoryGoneError extends Error {
  override readonly name = 'HistoryGoneError';
  /** As for any file that another program holds: it may be back soon. */
  readonly code = 'EBUSY';

  constructor(folder: string) {
    super(`The history of this project is missing at the moment: ${folder}/history.json (EBUSY)`);
  }
}

/** The file with the history of one project plugin. Whatever is changed at the same time is written once. */
export class HistoryManifest {
  /** Where an earlier version kept the history. It is only read, until there is a new file. */
  legacyFolder?: string;
  private readonly changes: ListChanges<MediaHistoryEntry>;
  /** Whether this start has seen the file. */
  private isKnown = false;
  /** The project is there without one. */
  private isNew = false;

  constructor({ fs, root, folder }: HistoryPlace) {
    const file = open(fs, folder);
    const readOnceBack = async () => {
      let entries = await file.read();
      if (entries || this.isKnown || this.isNew) return entries;
      await whileAway(async () => {
        entries = await file.read();
        return !entries && (await hasHadHistory(fs, folder));
      });
      if (entries) return entries;
      // All of the project may have been away, and be back with its history.
      await assertProjectFolder(fs, root);
      this.isNew = true;
      return file.read();
    };
    this.changes = new ListChanges({
      read: async () => {
        const entries = await readOnceBack();
        if (entries) this.isKnown = true;
        else if (this.isKnown) {
          await assertProjectFolder(fs, root);
          throw new HistoryGoneError(folder);
        }
        return entries ?? ((this.legacyFolder && (await open(fs, this.legacyFolder).read())) || []);
      },
      write: async (entries) => {
        await assertProjectFolder(fs, root);
        await file.write(entries);
        this.isKnown = true;
      },
    });
  }

  read(): Promise<MediaHistoryEntry[]> {
    return this.changes.read();
  }

  /** Puts the entry first, or in the place that it has. */
  async save(entry: MediaHistoryEntry, place: 'first' | 'same'): Promise<void> {
    // One that doesn't fit would be lost with the next reading.
    const stored = StoredEntry.parse(entry);
    await this.changes.change((entries) =>
      place === 'first'
        ? [stored, ...entries.filter(({ id }) => id !== entry.id)]
        : entries.map((other) => (other.id === entry.id ? stored : other)),
    );
  }

  async makeOwn(): Promise<void> {
    await this.changes.change((entries) =>
      entries.every(({ origin }) => origin === 'local')
        ? entries
        : entries.map((entry) => ({ ...entry, origin: 'local' as const })),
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
