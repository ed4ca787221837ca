/*
 * Wraps the stored work channels so that a channel's server link shows only while its project,
 * read through the guarded projects, shows a `remoteProjectId`. Reads fetch the records and strip
 * links from copies, leaving the stored ones alone. Saves first settle which link may be written,
 * then store the record and filter the result like any read.
 */
import { TaskChains } from '../model/files/taskChains';
import { ProjectRemoteAccessError } from '../model/remoteAccess';
import type { ProjectRepository, WorkChannelRepository } from '../model/repositories';
import type { WorkChannel } from '../model/workChannel';

/** The work channels as the signed-in account may see them: their server links show only where the project's do. */
export class GuardedWorkChannels implements WorkChannelRepository {
  /** One chain for each channel. */
  private readonly turns = new TaskChains();

  constructor(
    private readonly workChannels: WorkChannelRepository,
    /** The guarded ones. */
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {}

  async listByProject(projectId: string): Promise<WorkChannel[]> {
    return this.applyChannelAccess(await this.workChannels.listByProject(projectId));
  }

  async listByFolder(folderId: string): Promise<WorkChannel[]> {
    return this.applyChannelAccess(await this.workChannels.listByFolder(folderId));
  }

  async listAtProjectRoot(projectId: string): Promise<WorkChannel[]> {
    return this.applyChannelAccess(await this.workChannels.listAtProjectRoot(projectId));
  }

  async getById(id: string): Promise<WorkChannel | null> {
    const channel = await this.workChannels.getById(id);
    return channel && this.applyAccess(channel);
  }

  /**
   * The stored link is read and written back within one turn, so two saves of the same channel
   * can't interleave.
   */
  save(channel: WorkChannel): Promise<WorkChannel> {
    return this.turns.run(channel.id, async () =>
      this.applyAccess(await this.workChannels.save(await this.withAllowedLink(channel))),
    );
  }

  delete(id: string): Promise<void> {
    return this.workChannels.delete(id);
  }

  private async withAllowedLink(channel: WorkChannel): Promise<WorkChannel> {
    // `getById` may not know channels of a project that nobody has listed, and their links would be lost.
    const siblings = await this.workChannels.listByProject(channel.projectId);
    const stored = siblings.find(({ id }) => id === channel.id);
    const project = await this.projects.getById(channel.projectId);
    if (channel.remoteWorkspaceId !== undefined) {
      // With access the link is taken as given, even a new one. Otherwise, or without a project,
      // it must equal the stored one: 71 over 71 passes, 99 throws.
      if (project && !project.remoteConnectionAccess) return channel;
      if (channel.remoteWorkspaceId !== stored?.remoteWorkspaceId) throw new ProjectRemoteAccessError();
    }
    // A record that was handed out without its link must not erase it.
    return { ...channel, remoteWorkspaceId: stored?.remoteWorkspaceId, remotePluginKey: stored?.remotePluginKey };
  }

  private async applyAccess(channel: WorkChannel): Promise<WorkChannel> {
    return (await this.applyChannelAccess([channel]))[0] ?? channel;
  }

  private async applyChannelAccess(channels: WorkChannel[]): Promise<WorkChannel[]> {
    const linked = channels.filter(({ remoteWorkspaceId }) => remoteWorkspaceId !== undefined);
    const restricted = new Set<string>();
    // One lookup for each project, however many channels it has; projects without linked channels
    // need none.
    for (const projectId of new Set(linked.map((channel) => channel.projectId))) {
      const project = await this.projects.getById(projectId);
      // A project that isn't found restricts its channels too.
      if (project?.remoteProjectId === undefined) restricted.add(projectId);
    }
    return channels.map((channel) => (restricted.has(channel.projectId) ? withoutLink(channel) : channel));
  }
}

/**
 * Leaves both keys out of a new object, so the channel looks as if it had never been linked.
 */
const withoutLink = ({ remoteWorkspaceId: _1, remotePluginKey: _2, ...channel }: WorkChannel): WorkChannel => channel;
