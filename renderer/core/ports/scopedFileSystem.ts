import type { FsBase64Contents, FsDirectoryEntry, FsDownloadResult, FsStat } from '../../../shared/bridge';

/** Long ones may come in parts: joining them would block the page. */
export type TextContents = string | readonly string[];

/** Files and folders inside the places that the host allows. Paths are absolute, in the host platform's form. */
export interface ScopedFileSystem {
  readTextFile(path: string): Promise<string>;
  /** Creates missing parent folders; gives the written path. */
  writeTextFile(path: string, contents: TextContents): Promise<string>;
  readFileBase64(path: string): Promise<FsBase64Contents>;
  readFileBytes(path: string): Promise<Uint8Array<ArrayBuffer>>;
  writeFileBytes(path: string, bytes: Uint8Array): Promise<string>;
  /** Never overwrites. */
  copyFile(sourcePath: string, targetPath: string): Promise<string>;
  downloadToFile(url: string, path: string): Promise<FsDownloadResult>;
  revealInFolder(path: string): Promise<void>;
  mkdir(path: string): Promise<string>;
  exists(path: string): Promise<boolean>;
  stat(path: string): Promise<FsStat>;
  /** A missing folder has no entries. */
  listDir(path: string): Promise<FsDirectoryEntry[]>;
  /** Removes a folder with everything in it; a missing path is no failure. */
  delete(path: string): Promise<void>;
  /** Replaces a file at the new path. */
  rename(oldPath: string, newPath: string): Promise<string>;
  /** The same, but false when there is anything at the new path: it stays, whoever has just put it there. */
  moveToNew(oldPath: string, newPath: string): Promise<boolean>;
  vaultCacheDir(): Promise<string>;
  appDataDir(): Promise<string>;
  registerProjectRoot(path: string): Promise<string>;
  /** null when the user cancels. */
  selectDirectory(): Promise<string | null>;
  selectExportDirectory(): Promise<string | null>;
}
