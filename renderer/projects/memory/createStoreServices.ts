/*
 * Chooses the repositories for jobs and artifacts by where the page runs and hands them out with
 * the asset repository, which uses `mockDatabase` in both cases.
 */
import { isDesktop } from '../../core/desktopBridge';
import type { AppServices } from '../../core/services';
import { ArtifactPersistCoordinator } from '../results/artifactPersistCoordinator';
import { FileArtifactRepository } from '../results/fileArtifactRepository';
import { FileJobQueue } from '../results/fileJobQueue';
import { mockDatabase } from './mockDatabase';
import { MemoryArtifactRepository, MockAssetRepository, MockQueueRepository } from './mockRepositories';

/** Jobs and artifacts: in files inside the desktop shell, else in memory. */
export function createStoreServices({
  scopedFs,
}: Pick<AppServices, 'scopedFs'>): Pick<AppServices, 'queue' | 'assets' | 'artifacts' | 'persistCoordinator'> {
  // Asked once for both, so jobs and artifacts are kept in the same kind of place.
  const hasFiles = isDesktop();
  // Kept in a variable because the coordinator must get the same repository that callers read
  // from.
  const artifacts = hasFiles ? new FileArtifactRepository(scopedFs) : new MemoryArtifactRepository(mockDatabase);
  return {
    queue: hasFiles ? new FileJobQueue(scopedFs) : new MockQueueRepository(mockDatabase),
    assets: new MockAssetRepository(mockDatabase),
    artifacts,
    persistCoordinator: new ArtifactPersistCoordinator({ scopedFs, artifacts }),
  };
}
