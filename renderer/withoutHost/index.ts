// What stands in for the host, the disk and the service when the page is opened in a plain browser, for a look at its screens.
// `boot` builds these then. The desktop application never loads this folder; tests use parts of it.
import type { MachineAdapters } from '../core/ports/desktopAdapters';
import { memoryUnsavedWork } from './memoryUnsavedWork';
import { MockProcessRunner } from './mockProcessRunner';
import {
  MemoryArtifactRepository,
  MockAssetRepository,
  MockDatabase,
  MockFolderRepository,
  MockProjectRepository,
  MockQueueRepository,
  MockWorkChannelRepository,
  type ProjectRecords,
} from './mockRepositories';
import { MockScopedFileSystem } from './mockScopedFileSystem';
import { LocalStorageProjectsStore, PersistedMockProjectRepository } from './persistedMockProjectRepository';

export { FetchApiClient } from './fetchApiClient';
export { MemoryChatSessionStore } from './memoryChatSessionStore';
export { MemoryCodeWorkspaceState } from './memoryCodeWorkspaceState';
export { MemoryExplorerFileSystem } from './memoryExplorerFileSystem';
export { MemoryMediaHistory } from './memoryMediaHistory';
export { MockAuthService } from './mockAuthService';
export { MockCreditService } from './mockCreditService';
export { MockMediaGenerationService } from './mockMediaGenerationService';
export { MockThreeDGenerationService } from './mockThreeDGenerationService';
export { SimulatedTerminal } from './simulatedTerminal';
export {
  BrowserLoginWindowController,
  noPaymentAuthorizer,
  pastedCodesOnly,
  UnavailableCodeWorkbench,
  UnavailableLanguageServerService,
} from './unavailable';

export type WithoutHost = typeof import('.');

export const createMemoryAdapters = (): MachineAdapters => ({
  scopedFs: new MockScopedFileSystem(),
  processRunner: new MockProcessRunner(),
  unsavedWork: memoryUnsavedWork(),
});

/** The projects and all that belongs to them. `others` lie elsewhere, and go with their project. */
export function createMemoryRecords(others: readonly ProjectRecords[] = []) {
  const database = new MockDatabase();
  return {
    projects: new PersistedMockProjectRepository(
      new MockProjectRepository(database, others),
      new LocalStorageProjectsStore('quorvel_mock_db_v1'),
    ),
    folders: new MockFolderRepository(database),
    workChannels: new MockWorkChannelRepository(database),
    queue: new MockQueueRepository(database),
    assets: new MockAssetRepository(database),
    artifacts: new MemoryArtifactRepository(database),
  };
}
