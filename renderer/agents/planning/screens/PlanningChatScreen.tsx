import { Files, History, Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { WorkspaceHeader } from '../../../plugins/workspace-kit/WorkspaceHeader';
import { useIsPresentation } from '../../../plugins/workspaces/presentation';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../../plugins/workspaces/WorkspaceBar';
import { useTranslation, useUiText } from '../../../text';
import { EmptyState, FailureState, IconButton, MessageListSkeleton, Spinner } from '../../../ui';
import { ChatComposer } from '../../composer/ChatComposer';
import { ComposerOverlay } from '../../composer/ComposerLayout';
import { PlanningDocumentsPanel } from '../../documents/PlanningDocumentsPanel';
import { useSaveChatFile } from '../../documents/useSaveChatFile';
import { AgentNews } from '../../messages/AgentNews';
import { ChatMessageList } from '../../messages/ChatMessageList';
import { ChatViewport } from '../../messages/ChatViewport';
import { useStableCallback } from '../../messages/useStableCallback';
import { type ChatContext, chatScopeKey } from '../../sessions/chatSession';
import { usePlanningChat } from '../state/usePlanningChat';
import { PlanningConversationList } from './PlanningConversationList';
import { PlanningModelPicker } from './PlanningModelPicker';
import { isCoveredByPanel, SplitPanel } from './SplitPanel';
import { useChatScrollAnchor } from './useChatScrollAnchor';
import { useComposerRoom } from './useComposerRoom';
import type { usePlanningConversations } from './usePlanningConversations';
import { usePlanningModelSelection } from './usePlanningModelSelection';

export type PlanningPanel = 'documents' | 'history';

interface PlanningChatScreenProps extends PluginWorkspaceProps {
  activeChannelId: string | null;
  activePanel: PlanningPanel | null;
  setActivePanel: (panel: PlanningPanel | null) => void;
  planningHistory: ReturnType<typeof usePlanningConversations>;
  onNewChat: () => void;
  onSelectChat: (id: string | null) => void;
  /** The composer has the focus at once. */
  startsWriting: boolean;
  creatingChat: boolean;
  creationError: string | null;
}

/** One conversation with the planning agent, with its documents or the other conversations beside it. */
export function PlanningChatScreen({
  channel,
  plugin,
  activeChannelId,
  activePanel,
  setActivePanel,
  planningHistory,
  onNewChat,
  onSelectChat,
  startsWriting,
  creatingChat,
  creationError,
}: PlanningChatScreenProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const { planningAgent } = useServices();
  const isPresentation = useIsPresentation();
  const sessionEpoch = SessionStore((state) => state.sessionEpoch);
  const models = usePlanningModelSelection(String(sessionEpoch), () => planningAgent.listModels());
  const saveChatFile = useSaveChatFile({ channel, plugin });

  const { projectId, pluginType, legacyWorkChannelId, name, scopeKey } = channel;
  const conversations = planningHistory.data ?? [];
  const remoteWorkspaceId = conversations.find(({ id }) => id === activeChannelId)?.remoteWorkspaceId;
  const context: ChatContext = {
    projectId,
    pluginType,
    pluginName: plugin.displayName,
    ...(activeChannelId !== null && {
      planningWorkChannelId: activeChannelId,
      planningRemoteWorkspaceId: remoteWorkspaceId,
    }),
    ...(activeChannelId === legacyWorkChannelId && { legacyWorkChannelId }),
  };
  const [chosenDocumentId, chooseDocument] = useState<string | null>(null);
  const [composer, setComposer] = useState<HTMLElement | null>(null);
  const writing = () => composer?.querySelector('textarea');
  const chat = usePlanningChat(
    name,
    context,
    (documentId) => {
      chooseDocument(documentId);
      const field = writing();
      // The next letters would go nowhere.
      const wouldInterrupt = field?.value && isCoveredByPanel(field);
      if (!wouldInterrupt) setActivePanel('documents');
    },
    models.selection ?? undefined,
  );
  const { messages, documents, busy, streaming, historyLoading, historyFetching, historyError } = chat;
  const shownDocument = documents.find(({ id }) => id === chosenDocumentId) ?? documents.at(-1);

  const scroll = useChatScrollAnchor({
    scope: scopeKey,
    data: chat.historyPages > 0,
    pages: chat.historyPages,
    hasMore: chat.historyHasMore,
    fetching: historyFetching,
    error: historyError !== null,
    loadMore: chat.loadOlderHistory,
    sent: messages.findLast(({ id, role }) => role === 'user' && id.startsWith('cm_'))?.id,
  });
  useEffect(() => {
    if (startsWriting) composer?.querySelector('textarea')?.focus();
  }, [startsWriting, composer]);
  useComposerRoom(scroll.viewport, composer, scroll.keepAtEnd);

  const sendPrompt = useStableCallback(chat.sendPrompt);
  const sendPromptInput = useStableCallback(chat.sendPromptInput);

  const toggle = (panel: PlanningPanel) => setActivePanel(activePanel === panel ? null : panel);
  const retryHistory = () => (chat.historyPageError ? void scroll.requestOlder() : chat.retryHistory());
  const sources = {
    history: { error: historyError, busy: historyFetching, retry: retryHistory },
    documents: { error: chat.documentsError, busy: chat.documentsFetching, retry: () => void chat.retryDocuments() },
    conversations: { error: planningHistory.error, busy: planningHistory.fetching, retry: planningHistory.retry },
  };

  const documentsPanel = (documents.length > 0 || chat.documentsError === null) && (
    <PlanningDocumentsPanel
      channel={channel}
      plugin={plugin}
      documents={documents}
      activeDocumentId={shownDocument?.id ?? null}
      writtenDocumentId={chat.writtenDocumentId}
      loading={chat.documentsLoading}
      onLoadVersionMarkdown={chat.readDocumentMarkdown}
      onSelect={chooseDocument}
      onRename={chat.renameDocument}
      onDelete={chat.deleteDocument}
    />
  );
  const historyPanel = (conversations.length > 0 || planningHistory.error === null) && (
    <PlanningConversationList
      entries={conversations}
      loading={planningHistory.loading}
      activeChannelId={activeChannelId}
      onNewChat={onNewChat}
      creatingChat={creatingChat}
      creationError={creationError}
      onOpen={({ id }) => {
        if (id !== activeChannelId) return onSelectChat(id);
        setActivePanel(null);
        writing()?.focus();
      }}
    />
  );

  return (
    <div className="flex h-full min-h-0 flex-col">
      {!isPresentation && <WorkspaceBar channel={channel} />}
      <WorkspaceHeader
        compact={isPresentation}
        title={t('categories.planning')}
        activeTab=""
        onTabChange={() => {}}
        navigationLabel=""
        actions={
          <div className="flex h-12 items-center gap-2">
            <PlanningModelPicker state={models} disabled={busy} text={text} />
            <IconButton
              label={text('Game planning documents')}
              icon={<Files aria-hidden />}
              pressed={activePanel === 'documents'}
              onClick={() => toggle('documents')}
            />
            <IconButton
              label={t('agent.history')}
              icon={<History aria-hidden />}
              pressed={activePanel === 'history'}
              onClick={() => toggle('history')}
            />
          </div>
        }
      />
      {Object.entries(sources).map(
        ([source, { error, busy, retry }]) =>
          error && (
            <div key={source} className="flex-none px-4 pt-4">
              <FailureState
                layout="inline"
                message={t('common.metadataError')}
                retryLabel={t('common.retryMetadata')}
                busy={busy}
                onRetry={retry}
              />
            </div>
          ),
      )}
      <div className="min-h-0 flex-1">
        <SplitPanel panelOpen={activePanel !== null} panel={activePanel === 'history' ? historyPanel : documentsPanel}>
          <section className="quorvel-chat">
            <ChatViewport scrollRef={scroll.viewportRef} onScroll={scroll.onScroll}>
              <div ref={scroll.olderTarget} aria-hidden className="-mb-px h-px" />
              {historyLoading && chat.historyPages > 0 && (
                <div className="mb-5 grid place-items-center">
                  <Spinner size={20} label={t('agent.loadingHistory')} />
                </div>
              )}
              {messages.length === 0 && historyLoading && chat.historyPages === 0 && (
                <MessageListSkeleton messages label={t('agent.loadingHistory')} />
              )}
              {messages.length === 0 && !historyLoading && historyError === null && (
                <div className="grid h-full place-items-center">
                  <EmptyState
                    layout="stage"
                    icon={<Sparkles />}
                    title={t('agent.emptyTitle')}
                    description={t('agent.emptyDescription')}
                  />
                </div>
              )}
              <ChatMessageList
                messages={messages}
                busy={busy && !streaming}
                streaming={streaming}
                onDownloadFile={saveChatFile}
                {...(!chat.historyBlocked && {
                  onChoose: (...choice) => {
                    chat.chooseOption(...choice);
                    writing()?.focus();
                  },
                  onCurationSubmit: (...answers) => {
                    chat.submitCuration(...answers);
                    writing()?.focus();
                  },
                })}
              />
            </ChatViewport>
            <AgentNews messages={messages} busy={busy} />
            <ComposerOverlay ref={setComposer}>
              <ChatComposer
                conversation={chatScopeKey(context)}
                fullWidth
                keepsLinks
                variant="planning"
                placeholder={t('agent.composerPlaceholder')}
                busy={busy || chat.historyBlocked || !models.ready}
                onSend={sendPrompt}
                onSendInput={sendPromptInput}
              />
              <p className="text-center text-caption text-subtle">
                {t('agent.responseWarning')} {t('agent.reviewResponse')}
              </p>
            </ComposerOverlay>
          </section>
        </SplitPanel>
      </div>
    </div>
  );
}
