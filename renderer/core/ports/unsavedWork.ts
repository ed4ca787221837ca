import type { KeepUnsavedWorkArgs } from '../../../shared/bridge';

/** Copies of unsaved work that outlive the page, each under the name of its place of work, such as "project/editor". */
export interface UnsavedWork {
  keep(work: string, copy: Omit<KeepUnsavedWorkArgs, 'work'>): Promise<void>;
  /** The index; null where nothing was left unsaved. */
  read(work: string): Promise<string | null>;
  /** Fails with `ENOENT` for one that is gone. */
  readPiece(work: string, name: string): Promise<Uint8Array<ArrayBuffer>>;
  /** It stays on the disk, where no later copy replaces it. */
  setAside(work: string): Promise<void>;
  /** With everything within the place. */
  drop(work: string): Promise<void>;
}
