import type { AppServices } from '../../core/services';
import { ArtifactPersistCoordinator } from '../../projects/results/artifactPersistCoordinator';
import { FileArtifactRepository } from '../../projects/results/fileArtifactRepository';
import { FileJobQueue } from '../../projects/results/fileJobQueue';
import type { ProjectRuntime } from './createProjectRepositories';

/** Jobs and artifacts. */
export function createStoreServices({
  scopedFs,
  memory,
}: ProjectRuntime): Pick<AppServices, 'queue' | 'assets' | 'artifacts' | 'persistCoordinator'> {
  const artifacts = memory?.artifacts ?? new FileArtifactRepository(scopedFs);
  return {
    queue: memory?.queue ?? new FileJobQueue(scopedFs),
    // Nothing makes assets yet.
    assets: memory?.assets ?? { listByProject: async () => [] },
    artifacts,
    persistCoordinator: new ArtifactPersistCoordinator({ scopedFs, artifacts }),
  };
}
