import type { FsDownloadResult } from '../../../shared/bridge';
import { errorCode } from '../../../shared/errorCode';
import { errorMessage } from '../../../shared/errorMessage';
import { getCurrentLanguage } from '../../text';
import { invokeFs } from '../desktopBridge';
import { listDir, readFileBytes, readTextFile, writeFileBytes, writeTextFile } from './fileContents';
import type { ScopedFileSystem } from './scopedFileSystem';

/** The host's file system. Scope checks, dialogs and failures are the host's. */
export class DesktopScopedFileSystem implements ScopedFileSystem {
  readonly readTextFile = readTextFile;
  readonly writeTextFile = writeTextFile;
  readonly readFileBytes = readFileBytes;
  readonly writeFileBytes = writeFileBytes;
  readonly listDir = listDir;
  /** The running downloads, by their URLs. */
  private readonly downloads = new Map<string, Promise<FsDownloadResult>>();

  readFileBase64(path: string) {
    return invokeFs('readFileBase64', { path });
  }

  async copyFile(sourcePath: string, targetPath: string) {
    return (await invokeFs('copyFile', { sourcePath, targetPath })).path;
  }

  /** Avoids duplicate downloads: whoever needs the same URL meanwhile gets a copy of the file. */
  async downloadToFile(url: string, path: string): Promise<FsDownloadResult> {
    const running = this.downloads.get(url);
    if (running) {
      try {
        const arrived = await running;
        return { ...arrived, path: await this.copyFile(arrived.path, path) };
      } catch {
        // The first download has failed, or the target exists, which no copy overwrites: the file is fetched anew.
      }
    }
    const download = invokeFs('downloadToFile', { url, path });
    this.downloads.set(url, download);
    try {
      return await download;
    } finally {
      if (this.downloads.get(url) === download) this.downloads.delete(url);
    }
  }

  async revealInFolder(path: string) {
    await invokeFs('revealInFolder', { path });
  }

  async mkdir(path: string) {
    return (await invokeFs('mkdir', { path })).path;
  }

  async exists(path: string) {
    return (await invokeFs('exists', { path })).exists;
  }

  stat(path: string) {
    return invokeFs('stat', { path });
  }

  async delete(path: string) {
    await invokeFs('delete', { path });
  }

  async rename(oldPath: string, newPath: string) {
    return (await invokeFs('rename', { oldPath, newPath })).path;
  }

  async moveToNew(oldPath: string, newPath: string) {
    try {
      await invokeFs('renameExplorerEntry', { oldPath, newPath });
      return true;
    } catch (error) {
      if (errorCode(error) === 'EEXIST' || errorMessage(error) === 'NAME_CONFLICT') return false;
      throw error;
    }
  }

  async vaultCacheDir() {
    return (await invokeFs('vaultCacheDir')).path;
  }

  async appDataDir() {
    return (await invokeFs('userDataDir')).path;
  }

  async registerProjectRoot(path: string) {
    return (await invokeFs('registerProjectRoot', { path })).path;
  }

  async selectDirectory() {
    return (await invokeFs('selectDirectory', { locale: getCurrentLanguage() })).path;
  }

  async selectExportDirectory() {
    return (await invokeFs('selectExportDirectory', { locale: getCurrentLanguage() })).path;
  }
}
