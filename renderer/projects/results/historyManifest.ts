import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { StoredDocument } from '../model/files/storedDocument';
import { type MediaHistoryEntry, MediaHistoryManifest } from '../model/mediaHistory';
import { mediaHistoryRevisionStore } from '../model/revisionStores';

const manifestIn = (folder: string) => `${folder}/history.json`;

/** The file with the history of one project plugin. */
export class HistoryManifest {
  private readonly file: StoredDocument<z.infer<typeof MediaHistoryManifest>>;

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly folder: string,
    /** Where an earlier version kept the history. It is only read, until there is a new file. */
    private readonly legacyFolder?: string,
  ) {
    this.file = new StoredDocument(fs, manifestIn(folder), MediaHistoryManifest);
  }

  async read(): Promise<MediaHistoryEntry[]> {
    let contents = await this.file.read();
    if (contents.state === 'missing' && this.legacyFolder) {
      contents = await new StoredDocument(this.fs, manifestIn(this.legacyFolder), MediaHistoryManifest).read();
    }
    if (contents.state === 'unreadable') {
      console.warn(`Unreadable history manifest at ${manifestIn(this.folder)}; starting fresh.`, contents.error);
    }
    return contents.state === 'ready' ? contents.value.entries : [];
  }

  /** `isDone` is false for what another change follows at once: nobody needs to read it. */
  async write(entries: MediaHistoryEntry[], isDone = true): Promise<void> {
    // One entry that doesn't fit would make the whole history unreadable.
    await this.file.write(MediaHistoryManifest.parse({ schemaVersion: 1, entries }));
    if (isDone) mediaHistoryRevisionStore.getState().bump();
  }
}
