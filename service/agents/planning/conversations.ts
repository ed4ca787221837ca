// The planning conversations of one account. Each is a work channel in the account's project tree.
import { refuse } from '../../http';
import { findWorkChannel, projectOf } from '../../projects';
import type { Account } from '../../records';
import type { ServiceState } from '../../state';
import { addWorkChannel } from '../../workChannels';
import { Conversation } from './conversation';
import { PLAN_AGENT } from './planTurns';

export class Conversations {
  private readonly known = new Map<number, Conversation>();

  constructor(
    private readonly state: ServiceState,
    private readonly account: Account,
  ) {}

  /** Without a channel a new one begins in the project. */
  open(channelId: number | undefined, projectId: number, newId = this.state.nextId()): Conversation {
    const { project } = projectOf(this.state, this.account.projects, projectId);
    const conversation = channelId === undefined ? new Conversation(newId, this.account) : this.get(channelId);
    conversation.projectName = project.name ?? undefined;
    this.known.set(conversation.id, conversation);
    if (!findWorkChannel(this.account.projects, conversation.id)) {
      addWorkChannel(project, conversation.id, PLAN_AGENT);
    }
    return conversation;
  }

  get(channelId: number): Conversation {
    const known = this.known.get(channelId);
    if (known) return known;
    const channel = findWorkChannel(this.account.projects, channelId)?.channel;
    if (channel && channel.plugin?.pluginKey !== PLAN_AGENT)
      refuse(400, 'This work channel belongs to another plugin.');
    // Projects on disk remember the channels of an earlier run; what was said in them is gone.
    if (!channel && !this.state.isFromEarlierRun(channelId)) refuse(404, 'There is no such work channel.');
    return new Conversation(channelId, this.account);
  }
}
