import type { TaskChains } from '../model/files/taskChains';
import type { ProjectFolders, ProjectObstacle } from '../model/projectServices';
import type { ProjectRepository } from '../model/repositories';
import type { LocalProjectConnection, ProjectCache } from './localProjectConnection';
import type { ProjectIndex } from './projectIndex';

interface Parts {
  index: ProjectIndex;
  projects: Pick<ProjectRepository, 'getById'>;
  caches: readonly ProjectCache[];
  connection: Pick<LocalProjectConnection, 'recover'>;
  /** One chain for each project, shared by everything that changes its files. */
  turns: TaskChains;
}

export class LocalProjectFolders implements ProjectFolders {
  constructor(private readonly parts: Parts) {}

  async findObstacle(projectId: string): Promise<ProjectObstacle | null> {
    const { projects, connection } = this.parts;
    if ((await connection.recover()).has(projectId)) return 'disconnect-unsettled';
    return (await projects.getById(projectId)) ? null : 'folder-missing';
  }

  removeFromList(projectId: string): Promise<void> {
    const { index, caches, turns } = this.parts;
    return turns.run(projectId, async () => {
      await index.remove(projectId);
      for (const cache of caches) cache.invalidateProject(projectId);
    });
  }
}
