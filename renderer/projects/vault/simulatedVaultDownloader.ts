import { textHash } from '../model/files/textHash';

interface VaultDownload {
  localPath: string;
  bytes: number;
  contentHash: string;
}

export interface VaultDownloader {
  /** Tells how far it is in percent. */
  download(url: string, targetPath: string, onProgress?: (percent: number) => void): Promise<VaultDownload>;
}

/** Passes the time of a download without one: the library's assets are shown from their addresses. */
export class SimulatedVaultDownloader implements VaultDownloader {
  private readonly stepMs: number;
  private readonly steps: number;

  constructor({ stepMs = 120, steps = 4 } = {}) {
    this.stepMs = stepMs;
    this.steps = Math.max(1, steps);
  }

  async download(url: string, targetPath: string, onProgress?: (percent: number) => void): Promise<VaultDownload> {
    for (let step = 1; step <= this.steps; step += 1) {
      await new Promise((resolve) => setTimeout(resolve, this.stepMs));
      onProgress?.(Math.min(100, Math.round((step / this.steps) * 100)));
    }
    return { localPath: targetPath, bytes: mockContentSize(url), contentHash: `mock-${textHash(url)}` };
  }
}

function mockContentSize(url: string): number {
  let hash = 0;
  for (let index = 0; index < url.length; index += 1) hash = (Math.imul(hash, 31) + url.charCodeAt(index)) >>> 0;
  return 64_000 + (hash % 4_000_000);
}
