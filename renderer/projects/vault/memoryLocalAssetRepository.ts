import type { LocalVaultAsset } from '../model/localVault';
import { upsertById } from '../model/upsertById';

/** The assets of the local vault. They last as long as the page, in every runtime. */
export class MemoryLocalAssetRepository {
  private assets: LocalVaultAsset[] = [];

  async listAll(): Promise<LocalVaultAsset[]> {
    return [...this.assets];
  }

  async listByProject(projectId: string): Promise<LocalVaultAsset[]> {
    return this.assets.filter((asset) => asset.projectId === projectId);
  }

  async listByProjectPlugin(projectId: string, pluginType: string): Promise<LocalVaultAsset[]> {
    return this.assets.filter((asset) => asset.projectId === projectId && asset.pluginType === pluginType);
  }

  async getById(id: string): Promise<LocalVaultAsset | null> {
    return this.assets.find((asset) => asset.id === id) ?? null;
  }

  async save(asset: LocalVaultAsset): Promise<LocalVaultAsset> {
    return upsertById(this.assets, asset);
  }

  async delete(id: string): Promise<void> {
    this.assets = this.assets.filter((asset) => asset.id !== id);
  }

  deleteByProject(projectId: string): void {
    this.assets = this.assets.filter((asset) => asset.projectId !== projectId);
  }
}
