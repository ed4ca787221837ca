import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { StoredList } from '../model/files/storedList';
import { type MediaHistoryEntry, MediaHistoryManifest } from '../model/mediaHistory';
import { mediaHistoryRevisionStore } from '../model/revisionStores';

const manifestIn = (folder: string) => `${folder}/history.json`;
const StoredEntry = MediaHistoryManifest.shape.entries.element;

const open = (fs: ScopedFileSystem, folder: string) => {
  const path = manifestIn(folder);
  return new StoredList(fs, path, 'entries', StoredEntry, `Unreadable history manifest at ${path}; starting fresh.`);
};

/** The file with the history of one project plugin. */
export class HistoryManifest {
  private readonly file: StoredList<z.infer<typeof StoredEntry>>;

  constructor(
    private readonly fs: ScopedFileSystem,
    folder: string,
    /** Where an earlier version kept the history. It is only read, until there is a new file. */
    private readonly legacyFolder?: string,
  ) {
    this.file = open(fs, folder);
  }

  async read(): Promise<MediaHistoryEntry[]> {
    const entries = await this.file.read();
    return entries ?? (this.legacyFolder ? await open(this.fs, this.legacyFolder).read() : null) ?? [];
  }

  async write(entries: MediaHistoryEntry[]): Promise<void> {
    // One entry that doesn't fit would be lost with the next reading.
    await this.file.write(MediaHistoryManifest.parse({ schemaVersion: 1, entries }).entries);
    mediaHistoryRevisionStore.getState().bump();
  }
}
