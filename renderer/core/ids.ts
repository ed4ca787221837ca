import { z } from 'zod';

// Ids are a prefix, "_" and a unique part. The schemas accept any text that isn't empty, since ids of the server and of
// older records look otherwise; they are separate so that a record says what each of its ids points to.
const idSchema = () => z.string().min(1);

export const ProjectId = idSchema();
export const FolderId = idSchema();
export const WorkChannelId = idSchema();
export const PluginId = idSchema();
export const QueueJobId = idSchema();
export const ArtifactId = idSchema();
export const AssetId = idSchema();
export const RunRecordId = idSchema();
export const BakeJobId = idSchema();
export const LocalVaultAssetId = idSchema();
export const CurationSessionId = idSchema();
export const CurationEventId = idSchema();
export const CoverImageId = idSchema();

/**
 * `prj` project, `fld` folder, `wc` work channel, `art` artifact, `job` generation job, `qj` job of a vault download,
 * `la` vault asset, `pcv` project cover, `cs` curation session, `ce` curation event, `snap` snapshot of a session,
 * `optimistic` history entry of a request that still runs.
 */
type IdPrefix = 'prj' | 'fld' | 'wc' | 'art' | 'job' | 'qj' | 'la' | 'pcv' | 'cs' | 'ce' | 'snap' | 'optimistic';

export function createId(prefix: IdPrefix): string {
  return `${prefix}_${uniquePart()}`;
}

function uniquePart(): string {
  // Pages without a secure context have no randomUUID.
  if (typeof crypto !== 'undefined' && typeof crypto.randomUUID === 'function') return crypto.randomUUID();
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
}
