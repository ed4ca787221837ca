import { createId } from '../../core/ids';
import type {
  LocalVaultAsset,
  LocalVaultService,
  VaultMaterializeRequest,
  VaultStorageSummary,
} from '../model/localVault';
import type { JobQueue } from '../model/repositories';
import type { MemoryLocalAssetRepository } from './memoryLocalAssetRepository';
import type { VaultDownloader } from './simulatedVaultDownloader';
import {
  createVaultAsset,
  markVaultAssetReady,
  VAULT_CACHE_PATH,
  vaultAssetSize,
  vaultJob,
  withVaultStatus,
} from './vaultAssets';

/** Caches assets for the plugins of a project, and shows each download in the job queue. */
export class LocalVault implements LocalVaultService {
  private readonly listeners = new Set<(asset: LocalVaultAsset) => void>();
  private readonly queueIdByAsset = new Map<string, string>();

  constructor(
    private readonly assets: MemoryLocalAssetRepository,
    private readonly downloader: VaultDownloader,
    private readonly queue: Pick<JobQueue, 'save'>,
  ) {}

  subscribe(listener: (asset: LocalVaultAsset) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  getById(id: string): Promise<LocalVaultAsset | null> {
    return this.assets.getById(id);
  }

  listByProjectPlugin(projectId: string, pluginType: string): Promise<LocalVaultAsset[]> {
    return this.assets.listByProjectPlugin(projectId, pluginType);
  }

  listByProject(projectId: string): Promise<LocalVaultAsset[]> {
    return this.assets.listByProject(projectId);
  }

  resolveSrc({ status, origin }: LocalVaultAsset): string | null {
    return status === 'evicted' ? null : (origin?.url ?? null);
  }

  async materialize(request: VaultMaterializeRequest): Promise<LocalVaultAsset> {
    const reusable = await this.findReusable(request);
    if (reusable) return reusable;
    const pending = await this.saveWithJob(createVaultAsset(request));
    if (!pending.origin) return this.saveWithJob(markVaultAssetReady(pending));
    const downloading = await this.saveWithJob(withVaultStatus(pending, 'downloading'));
    return this.saveWithJob(await this.download(downloading, pending.origin.url));
  }

  async evict(id: string): Promise<void> {
    const asset = await this.assets.getById(id);
    if (asset) await this.save(withVaultStatus(asset, 'evicted'));
  }

  remove(id: string): Promise<void> {
    return this.assets.delete(id);
  }

  async getStorageSummary(): Promise<VaultStorageSummary> {
    const kept = (await this.assets.listAll()).filter(({ status }) => status === 'ready' || status === 'downloading');
    return {
      cachePath: VAULT_CACHE_PATH,
      usedBytes: kept.reduce((sum, asset) => sum + vaultAssetSize(asset), 0),
      assetCount: kept.length,
      librarySourceCount: kept.filter(({ source }) => source.kind === 'library').length,
    };
  }

  private async findReusable({
    projectId,
    pluginType,
    origin,
  }: VaultMaterializeRequest): Promise<LocalVaultAsset | undefined> {
    if (!origin) return undefined;
    const assets = await (pluginType
      ? this.assets.listByProjectPlugin(projectId, pluginType)
      : this.assets.listByProject(projectId));
    return assets.find((asset) => asset.origin?.url === origin.url && !['failed', 'evicted'].includes(asset.status));
  }

  private async download(asset: LocalVaultAsset, url: string): Promise<LocalVaultAsset> {
    try {
      const { bytes, contentHash } = await this.downloader.download(url, asset.localPath, (percent) => {
        // Progress is only shown; the final state follows, and its failure counts.
        this.saveJob(asset, percent).catch(() => {});
      });
      return markVaultAssetReady(asset, { bytes, contentHash });
    } catch (error) {
      return withVaultStatus(asset, 'failed', (error instanceof Error && error.message) || 'Download failed');
    }
  }

  private async saveWithJob(asset: LocalVaultAsset): Promise<LocalVaultAsset> {
    await this.assets.save(asset);
    await this.saveJob(asset);
    this.notify(asset);
    return asset;
  }

  private async save(asset: LocalVaultAsset): Promise<void> {
    await this.assets.save(asset);
    this.notify(asset);
  }

  private async saveJob(asset: LocalVaultAsset, progress?: number): Promise<void> {
    const jobId = this.queueIdByAsset.get(asset.id) ?? createId('qj');
    this.queueIdByAsset.set(asset.id, jobId);
    await this.queue.save(vaultJob(asset, jobId, progress));
  }

  private notify(asset: LocalVaultAsset): void {
    for (const listener of this.listeners) listener(asset);
  }
}
