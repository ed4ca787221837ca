import type { AppServices } from '../../core/services';
import {
  MemoryArtifactRepository,
  MockAssetRepository,
  MockQueueRepository,
} from '../../projects/memory/mockRepositories';
import { ArtifactPersistCoordinator } from '../../projects/results/artifactPersistCoordinator';
import { FileArtifactRepository } from '../../projects/results/fileArtifactRepository';
import { FileJobQueue } from '../../projects/results/fileJobQueue';
import type { ProjectRuntime } from './createProjectRepositories';

/** Jobs and artifacts: in files inside the desktop shell, else in memory. */
export function createStoreServices({
  useDesktop,
  scopedFs,
  database,
}: ProjectRuntime): Pick<AppServices, 'queue' | 'assets' | 'artifacts' | 'persistCoordinator'> {
  const artifacts = useDesktop ? new FileArtifactRepository(scopedFs) : new MemoryArtifactRepository(database);
  return {
    queue: useDesktop ? new FileJobQueue(scopedFs) : new MockQueueRepository(database),
    // Nothing makes assets yet.
    assets: new MockAssetRepository(database),
    artifacts,
    persistCoordinator: new ArtifactPersistCoordinator({ scopedFs, artifacts }),
  };
}
