// The server's side of local projects: created and kept in step here, imported by `projectImportService`, and hidden from other
// accounts by `guardedProjects` and `guardedWorkChannels`.
import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { projectRequests, workChannelMovePath, workChannelPath } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { TaskChains } from '../model/files/taskChains';
import { type Project, withRemoteProject } from '../model/project';
import { changeProject, changeWorkChannel } from '../model/projectChanges';
import type { ProjectSync } from '../model/projectServices';
import { assertProjectRemoteAccess } from '../model/remoteAccess';
import type { FolderRepository, ProjectRepository, WorkChannelRepository } from '../model/repositories';
import { CreatedServerProject } from '../model/serverProjects';
import { type WorkChannel, withoutRemoteWorkspace } from '../model/workChannel';
import { sendForProject } from './sendForProject';
import { fetchServerProjectIds } from './serverProjectIds';
import { type ReadSession, SessionSnapshot } from './sessionSnapshot';

interface Parts {
  api: ApiClient;
  /** The guarded ones. */
  projects: Pick<ProjectRepository, 'getById' | 'save'>;
  folders: Pick<FolderRepository, 'listByProject'>;
  /** As they are stored: the guarded ones never lose a link. */
  storedWorkChannels: Pick<WorkChannelRepository, 'listByProject' | 'save'>;
  session: ReadSession;
  onProjectsChanged: () => void;
  /** What the project has made until now is its own alone: a new server project knows nothing of it. */
  keepHistory(projectId: string): Promise<void>;
}

/** What runs is keyed by the session too, so that no account joins another's work. */
const sessionKey = ({ sessionEpoch }: SessionSnapshot, projectId: string) => `${sessionEpoch}:${projectId}`;

export class ProjectSyncService implements ProjectSync {
  private readonly linking = new Map<string, Promise<number | null>>();
  private readonly detailUpdates = new TaskChains();

  constructor(private readonly parts: Parts) {}

  async ensureProjectLinked(projectId: string): Promise<number | null> {
    const session = new SessionSnapshot(this.parts.session);
    const project = await this.readOwn(projectId, session);
    if (project?.remoteProjectId !== undefined) return project.remoteProjectId;
    return project && this.linkOnce(project, session, () => this.link(project, session));
  }

  async linkAnew(projectId: string, unknownId: number): Promise<number | null> {
    const session = new SessionSnapshot(this.parts.session);
    const project = await this.readOwn(projectId, session);
    // Another caller may have linked it anew already.
    if (project?.remoteProjectId !== unknownId) return project?.remoteProjectId ?? null;
    return this.linkOnce(project, session, async () => {
      const known = await safely(() => fetchServerProjectIds(this.parts.api));
      session.assertActive();
      if (!known || known.has(unknownId)) return null;
      await this.forgetChannels(projectId);
      return this.link(project, session);
    });
  }

  /** Folders have no project of their own on the server: theirs is the project's. */
  async ensureFolderLinked(folderId: string, projectId: string): Promise<number | null> {
    const folders = await safely(() => this.parts.folders.listByProject(projectId));
    return folders?.some(({ id }) => id === folderId) ? this.ensureProjectLinked(projectId) : null;
  }

  async syncRemoteProjectDetails(projectId: string): Promise<boolean> {
    const session = new SessionSnapshot(this.parts.session);
    return this.detailUpdates.run(sessionKey(session, projectId), async () => {
      if (!session.isCurrent()) return false;
      return (await safely(() => this.sendDetails(projectId, session))) ?? false;
    });
  }

  async renameRemoteChannel({ projectId, remoteWorkspaceId }: WorkChannel, name: string): Promise<void> {
    const { api, projects } = this.parts;
    assertProjectRemoteAccess(await projects.getById(projectId));
    if (remoteWorkspaceId === undefined) return;
    await safely(() => api.put(workChannelPath(remoteWorkspaceId), { name }, z.unknown()));
  }

  async moveRemoteChannel(channel: WorkChannel): Promise<void> {
    const { api } = this.parts;
    if (channel.remoteWorkspaceId === undefined) return;
    const projectId = await this.remoteParentIdFor(channel);
    if (projectId === undefined) return;
    const request = [workChannelMovePath(channel.remoteWorkspaceId), { projectId }, z.unknown()] as const;
    await safely(() =>
      api.post(...request).catch((failure: unknown) => {
        // Servers differ in the method that they know this request by.
        if (!(failure instanceof ApiError && [404, 405].includes(failure.status))) throw failure;
        return api.put(...request).catch(() => api.patch(...request));
      }),
    );
  }

  async remoteParentIdFor({ folderId, projectId }: WorkChannel): Promise<number | undefined> {
    const parentId =
      folderId === null
        ? await this.ensureProjectLinked(projectId)
        : await this.ensureFolderLinked(folderId, projectId);
    return parentId ?? undefined;
  }

  /** null when there is no such project; refuses one that the account may not use. */
  private async readOwn(projectId: string, session: SessionSnapshot): Promise<Project | null> {
    session.assertActive();
    const project = await safely(() => this.parts.projects.getById(projectId));
    session.assertActive();
    assertProjectRemoteAccess(project);
    return project;
  }

  /** Concurrent callers share one attempt. */
  private linkOnce(
    { id }: Project,
    session: SessionSnapshot,
    link: () => Promise<number | null>,
  ): Promise<number | null> {
    const key = sessionKey(session, id);
    const running = this.linking.get(key);
    if (running) return running;
    const linked = link().finally(() => this.linking.delete(key));
    this.linking.set(key, linked);
    return linked;
  }

  private async forgetChannels(projectId: string): Promise<void> {
    const { storedWorkChannels } = this.parts;
    for (const channel of await storedWorkChannels.listByProject(projectId)) {
      await changeWorkChannel(storedWorkChannels, channel, (stored) =>
        stored.remoteWorkspaceId === undefined ? null : withoutRemoteWorkspace(stored),
      );
    }
  }

  private async link(
    { id, name, description, remoteProjectId: earlierId }: Project,
    session: SessionSnapshot,
  ): Promise<number | null> {
    const { api, projects, onProjectsChanged } = this.parts;
    const details = { name, ...(description !== '' && { description }) };
    const created = await safely(() => sendApiRequest(api, projectRequests.create(details), CreatedServerProject));
    session.assertActive();
    if (!created) return null;
    await safely(() => this.parts.keepHistory(id));
    const saved = await changeProject(projects, id, (project) => {
      const accountId = session.assertActive();
      assertProjectRemoteAccess(project);
      // Work channels go with the project that they stood in.
      const withoutLostChannels = earlierId === undefined ? project : { ...project, pluginBindings: {} };
      return withRemoteProject(withoutLostChannels, created.id, accountId);
    });
    if (saved) onProjectsChanged();
    session.assertActive();
    if (!saved) return null;
    if (saved.name !== name || saved.description !== description) {
      // Not waited for: the update that this link is made for may be first in the queue.
      void this.syncRemoteProjectDetails(id);
    }
    return created.id;
  }

  private sendDetails(projectId: string, session: SessionSnapshot): Promise<boolean> {
    const { api, projects } = this.parts;
    return sendForProject(this, projectId, async (remoteProjectId) => {
      const project = remoteProjectId === null ? null : await projects.getById(projectId);
      session.assertActive();
      if (remoteProjectId === null || !project) return false;
      const { name, description } = project;
      const details = { name, description: description || null };
      await sendApiRequest(api, projectRequests.update(remoteProjectId, details), z.unknown());
      return true;
    });
  }
}

/** The server's side is best effort: a failure is logged, and gives null. */
async function safely<T>(step: () => Promise<T>): Promise<T | null> {
  try {
    return await step();
  } catch (failure) {
    console.warn('Project sync failed (non-fatal).', failure);
    return null;
  }
}
