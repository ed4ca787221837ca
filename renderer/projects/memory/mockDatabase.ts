import type { Artifact } from '../model/artifact';
import type { CurationSession } from '../model/curationSession';
import type { LocalVaultAsset } from '../model/localVault';
import { DEMO_ASSETS, DEMO_FOLDERS, DEMO_JOBS, DEMO_PROJECTS, DEMO_WORK_CHANNELS } from './demoContent';

/** The records of a page without the desktop shell. They last as long as the page and start with the demo content. */
export class MockDatabase {
  projects = [...DEMO_PROJECTS];
  folders = [...DEMO_FOLDERS];
  workChannels = [...DEMO_WORK_CHANNELS];
  assets = [...DEMO_ASSETS];
  queue = [...DEMO_JOBS];
  localAssets: LocalVaultAsset[] = [];
  curationSessions: CurationSession[] = [];
  artifacts: Artifact[] = [];
}

/** The page's own. */
export const mockDatabase = new MockDatabase();

/** Replaces the record with the same id where it stands, or adds the record at the end. */
export function upsertById<T extends { id: string }>(records: T[], record: T): T {
  return upsert(records, record, ({ id }) => id === record.id);
}

export function upsert<T>(records: T[], record: T, isSame: (stored: T) => boolean): T {
  const place = records.findIndex(isSame);
  records[place === -1 ? records.length : place] = record;
  return record;
}
