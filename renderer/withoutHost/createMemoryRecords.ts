import { LocalStorageProjectsStore } from './localStorageProjectsStore';
import { MockDatabase } from './mockDatabase';
import {
  MemoryArtifactRepository,
  MockAssetRepository,
  MockFolderRepository,
  MockProjectRepository,
  MockQueueRepository,
  MockWorkChannelRepository,
  type ProjectRecords,
} from './mockRepositories';
import { PersistedMockProjectRepository } from './persistedMockProjectRepository';

const STORAGE_KEY = 'quorvel_mock_db_v1';

/** The projects and all that belongs to them. `others` lie elsewhere, and go with their project. */
export function createMemoryRecords(others: readonly ProjectRecords[] = []) {
  const database = new MockDatabase();
  return {
    projects: new PersistedMockProjectRepository(
      new MockProjectRepository(database, others),
      new LocalStorageProjectsStore(STORAGE_KEY),
    ),
    folders: new MockFolderRepository(database),
    workChannels: new MockWorkChannelRepository(database),
    queue: new MockQueueRepository(database),
    assets: new MockAssetRepository(database),
    artifacts: new MemoryArtifactRepository(database),
  };
}
