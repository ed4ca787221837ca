import { TaskChains } from './files/taskChains';
import type { Project } from './project';
import type { ProjectRepository, WorkChannelRepository } from './repositories';
import type { WorkChannel } from './workChannel';

/**
 * Every read-modify-write of a record goes through here, one after another, so that no update is lost. One chain for each
 * record serves all repositories, since they share the records.
 *
 * `change` must not wait for another change, hence it returns at once. It gives null to leave the record as it is.
 */
const changes = new TaskChains();

/** Gives the project as it was saved; null when there is no such project, or nothing to change. */
export function changeProject(
  projects: Pick<ProjectRepository, 'getById' | 'save'>,
  id: string,
  change: (project: Project) => Project | null,
): Promise<Project | null> {
  return changes.run(id, async () => {
    const project = await projects.getById(id);
    const changed = project && change(project);
    return changed && projects.save(changed);
  });
}

/** Gives the work channel as it was saved; null when there is no such channel, or nothing to change. */
export function changeWorkChannel(
  workChannels: Pick<WorkChannelRepository, 'listByProject' | 'save'>,
  { id, projectId }: Pick<WorkChannel, 'id' | 'projectId'>,
  change: (channel: WorkChannel) => WorkChannel | null,
): Promise<WorkChannel | null> {
  return changes.run(id, async () => {
    // `getById` may not know channels of a project that nobody has listed.
    const channel = (await workChannels.listByProject(projectId)).find((known) => known.id === id);
    const changed = channel && change(channel);
    return changed ? workChannels.save(changed) : null;
  });
}
