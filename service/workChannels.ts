// Which work channel a request works in: each project has one for each plugin, made when the plugin is first used.
import { refuse } from './http';
import { pluginOfKey } from './pluginCatalog';
import { findWorkChannel, projectOf } from './projects';
import type { Account, ProjectNode, WorkChannel } from './records';
import type { ServiceState } from './state';

interface ChannelRequest {
  pluginKey: string;
  projectId?: number | undefined;
  workChannelId?: number | undefined;
}

const pluginKeyOf = ({ plugin }: WorkChannel) => plugin?.pluginKey && pluginOfKey(plugin.pluginKey)?.pluginKey;

/** The channels of a project and of everything in it. */
export const channelsWithin = (project: ProjectNode): WorkChannel[] => [
  ...(project.workChannels ?? []),
  ...(project.projects ?? []).flatMap(channelsWithin),
];

export function addWorkChannel(project: ProjectNode, id: number, pluginKey: string): void {
  project.workChannels = [...(project.workChannels ?? []), { id, plugin: { pluginKey } }];
}

/** Answers the channel's id. `newId` is for a channel that has to be made. */
export function openWorkChannel(
  state: ServiceState,
  account: Account,
  { pluginKey, projectId, workChannelId }: ChannelRequest,
  newId = state.nextId(),
): number {
  const project = projectId === undefined ? undefined : projectOf(state, account.projects, projectId).project;
  // Without a project a channel stands in no tree: its messages alone remember it.
  const add = (id: number) => {
    if (project) addWorkChannel(project, id, pluginKey);
    return id;
  };
  if (workChannelId === undefined) {
    return project?.workChannels?.find((channel) => pluginKeyOf(channel) === pluginKey)?.id ?? add(newId);
  }
  const known = findWorkChannel(account.projects, workChannelId)?.channel;
  if (!known) {
    if (account.messages.some((message) => message.workChannelId === workChannelId)) return workChannelId;
    return state.isFromEarlierRun(workChannelId) ? add(workChannelId) : refuse(404, 'There is no such work channel.');
  }
  if ((pluginKeyOf(known) ?? pluginKey) !== pluginKey) refuse(400, 'This work channel belongs to another plugin.');
  if (project && !channelsWithin(project).includes(known)) {
    refuse(400, 'This work channel belongs to another project.');
  }
  return workChannelId;
}
