import type { z } from 'zod';
import type { UnsavedWork } from '../../core/ports/unsavedWork';
import { DamagedCopyError, UnsavedCopy } from '../../core/unsavedCopy';
import type { ExplorerFileSystem } from '../model/codeServices';
import { PatchCard } from '../model/sourceBundle';
import { FolderUpdate, takeBackUpdate } from './patchFolder';

const PatchUnderWay = FolderUpdate.extend({
  /** Where people have approved it; a change of the language server has none. */
  card: PatchCard.nullable(),
});
type PatchUnderWay = z.infer<typeof PatchUnderWay>;

/**
 * A write-ahead journal: it has what a patch is about to make of a code folder, from before the first write until the
 * last, so that an interrupted patch can be rolled back.
 */
export class PatchJournal {
  private underWay: PatchUnderWay | null = null;
  private readonly copy: UnsavedCopy;

  constructor(store: UnsavedWork, place: { projectId: string; editor: string }) {
    this.copy = new UnsavedCopy(
      store,
      place,
      () => this.underWay && { index: this.underWay, pieces: new Map(), outlivesPage: true },
    );
  }

  /** Fails when the journal can't be written: then no file may be, either. */
  begin(patch: PatchUnderWay): Promise<void> {
    this.underWay = patch;
    return this.copy.write();
  }

  /** Retried until it works: else the next start would roll back what people have seen made. */
  end(): Promise<void> {
    this.underWay = null;
    return this.copy.write().catch(() => this.copy.drop());
  }

  /**
   * Rolls back an interrupted patch. Gives its card, which people may decide on again; the journal keeps it until the
   * next `end`. Never to be called while a patch is written.
   */
  async takeBack(folder: { fs: ExplorerFileSystem; rootPath: string }): Promise<PatchCard | null> {
    const left = await this.copy.read(PatchUnderWay).catch(async (error: unknown) => {
      if (!(error instanceof DamagedCopyError)) throw error;
      console.warn('Nobody knows any more what a patch was about to write.', error);
      await this.copy.setAside();
      return null;
    });
    if (!left) return null;
    const { card, files } = left.index;
    if (files.length > 0) {
      // On a drive that isn't there every file would seem to be gone.
      if (!(await folder.fs.exists(folder.rootPath))) {
        throw Object.assign(new Error(`Folder not found: ${folder.rootPath}`), { code: 'ENOENT' });
      }
      await takeBackUpdate(folder, left.index);
      // Only the card stays: what people write into the files from now on must not be rolled back.
      await this.begin({ card, files: [], newFolders: [] });
    }
    if (!card) await this.end();
    return card;
  }
}
