import type { NoArgs, Op } from './op';

interface FsPathArgs {
  path: string;
}
interface FsLocaleArgs {
  locale?: string;
}
interface FsReadArgs extends FsPathArgs {
  /** Long contents come in parts: the first one, and the `rest` to be asked for. */
  inParts?: boolean;
}
interface FsPartAheadArgs {
  /** Names the contents that the part belongs to. */
  ahead: string;
  part: string | Uint8Array;
}
interface FsWriteArgs {
  path: string;
  /** What was sent ahead under this name comes first in the file. */
  ahead?: string;
}
interface FsWriteTextArgs extends FsWriteArgs {
  contents: string;
}
interface FsWriteBytesArgs extends FsWriteArgs {
  bytes: Uint8Array;
}
/** Files below one folder, by their paths from it. */
interface FsFilesArgs {
  path: string;
  names: string[];
}
interface FsCopyArgs {
  sourcePath: string;
  targetPath: string;
}
interface FsDownloadArgs {
  url: string;
  path: string;
}
interface FsRenameArgs {
  oldPath: string;
  newPath: string;
}
interface FsExplorerEntryArgs {
  path: string;
  kind: 'file' | 'folder';
}

export interface FsPathResult {
  path: string;
}
export interface FsOptionalPathResult {
  path: string | null;
}
/** What follows of long contents, to be asked for part by part. */
export interface FsRest {
  name: string;
  length: number;
}
/** Of a text, a file or a folder. */
export type FsPart = string | Uint8Array | FsDirectoryEntry[];
interface FsTextContents {
  contents: string;
  rest?: FsRest;
}
export interface FsBase64Contents {
  contentsBase64: string;
  mimeHint: string;
}
interface FsBytes {
  bytes: Uint8Array<ArrayBuffer>;
  rest?: FsRest;
}
export interface FsDownloadResult {
  path: string;
  bytes: number;
}
interface FsExistsResult {
  exists: boolean;
}
export interface FsStat {
  exists: boolean;
  isDirectory: boolean;
  isFile: boolean;
  size: number;
  modifiedAtMs: number;
}
export interface FsDirectoryEntry {
  path: string;
  name: string;
  kind: 'directory' | 'file';
}
interface FsDirectoryListing {
  entries: FsDirectoryEntry[];
  rest?: FsRest;
}

export interface FsOps {
  createExplorerEntry: Op<FsExplorerEntryArgs, FsPathResult>;
  renameExplorerEntry: Op<FsRenameArgs, FsPathResult>;
  readTextFile: Op<FsReadArgs, FsTextContents>;
  /** For contents that would hold up the page in one message: their parts in order, all but the last one. */
  sendAhead: Op<FsPartAheadArgs, { held: true }>;
  writeTextFile: Op<FsWriteTextArgs, FsPathResult>;
  readFileBase64: Op<FsPathArgs, FsBase64Contents>;
  readFileBytes: Op<FsReadArgs, FsBytes>;
  readRest: Op<Pick<FsRest, 'name'>, { part: FsPart; isLast: boolean }>;
  writeFileBytes: Op<FsWriteBytesArgs, FsPathResult>;
  copyFile: Op<FsCopyArgs, FsPathResult>;
  downloadToFile: Op<FsDownloadArgs, FsDownloadResult>;
  revealInFolder: Op<FsPathArgs, FsPathResult>;
  mkdir: Op<FsPathArgs, FsPathResult>;
  exists: Op<FsPathArgs, FsExistsResult>;
  stat: Op<FsPathArgs, FsStat>;
  listDir: Op<FsReadArgs, FsDirectoryListing>;
  /** What can't be reached counts as missing. */
  statFiles: Op<FsFilesArgs, { stats: FsStat[] }>;
  /** null for what can't be read. */
  readFiles: Op<FsFilesArgs, { contents: (Uint8Array<ArrayBuffer> | null)[] }>;
  rename: Op<FsRenameArgs, FsPathResult>;
  delete: Op<FsPathArgs, FsPathResult>;
  registerProjectRoot: Op<FsPathArgs, FsPathResult>;
  vaultCacheDir: Op<NoArgs, FsPathResult>;
  userDataDir: Op<NoArgs, FsPathResult>;
  selectDirectory: Op<FsLocaleArgs, FsOptionalPathResult>;
  selectExportDirectory: Op<FsLocaleArgs, FsOptionalPathResult>;
}

export interface DroppedFilesImportRequest {
  sources: string[];
  directory: string;
  root: string;
}

/** One for each dropped item, in their order. */
export interface DroppedFileImportResult {
  name: string;
  /** Where the copy lies; absent when it failed. */
  path?: string;
  /** What was left out of a dropped folder, relative to it. */
  skipped: string[];
  /** The failure's code; absent on success. */
  error?: string;
}

// Copies of what people haven't saved yet

/**
 * `work` names an account's place of work, such as an editor in a project. A copy has an index, and pieces whose names never
 * stand for anything else.
 */
interface UnsavedWorkArgs {
  work: string;
}
export interface KeepUnsavedWorkArgs extends UnsavedWorkArgs {
  /** Without it, these are only the first pieces of a large copy: the last one stays. */
  index?: string;
  /** What isn't on the disk yet. */
  pieces: { name: string; bytes: Uint8Array }[];
  /** All pieces that the index needs; others are removed. */
  uses?: string[];
  /** The project's folder. While it is missing, leaving the page without saving doesn't discard the copy. */
  folder?: string;
  /** Never discarded with the page: the next start needs it. */
  outlivesPage?: boolean;
}
interface UnsavedPieceArgs extends UnsavedWorkArgs {
  name: string;
}

export interface UnsavedWorkOps {
  keepUnsavedWork: Op<KeepUnsavedWorkArgs, { kept: true }>;
  /** null where nothing was left unsaved. */
  readUnsavedWork: Op<UnsavedWorkArgs, { index: string | null }>;
  readUnsavedPiece: Op<UnsavedPieceArgs, FsBytes>;
  /** Keeps the copy on the disk, where no later one replaces it. */
  setUnsavedWorkAside: Op<UnsavedWorkArgs, { setAside: true }>;
  dropUnsavedWork: Op<UnsavedWorkArgs, { dropped: true }>;
}
