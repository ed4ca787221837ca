import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { type SetAsideEntries, setAsideStore } from '../setAsideStore';
import { temporaryPath } from './replaceFile';
import { textHash } from './textHash';

/** Keeps what could not be read of a list, before anybody writes over it. */
export class UnreadableFile {
  /** The copy that is still to be made. */
  private due: string | null = null;

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly path: string,
    private readonly list: SetAsideEntries['list'],
  ) {}

  /** The same contents have the same copy, however often they are read. */
  async setAside(text: string): Promise<void> {
    const copy = `${this.path}.unreadable-${textHash(text)}`;
    this.due = copy;
    // A full disk keeps nobody from the entries that can be read.
    await this.keep().catch(() => {});
    setAsideStore.getState().add({ list: this.list, path: this.path, copy });
  }

  /** To be called before each write. Fails rather than lose anything. */
  async keep(): Promise<void> {
    if (this.due === null) return;
    const { due: copy, fs, path } = this;
    if (!(await fs.exists(copy)) && (await fs.exists(path))) {
      const temporary = temporaryPath(copy);
      await fs.copyFile(path, temporary);
      await fs.rename(temporary, copy);
    }
    this.due = null;
  }
}
