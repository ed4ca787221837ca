export interface VaultDownload {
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
    return { localPath: targetPath, bytes: mockContentSize(url), contentHash: mockContentHash(url) };
  }
}

const codeUnits = (text: string) => Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));

function mockContentSize(url: string): number {
  const hash = codeUnits(url).reduce((sum, unit) => (Math.imul(sum, 31) + unit) >>> 0, 0);
  return 64_000 + (hash % 4_000_000);
}

/** 32-bit FNV-1a. */
function mockContentHash(url: string): string {
  const hash = codeUnits(url).reduce((sum, unit) => Math.imul(sum ^ unit, 16_777_619) >>> 0, 2_166_136_261);
  return `mock-${hash.toString(16)}`;
}
