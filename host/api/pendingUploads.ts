/*
 * Lets a page name a file now and have it sent by a later request, which refers to it by a random
 * id. Registering checks the path and notes size and modification time; opening checks both again
 * and gives a Blob that reads from disk. An entry belongs to one owner and lives until that owner
 * releases it or its time runs out.
 */
import { randomUUID } from 'node:crypto';
import { constants, openAsBlob } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { openedPath, type ScopeTest } from '../fs/pathScope';

/**
 * Counted over all owners together.
 */
const MAX_PENDING = 128;
/**
 * Ten minutes from registration; opening the file doesn't extend it.
 */
const EXPIRY_MS = 600_000;

interface PendingUpload {
  owner: number;
  path: string;
  size: number;
  mtimeMs: number;
  /** Opened to be sent. */
  files: FileHandle[];
  timer: NodeJS.Timeout;
}

/** Files that a page has named for a later request, so that their contents never cross the bridge. */
export class PendingUploads {
  private readonly assertUploadPath: ScopeTest;
  private readonly uploads = new Map<unknown, PendingUpload>();

  constructor(assertUploadPath: ScopeTest) {
    this.assertUploadPath = assertUploadPath;
  }

  async register(requestedPath: string, owner: number): Promise<string> {
    const path = await this.assertUploadPath(requestedPath);
    const file = await stat(path);
    if (!file.isFile()) throw new Error('Upload requires a file');
    // No await lies between this check and the insertion, so parallel registrations can't exceed
    // the limit.
    if (this.uploads.size >= MAX_PENDING) throw new Error('Too many pending uploads');
    const fileRef = randomUUID();
    const timer = setTimeout(() => this.release(fileRef, owner), EXPIRY_MS);
    // A pending expiry must not keep the process alive.
    timer.unref();
    this.uploads.set(fileRef, { owner, path, size: file.size, mtimeMs: file.mtimeMs, files: [], timer });
    return fileRef;
  }

  /** The file as it was registered; it is read from disk when the request sends it. */
  async open(fileRef: unknown, owner: number, type: string): Promise<Blob> {
    const upload = this.uploads.get(fileRef);
    // An unknown reference and another owner's fail alike, since a missing entry has the owner
    // `undefined`.
    if (upload?.owner !== owner) throw new Error('Invalid upload reference');
    const path = await this.assertUploadPath(upload.path);
    // Without `O_NONBLOCK`, opening a named pipe put in the file's place could block until
    // somebody writes to it.
    const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK);
    upload.files.push(file);
    // The entry may have been released during the awaits above, before this handle was in its
    // list. Nobody else would close it then.
    if (!this.uploads.has(fileRef)) closeFiles(upload);
    const opened = openedPath(file, path);
    await this.assertUploadPath(opened);
    const { size, mtimeMs } = await file.stat();
    // A file of 10 bytes that now has 12, or the same size with a newer time, is refused.
    if (size !== upload.size || mtimeMs !== upload.mtimeMs) throw new Error('Upload file changed');
    return openAsBlob(opened, { type });
  }

  /** Another owner's reference stays as it is. */
  release(fileRef: unknown, owner: number): void {
    const upload = this.uploads.get(fileRef);
    if (upload?.owner !== owner) return;
    clearTimeout(upload.timer);
    closeFiles(upload);
    this.uploads.delete(fileRef);
  }

  releaseAll(owner: number): void {
    for (const fileRef of [...this.uploads.keys()]) this.release(fileRef, owner);
  }
}

function closeFiles({ files }: PendingUpload): void {
  // `splice(0)` empties the list as it is read, so a second call doesn't close a handle twice.
  for (const file of files.splice(0)) file.close().catch(() => {});
}
