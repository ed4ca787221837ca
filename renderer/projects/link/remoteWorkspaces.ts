/** Which work channel on the server belongs to a project's plugin, or to a work channel here. */
import { ProjectId } from '../../core/ids';
import type { GenerationContext } from '../model/generationContext';
import { type PluginBinding, withPluginBinding } from '../model/project';
import { changeProject, changeWorkChannel } from '../model/projectChanges';
import type { ProjectSync } from '../model/projectServices';
import { assertProjectRemoteAccess } from '../model/remoteAccess';
import type { ProjectRepository, WorkChannelRepository } from '../model/repositories';
import { type WorkChannel, withRemoteWorkspace } from '../model/workChannel';

type PluginOfProject = Pick<GenerationContext, 'projectId' | 'pluginType'>;

export async function readPluginBinding(
  projects: Pick<ProjectRepository, 'getById'>,
  { projectId, pluginType }: PluginOfProject,
): Promise<PluginBinding | undefined> {
  const project = await projects.getById(ProjectId.parse(projectId));
  assertProjectRemoteAccess(project);
  return project?.pluginBindings[pluginType];
}

export async function savePluginBindingWorkspace(
  projects: Pick<ProjectRepository, 'getById' | 'save'>,
  { projectId, pluginType }: PluginOfProject,
  remoteWorkspaceId: number,
  onProjectsChanged: () => void,
  /** The channel's project on the server, where that is known: it may not be this project's any more. */
  remoteProjectId?: number,
): Promise<void> {
  const saved = await changeProject(projects, ProjectId.parse(projectId), (project) => {
    assertProjectRemoteAccess(project);
    const isKnown = project.pluginBindings[pluginType]?.remoteWorkspaceId === remoteWorkspaceId;
    const isElsewhere = remoteProjectId !== undefined && remoteProjectId !== project.remoteProjectId;
    return isKnown || isElsewhere ? null : withPluginBinding(project, pluginType, { remoteWorkspaceId });
  });
  if (saved) onProjectsChanged();
}

/** Its next request opens another channel. */
export async function forgetPluginBinding(
  projects: Pick<ProjectRepository, 'getById' | 'save'>,
  { projectId, pluginType }: PluginOfProject,
  remoteWorkspaceId: number,
  onProjectsChanged: () => void,
): Promise<void> {
  const saved = await changeProject(projects, ProjectId.parse(projectId), (project) => {
    assertProjectRemoteAccess(project);
    const { [pluginType]: binding, ...others } = project.pluginBindings;
    return binding?.remoteWorkspaceId === remoteWorkspaceId ? { ...project, pluginBindings: others } : null;
  });
  if (saved) onProjectsChanged();
}

/** The channel on the server gets the local name in its own time. */
export async function linkChannelWorkspace(
  workChannels: Pick<WorkChannelRepository, 'listByProject' | 'save'>,
  channel: WorkChannel | null | undefined,
  remoteWorkspaceId: number,
  projectSync: Pick<ProjectSync, 'renameRemoteChannel'> | undefined,
  onProjectsChanged: () => void,
): Promise<void> {
  if (!channel) return;
  const saved = await changeWorkChannel(workChannels, channel, (stored) =>
    stored.remoteWorkspaceId === remoteWorkspaceId ? null : withRemoteWorkspace(stored, remoteWorkspaceId),
  );
  if (!saved) return;
  onProjectsChanged();
  projectSync?.renameRemoteChannel(saved, saved.name).catch(() => {});
}

/** The server project under which a channel is to be created there; nothing for one that exists. */
export async function remoteParentIdForChannel(
  channel: WorkChannel | null | undefined,
  projectSync: Pick<ProjectSync, 'remoteParentIdFor'> | undefined,
): Promise<number | undefined> {
  return channel && channel.remoteWorkspaceId === undefined ? projectSync?.remoteParentIdFor(channel) : undefined;
}
