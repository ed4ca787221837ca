import { useTranslation, useUiLanguage } from '../../../text';
import { ConversationHistoryList } from './ConversationHistoryList';
import { ConversationStatusBadge, conversationHistoryLabels } from './conversationStatus';
import type { PlanningConversationEntry } from './usePlanningConversations';

interface PlanningConversationListProps {
  entries: readonly PlanningConversationEntry[];
  loading: boolean;
  activeChannelId: string | null;
  onNewChat: () => void;
  creatingChat: boolean;
  creationError: string | null;
  onOpen: (entry: PlanningConversationEntry) => void;
}

/** Without the marks of Markdown: nothing is drawn by them here. */
const plain = (text: string) => text.replace(/^(?:#{1,6}|>|[-*+]) /gm, '').replace(/\*\*|__|`/g, '');

/** Lists need an id for the chat that has none. */
const itemId = (id: string | null) => id ?? 'default';

export function PlanningConversationList({
  entries,
  loading,
  activeChannelId,
  onNewChat,
  creatingChat,
  creationError,
  onOpen,
}: PlanningConversationListProps) {
  const { t } = useTranslation();
  const labels = conversationHistoryLabels(useUiLanguage());
  return (
    <ConversationHistoryList
      items={entries.map(({ id, name, updatedAt, messageCount, preview, status }) => ({
        id: itemId(id),
        // The name that every new conversation gets.
        name: name === 'New Chat' ? labels.newChat : name,
        date: updatedAt.slice(0, 10).replaceAll('-', '.'),
        count: t('conversationHistory.messages', { count: messageCount }),
        preview: plain(preview),
        status: <ConversationStatusBadge status={status} />,
      }))}
      activeId={itemId(activeChannelId)}
      loading={loading}
      creating={creatingChat}
      error={creationError}
      labels={labels}
      onNew={onNewChat}
      onSelect={(chosen) => {
        const entry = entries.find(({ id }) => itemId(id) === chosen);
        if (entry) onOpen(entry);
      }}
    />
  );
}
