import { z } from 'zod';
import { ArtifactId, LocalVaultAssetId, ProjectId, RunRecordId } from '../../core/ids';
import { Audit, IsoDateTime, NonEmptyText, OutputKind, PositiveInt, renamedField } from './recordValues';

const VaultAssetSource = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('generated'), runRecordId: RunRecordId.optional(), artifactId: ArtifactId.optional() }),
  z.object({ kind: z.literal('library'), libraryAssetId: NonEmptyText }),
  z.object({ kind: z.literal('imported'), note: z.string().optional() }),
]);

export const VaultAssetFormat = z.enum(['glb', 'gltf', 'fbx', 'png', 'ktx2', 'bin', 'zip', 'unknown']);
export type VaultAssetFormat = z.infer<typeof VaultAssetFormat>;

export const VaultAssetStatus = z.enum(['pending', 'downloading', 'ready', 'failed', 'evicted']);
export type VaultAssetStatus = z.infer<typeof VaultAssetStatus>;

/**
 * An asset that a project plugin has in its local cache: a generated preview, a piece of the library or an imported
 * file.
 */
export const LocalVaultAsset = z.preprocess(
  renamedField('workChannelId', 'legacyWorkChannelId'),
  z.object({
    schemaVersion: PositiveInt,
    id: LocalVaultAssetId,
    projectId: ProjectId,
    pluginType: NonEmptyText.optional(),
    legacyWorkChannelId: NonEmptyText.optional(),
    source: VaultAssetSource,
    /** Where it is fetched from. */
    origin: z.object({ url: NonEmptyText }).optional(),
    format: VaultAssetFormat,
    kind: OutputKind,
    localPath: NonEmptyText,
    status: VaultAssetStatus,
    bytes: z.int().nonnegative().optional(),
    contentHash: z.string().optional(),
    /** Only while `failed`. */
    errorMessage: z.string().optional(),
    createdAt: IsoDateTime,
    lastAccessedAt: IsoDateTime,
    audit: Audit,
  }),
);
export type LocalVaultAsset = z.infer<typeof LocalVaultAsset>;

export function parseLocalVaultAsset(value: unknown): LocalVaultAsset {
  return LocalVaultAsset.parse(value);
}

export type VaultMaterializeRequest = Pick<
  LocalVaultAsset,
  'projectId' | 'pluginType' | 'legacyWorkChannelId' | 'source' | 'origin' | 'format'
> & { kind?: OutputKind };

export interface VaultStorageSummary {
  cachePath: string;
  usedBytes: number;
  assetCount: number;
  /** How many of the assets came from the library. */
  librarySourceCount: number;
}

export interface LocalVaultService {
  /** Hears of every asset that is fetched or evicted; gives the function that ends it. */
  subscribe(listener: (asset: LocalVaultAsset) => void): () => void;
  getById(id: string): Promise<LocalVaultAsset | null>;
  listByProjectPlugin(projectId: string, pluginType: string): Promise<LocalVaultAsset[]>;
  listByProject(projectId: string): Promise<LocalVaultAsset[]>;
  /** The address to show the asset from. */
  resolveSrc(asset: LocalVaultAsset): string | null;
  /** Fetches the asset unless it is cached. A failed download shows in its status. */
  materialize(request: VaultMaterializeRequest): Promise<LocalVaultAsset>;
  evict(id: string): Promise<void>;
  remove(id: string): Promise<void>;
  getStorageSummary(): Promise<VaultStorageSummary>;
}
