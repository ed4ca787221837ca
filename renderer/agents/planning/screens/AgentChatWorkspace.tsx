// The workspace of the planning plugins: conversations with an agent that writes design documents.
import { useQueryClient } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { queryKeys } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import { createWorkChannel } from '../../../projects/model/createWorkChannel';
import { loadTexts } from '../../../text';
import { failureText } from '../../../ui';
import { PlanningChatScreen, type PlanningPanel } from './PlanningChatScreen';
import { type PlanningConversationEntry, usePlanningConversations } from './usePlanningConversations';

await loadTexts('agents');

/** null is a choice too: the chat that the plugin begins with. */
interface ChosenConversation {
  scopeKey: string;
  id: string | null;
  /** The user has gone there, to write. */
  opened?: boolean;
}

/** The service may list a conversation that was just begun here under an id of its own: then the one here counts as the newest. */
function newestOf(entries: readonly PlanningConversationEntry[]): string | null {
  const [newest] = entries;
  const begun = newest?.id?.startsWith('server-plan-') && entries.find(({ isUnplaced }) => isUnplaced);
  return (begun || newest)?.id ?? null;
}

export function AgentChatWorkspace({ channel, plugin }: PluginWorkspaceProps) {
  const services = useServices();
  const queries = useQueryClient();
  const { projectId, pluginType, inputMode, scopeKey } = channel;
  const [chosen, setChosen] = useState<ChosenConversation | null>(null);
  const [activePanel, setActivePanel] = useState<PlanningPanel | null>(null);
  const conversations = usePlanningConversations(channel, activePanel === 'history');
  const [creationError, setCreationError] = useState<string | null>(null);
  const [creatingChat, setCreatingChat] = useState(false);
  const isCreating = useRef(false);

  const choose = (id: string | null) => setChosen({ scopeKey, id });
  const open = (id: string | null) => setChosen({ scopeKey, id, opened: true });
  const isChosen = chosen?.scopeKey === scopeKey;
  const activeId = isChosen ? chosen.id : newestOf(conversations.data ?? []);
  // From then on it stays, whichever conversation is the newest.
  if (!isChosen && conversations.data) choose(activeId);

  const createChat = async () => {
    if (isCreating.current) return;
    isCreating.current = true;
    setCreatingChat(true);
    setCreationError(null);
    try {
      const created = await createWorkChannel(services, {
        projectId,
        folderId: null,
        name: 'New Chat',
        pluginType,
        inputMode,
      });
      // Without a file of its own it would be taken for one of an earlier version, which lies with the plugin.
      const place = { projectId, pluginType, planningWorkChannelId: created.id };
      await services.chatSessions.save(place, { activeSessionId: '', sessions: [] });
      await Promise.all([
        queries.invalidateQueries({ queryKey: queryKeys.plan.categoryHistory(projectId) }),
        queries.invalidateQueries({ queryKey: queryKeys.workChannels.all }),
      ]);
      open(created.id);
      setActivePanel('history');
    } catch (error) {
      setCreationError(failureText(error));
    } finally {
      isCreating.current = false;
      setCreatingChat(false);
    }
  };

  return (
    // Whoever writes before the list is there stays in the conversation that they write in.
    <div className="h-full" onInput={() => isChosen || choose(activeId)}>
      <PlanningChatScreen
        key={`${scopeKey} ${activeId ?? 'default'}`}
        channel={channel}
        plugin={plugin}
        activeChannelId={activeId}
        activePanel={activePanel}
        setActivePanel={setActivePanel}
        planningHistory={conversations}
        onNewChat={() => void createChat()}
        onSelectChat={open}
        startsWriting={isChosen && chosen.opened === true}
        creatingChat={creatingChat}
        creationError={creationError}
      />
    </div>
  );
}
