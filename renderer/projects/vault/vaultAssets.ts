import { createId } from '../../core/ids';
import {
  type LocalVaultAsset,
  parseLocalVaultAsset,
  type VaultAssetFormat,
  type VaultAssetStatus,
  type VaultMaterializeRequest,
} from '../model/localVault';
import type { QueueJob, QueueJobStatus } from '../model/queueJob';
import { newAudit, touched } from '../model/recordValues';

/** The steps in the life of a vault asset, and how the job queue shows them. */

/** Only shown: no file operation uses it. */
export const VAULT_CACHE_PATH = '~/QUORVEL/cache/vault';

export function createVaultAsset(request: VaultMaterializeRequest): LocalVaultAsset {
  const id = createId('la');
  const audit = newAudit();
  const extension = request.format === 'unknown' ? 'bin' : request.format;
  return parseLocalVaultAsset({
    ...request,
    schemaVersion: 1,
    id,
    kind: request.kind ?? 'model3d',
    localPath: `${VAULT_CACHE_PATH}/${id}/asset.${extension}`,
    status: 'pending',
    createdAt: audit.createdAt,
    lastAccessedAt: audit.createdAt,
    audit,
  });
}

export function withVaultStatus(asset: LocalVaultAsset, status: VaultAssetStatus, message?: string): LocalVaultAsset {
  const errorMessage = status === 'failed' ? message : undefined;
  return { ...asset, status, errorMessage, audit: touched(asset.audit) };
}

export function markVaultAssetReady(
  asset: LocalVaultAsset,
  contents: Pick<LocalVaultAsset, 'bytes' | 'contentHash'> = {},
): LocalVaultAsset {
  const ready = withVaultStatus(asset, 'ready');
  return { ...ready, ...contents, lastAccessedAt: ready.audit.updatedAt };
}

const ESTIMATED_BYTES: Partial<Record<VaultAssetFormat, number>> = {
  glb: 12_400_000,
  gltf: 12_400_000,
  fbx: 12_400_000,
  png: 2_800_000,
  ktx2: 2_800_000,
  zip: 45_000_000,
};

export function vaultAssetSize({ bytes, format }: LocalVaultAsset): number {
  return bytes ?? ESTIMATED_BYTES[format] ?? 4_200_000;
}

const JOB_STATES: Record<VaultAssetStatus, { status: QueueJobStatus; progress: number }> = {
  pending: { status: 'queued', progress: 0 },
  downloading: { status: 'running', progress: 50 },
  ready: { status: 'succeeded', progress: 100 },
  failed: { status: 'failed', progress: 0 },
  evicted: { status: 'canceled', progress: 0 },
};

/** The download job that follows the asset. */
export function vaultJob(asset: LocalVaultAsset, jobId: string, progress?: number): QueueJob {
  const { projectId, pluginType, legacyWorkChannelId, origin, kind, errorMessage, audit } = asset;
  const state = JOB_STATES[asset.status];
  return {
    schemaVersion: 1,
    id: jobId,
    projectId,
    pluginType,
    legacyWorkChannelId,
    job: { kind: 'download', source: origin?.url },
    status: state.status,
    progress: progress ?? state.progress,
    label: `Download · ${kind}`,
    errorMessage,
    audit,
  };
}
