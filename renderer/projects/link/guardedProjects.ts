import { presentAccountId } from '../../core/sessionStore';
import { TaskChains } from '../model/files/taskChains';
import { hasLinks, linksOf, type Project, parseProject, type RemoteConnectionAccess } from '../model/project';
import { ProjectRemoteAccessError } from '../model/remoteAccess';
import type { ProjectListOptions, ProjectRepository, WorkChannelRepository } from '../model/repositories';
import type { ServerProjectIds } from './serverProjectIds';
import { type ReadSession, SessionSnapshot } from './sessionSnapshot';

/** The projects as the signed-in account may see them: without server links that belong to another. */
export class GuardedProjects implements ProjectRepository {
  /** One chain for each project: reading can write too, and must not undo what is saved at the same time. */
  private readonly turns = new TaskChains();

  constructor(
    private readonly projects: ProjectRepository,
    private readonly workChannels: Pick<WorkChannelRepository, 'listByProject'>,
    private readonly serverIds: ServerProjectIds,
    private readonly session: ReadSession,
  ) {}

  /** Looks at the projects' own links only: the channels of a thousand projects take seconds to read. */
  async list(options?: ProjectListOptions): Promise<Project[]> {
    const projects = await this.projects.list(options);
    return Promise.all(
      projects.map((project) =>
        hasLinks(project) ? this.turns.run(project.id, () => this.applyRemoteAccess(project)) : project,
      ),
    );
  }

  getById(id: string): Promise<Project | null> {
    return this.turns.run(id, async () => {
      const project = await this.projects.getById(id);
      return project && this.applyRemoteAccess(project);
    });
  }

  save(project: Project): Promise<Project> {
    const session = new SessionSnapshot(this.session);
    return this.turns.run(project.id, async () => {
      const record = await this.withAllowedLinks(parseProject(project), session);
      return this.applyRemoteAccess(await this.projects.save(record));
    });
  }

  delete(id: string): Promise<void> {
    return this.projects.delete(id);
  }

  private async applyRemoteAccess(project: Project): Promise<Project> {
    if (!hasLinks(project)) {
      // Not knowing of one project's channels must not keep the others from the user.
      const isLinkedBelow = await this.hasLinkedChannel(project.id).catch(() => true);
      return isLinkedBelow ? { ...project, remoteConnectionAccess: 'unverified' } : project;
    }
    const session = new SessionSnapshot(this.session);
    const decided = await this.decide(project, session);
    const allowed = session.isCurrent() ? decided : 'unverified';
    return typeof allowed === 'string' ? withoutLinks(project, allowed) : allowed;
  }

  private async hasLinkedChannel(projectId: string): Promise<boolean> {
    const channels = await this.workChannels.listByProject(projectId);
    return channels.some(({ remoteWorkspaceId }) => remoteWorkspaceId !== undefined);
  }

  /** The project where the account may use its links, otherwise the reason why not. */
  private async decide(project: Project, session: SessionSnapshot): Promise<Project | RemoteConnectionAccess> {
    const { accountId } = session;
    if (accountId === null) return 'signed-out';
    if (project.remoteAccountId === accountId) return project;
    if (!isClaimable(project, accountId)) return 'other-account';
    return this.claim(project, accountId, session).catch(() => 'unverified');
  }

  /**
   * Legacy links have no owner, and some are owned by another id of the account. They go to the account that has the
   * project on the server.
   */
  private async claim(
    { id, remoteProjectId }: Project,
    accountId: string,
    session: SessionSnapshot,
  ): Promise<Project | RemoteConnectionAccess> {
    if (remoteProjectId === undefined) return 'unverified';
    if (!(await this.serverIds.includes(remoteProjectId, session.sessionEpoch))) return 'unverified';
    const stored = await this.projects.getById(id);
    if (!session.isCurrent() || stored?.remoteProjectId !== remoteProjectId) return 'unverified';
    if (!isClaimable(stored, accountId)) return 'other-account';
    return this.projects.save(parseProject({ ...stored, remoteAccountId: accountId }));
  }

  private async withAllowedLinks(project: Project, session: SessionSnapshot): Promise<Project> {
    const stored = await this.projects.getById(project.id);
    const record = stored ? withStoredLinks(project, stored) : project;
    if (stored && (await this.applyRemoteAccess(stored)).remoteConnectionAccess) {
      if (changesLinks(record, stored)) throw new ProjectRemoteAccessError();
      return { ...record, ...linksOf(stored) };
    }
    if (!hasLinks(record)) return record;
    const accountId = session.assertActive();
    if (!isClaimable(record, accountId)) throw new ProjectRemoteAccessError();
    return { ...record, remoteAccountId: accountId };
  }
}

const isClaimable = ({ remoteAccountId }: Project, accountId: string) =>
  (presentAccountId(remoteAccountId) ?? accountId) === accountId;

function withoutLinks(
  { remoteProjectId: _1, cloudProjectId: _2, ...project }: Project,
  remoteConnectionAccess: RemoteConnectionAccess,
): Project {
  return { ...project, pluginBindings: {}, remoteConnectionAccess };
}

/** A record that was handed out without its links must not erase them. */
function withStoredLinks(project: Project, stored: Project): Project {
  if (project.remoteProjectId !== undefined) return project;
  return {
    ...project,
    ...linksOf(stored),
    remoteAccountId: stored.remoteAccountId ?? project.remoteAccountId,
    pluginBindings: { ...stored.pluginBindings, ...project.pluginBindings },
  };
}

function changesLinks(project: Project, stored: Project): boolean {
  return (
    project.remoteProjectId !== stored.remoteProjectId ||
    Object.entries(project.pluginBindings).some(
      ([pluginType, binding]) => JSON.stringify(binding) !== JSON.stringify(stored.pluginBindings[pluginType]),
    )
  );
}
