import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { queryKeys } from '../../../core/queryClient';
import { type AppServices, useServices } from '../../../core/services';
import type { HistoryReading } from '../../../plugins/history/historyReading';
import type { ProjectPluginContext } from '../../../plugins/workspaces/projectPluginContext';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import type { WorkChannel } from '../../../projects/model/workChannel';
import type { ChatContext } from '../../sessions/chatSession';
import { activeSessionOf } from '../state/planningScope';
import { type ConversationStatus, conversationStatus } from './conversationStatus';

/** One conversation of a planning plugin. */
export interface PlanningConversationEntry {
  /**
   * The planning work channel; "server-plan-<number>" where only the service has the conversation; null for the chat that
   * the plugin begins with.
   */
  id: string | null;
  /** The conversation's work channel on the service. */
  remoteWorkspaceId?: number;
  name: string;
  updatedAt: string;
  preview: string;
  messageCount: number;
  status: ConversationStatus;
  startedAt?: string;
  /** Its first question was just sent: the service may list it as one that nobody knows here. */
  isUnplaced?: boolean;
}

const NEVER = '1970-01-01T00:00:00.000Z';

type Services = Pick<AppServices, 'projects' | 'workChannels' | 'planningAgent' | 'chatSessions'>;

/**
 * The conversations of a plugin, the newest first. The earlier list stays while another is on its way. While nobody sees it,
 * it needn't know of every new message.
 */
export function usePlanningConversations(channel: ProjectPluginContext, isShown: boolean) {
  const services = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { projectId, pluginType, scopeKey } = channel;
  // Whoever opens the list sees what is on the service now, also what was changed elsewhere.
  const [view, setView] = useState({ isShown, since: 0 });
  if (view.isShown !== isShown) setView({ isShown, since: isShown ? performance.now() : 0 });
  const query = useQuery({
    queryKey: [...queryKeys.plan.categoryHistory(projectId), pluginType, revision],
    queryFn: ({ signal }) => listConversations(services, channel, { since: view.since, signal }),
    enabled: ({ state }) => isShown || state.data === undefined,
    staleTime: 0,
  });
  const [known, setKnown] = useState<{ scopeKey: string; entries: PlanningConversationEntry[] } | null>(null);
  if (query.data && query.data !== known?.entries) setKnown({ scopeKey, entries: query.data });
  const data = query.data ?? (known?.scopeKey === scopeKey ? known.entries : null);
  return {
    data,
    loading: query.isFetching && data === null,
    fetching: query.isFetching,
    error: query.isError ? query.error : null,
    retry: () => void query.refetch(),
  };
}

async function listConversations(
  services: Services,
  channel: ProjectPluginContext,
  reading: HistoryReading,
): Promise<PlanningConversationEntry[]> {
  const { projects, workChannels, planningAgent } = services;
  const { projectId, pluginType, name, legacyAudit } = channel;
  const [project, channels, served = []] = await Promise.all([
    projects.getById(projectId),
    workChannels.listByProject(projectId),
    planningAgent.listConversations?.({ projectId, pluginType }, reading),
  ]);
  const bound = project?.pluginBindings[pluginType]?.remoteWorkspaceId;
  const planning = channels.filter((known) => known.category === 'planning' && known.pluginType === pluginType);

  const fromService = served.map((conversation): PlanningConversationEntry => {
    const { workspaceId, updatedAt, messageCount = 0 } = conversation;
    const local = planning.find(({ remoteWorkspaceId }) => remoteWorkspaceId === workspaceId);
    return {
      // The chat that the plugin began with stays the same one when the service gets to know it.
      id: local?.id ?? (workspaceId === bound ? null : `server-plan-${workspaceId}`),
      remoteWorkspaceId: workspaceId,
      name: conversation.name || name,
      preview: conversation.preview || conversation.name || name,
      updatedAt,
      messageCount,
      status: 'completed',
    };
  });

  const isServed = (workspaceId: number | undefined) =>
    served.some((conversation) => conversation.workspaceId === workspaceId);
  const own = await Promise.all([
    readEntry(services, channel),
    ...planning
      .filter(({ remoteWorkspaceId }) => !isServed(remoteWorkspaceId))
      .map((workChannel) => readEntry(services, channel, workChannel)),
  ]);
  const kept = own.filter(({ id, messageCount, startedAt = NEVER }) => {
    if (id !== null) return true;
    if (isServed(bound)) return false;
    if (messageCount === 0) return planning.length === 0 && served.length === 0;
    // An earlier version kept the conversation of its work channel here.
    return bound !== undefined || !legacyAudit || startedAt < legacyAudit.createdAt;
  });
  return [...fromService, ...kept].sort((one, other) =>
    one.updatedAt === other.updatedAt ? 0 : one.updatedAt < other.updatedAt ? 1 : -1,
  );
}

/** What the project keeps of a planning work channel, or of the chat that the plugin begins with. */
async function readEntry(
  { chatSessions }: Services,
  { projectId, pluginType, legacyWorkChannelId, legacyAudit, ...channel }: ProjectPluginContext,
  workChannel?: WorkChannel,
): Promise<PlanningConversationEntry> {
  const name = workChannel?.name ?? channel.name;
  const context: ChatContext = {
    projectId,
    pluginType,
    pluginName: name,
    ...(workChannel && { planningWorkChannelId: workChannel.id }),
    ...(workChannel && workChannel.id === legacyWorkChannelId && { legacyWorkChannelId }),
  };
  const session = activeSessionOf(await chatSessions.load(context));
  const messages = session?.messages ?? [];
  const audit = workChannel?.audit ?? legacyAudit;
  return {
    id: workChannel?.id ?? null,
    ...(workChannel?.remoteWorkspaceId && { remoteWorkspaceId: workChannel.remoteWorkspaceId }),
    name,
    updatedAt: session?.updatedAt ?? session?.createdAt ?? audit?.updatedAt ?? NEVER,
    preview: messages.findLast(({ kind }) => kind === 'text')?.text ?? 'No conversation yet',
    messageCount: messages.length,
    status: conversationStatus(messages),
    startedAt: session?.createdAt,
    isUnplaced:
      !workChannel?.remoteWorkspaceId &&
      // The answer may have come since its work channel was read.
      (messages.at(-1)?.role === 'user' || messages.some(({ workChannelMessageId: turn }) => turn !== undefined)),
  };
}
