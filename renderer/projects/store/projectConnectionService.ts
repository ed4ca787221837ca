import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { unlessNotFound } from '../../core/api/apiError';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import type { ImportTransaction } from '../model/importTransaction';
import type { ProjectConnection } from '../model/projectServices';
import type { ProjectRepository } from '../model/repositories';
import type { LocalProjectConnection } from './localProjectConnection';

interface Parts {
  connection: LocalProjectConnection;
  /** As they are stored: links that the signed-in account may not see count too. */
  projects: Pick<ProjectRepository, 'list'>;
  imports: Pick<ImportTransaction, 'hasImportRecord'>;
  /** null without a server. */
  api: ApiClient | null;
  onProjectsChanged: () => void;
}

export class ProjectConnectionService implements ProjectConnection {
  constructor(private readonly parts: Parts) {}

  async unlinkLocal(projectId: string): Promise<void> {
    await this.parts.connection.unlinkLocal(projectId);
    this.parts.onProjectsChanged();
  }

  /** Refuses while a local project or an import would be left without its server project. */
  async deleteRemote(remoteProjectId: number): Promise<void> {
    const { connection, projects, imports, api, onProjectsChanged } = this.parts;
    if (!api) throw new Error('Server connection is unavailable.');
    await connection.recover();
    const known = await projects.list({ includeUnreachable: true });
    if (known.some((project) => project.remoteProjectId === remoteProjectId)) {
      throw new Error('Disconnect the local project before deleting it from the server.');
    }
    if (await imports.hasImportRecord(remoteProjectId)) {
      throw new Error('Resolve the project import before deleting it from the server.');
    }
    // Idempotent: an earlier try may have deleted the project, though its answer was lost.
    await sendApiRequest(api, projectRequests.delete(remoteProjectId), z.null()).catch(unlessNotFound);
    onProjectsChanged();
  }
}
