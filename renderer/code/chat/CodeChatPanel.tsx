import { ArrowDown, MessagesSquare, Square } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { ChatComposer } from '../../agents/composer/ChatComposer';
import type { CodeReference } from '../../agents/composer/codeReferences';
import type { CodeReferenceItem } from '../../agents/composer/contentItems';
import { keptDraft } from '../../agents/composer/keptDrafts';
import type { DraftRequest } from '../../agents/composer/useComposerInput';
import { AgentNews } from '../../agents/messages/AgentNews';
import { ChatMessageList } from '../../agents/messages/ChatMessageList';
import { useStableCallback } from '../../agents/messages/useStableCallback';
import { useTranslation, useUiText } from '../../text';
import {
  BaseButton,
  ConfirmDialog,
  EmptyState,
  MessageListSkeleton,
  Spinner,
  ToolbarSelect,
  useFollowScroll,
} from '../../ui';
import { ChatSessionMenu } from './ChatSessionMenu';
import type { useCodeAgentChat } from './useCodeAgentChat';

interface CodeChatPanelProps {
  chat: ReturnType<typeof useCodeAgentChat>;
  /** Names the plugin whose chat it is. */
  scope: string;
  headerActions?: ReactNode;
  referenceCandidates: readonly { path: string }[];
  resolveCodeReference(reference: CodeReference): Promise<CodeReferenceItem | null>;
  onOpenFile(fileId: string): void;
  onReviewPatch(messageId: string, changeIndex: number): void;
  onPatchChangeDecision(messageId: string, changeIndex: number, approved: boolean): void;
}

/** The column in which people talk with the code agent. */
export function CodeChatPanel({ chat, scope, headerActions, onReviewPatch, ...panel }: CodeChatPanelProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const { messages, busy, streaming, historyLoading, activeSessionId } = chat;
  const scroll = useFollowScroll(activeSessionId, messages);
  const [draftRequest, setDraftRequest] = useState<DraftRequest & { conversation: string }>();
  /** People are asked whether the last question may take the place of what they have written since. */
  const [isReplacing, setIsReplacing] = useState(false);
  const isEmpty = messages.length === 0;
  const isWaiting = historyLoading && isEmpty;
  const conversation = `${scope}:${activeSessionId}`;
  // Else the draft would replace what stands in the next conversation's message box.
  if (draftRequest && draftRequest.conversation !== conversation) setDraftRequest(undefined);

  const last = messages.at(-1);
  const turnState = last?.role === 'assistant' && last.kind === 'text' ? last.turnState : undefined;
  const lastQuestion = messages.findLast((message) => message.role === 'user');
  const sendInput = useStableCallback(chat.sendInput);
  const editAgain = () => {
    setIsReplacing(false);
    if (lastQuestion) setDraftRequest({ id: Date.now(), text: lastQuestion.text, conversation });
  };
  const askToEdit = () => {
    const written = keptDraft(conversation)?.text.trim();
    if (written && written !== lastQuestion?.text) setIsReplacing(true);
    else editAgain();
  };
  const retry = () => {
    const sent = chat.lastSent();
    if (turnState === 'cancelled') chat.sendPrompt('Continue from the interrupted response.');
    else if (sent) void chat.sendInput(sent);
    else askToEdit();
  };

  return (
    <section aria-label={text('Code agent')} className="flex min-h-0 flex-col">
      <header className="flex h-10 flex-none items-center gap-1 border-b border-line-soft pr-2 pl-2">
        {historyLoading ? (
          <span role="status" className="flex min-w-0 items-center gap-2 px-2 text-label text-muted">
            <Spinner size={14} label="" />
            {t('code.loadingChatHistory')}
          </span>
        ) : (
          <ChatSessionMenu
            sessions={chat.sessions}
            activeId={activeSessionId}
            onSwitch={chat.switchSession}
            onNew={chat.newSession}
            onRename={chat.renameSession}
            onDelete={chat.deleteSession}
          />
        )}
        <span className="ml-auto flex flex-none items-center gap-1">
          {/* Not while changes are written. */}
          {chat.activity && chat.agentModels && (
            <button
              type="button"
              className="flex h-7 items-center gap-1.5 rounded-lg bg-danger-soft px-2.5 text-label font-semibold text-danger"
              onClick={() => {
                chat.cancelTurn();
                // Else the focus would go to the button beside this one, which hides the chat.
                scroll.ref.current?.focus();
              }}
            >
              <Square aria-hidden className="size-3 fill-current" />
              {text('Stop')}
            </button>
          )}
          {headerActions}
        </span>
      </header>
      <div ref={scroll.ref} tabIndex={-1} className="min-h-0 flex-1 overflow-y-auto p-3" onScroll={scroll.onScroll}>
        {isWaiting ? (
          <MessageListSkeleton messages label={t('code.loadingChatHistory')} />
        ) : isEmpty && chat.agentModels ? (
          <EmptyState
            layout="stage"
            icon={<MessagesSquare />}
            description={text(
              'Ask about your code, or say what should change. Nothing is written before you approve it.',
            )}
          />
        ) : (
          <ChatMessageList
            messages={messages}
            busy={busy && !streaming}
            streaming={streaming}
            onChoose={chat.chooseOption}
            onOpenFile={panel.onOpenFile}
            onCurationSubmit={(...answers) => void chat.submitCuration(...answers)}
            onPatchChangeDecision={panel.onPatchChangeDecision}
            onReviewPatch={onReviewPatch}
          />
        )}
      </div>
      {scroll.detached && (
        <button
          type="button"
          // With room of its own: nothing that is said, or can be approved, lies below it.
          className="mx-auto my-1 flex h-8 items-center gap-1.5 rounded-full border border-line bg-surface-raised px-3 text-label font-semibold shadow-card"
          onClick={scroll.jumpToLatest}
        >
          <ArrowDown aria-hidden className="size-3.5" />
          {text('Jump to latest')}
        </button>
      )}
      <AgentNews key={`news ${conversation}`} messages={messages} busy={busy} />
      <footer className="flex flex-none flex-col gap-2 border-t border-line-soft p-3">
        <TurnControls chat={chat} />
        {!busy && turnState && lastQuestion && (
          <div className="flex gap-2">
            {turnState !== 'unconfirmed' && (
              <BaseButton size="sm" variant="subtle" onClick={retry}>
                {text(turnState === 'cancelled' ? 'Continue' : 'Retry')}
              </BaseButton>
            )}
            <BaseButton size="sm" variant="ghost" onClick={askToEdit}>
              {text('Edit and resend')}
            </BaseButton>
          </div>
        )}
        {/* Hidden while the history loads, but in the layout: nothing shifts afterwards. */}
        <div style={{ visibility: isWaiting ? 'hidden' : undefined }}>
          <ChatComposer
            key={isWaiting ? 'waiting' : conversation}
            conversation={isWaiting ? undefined : conversation}
            fullWidth
            variant="code"
            placeholder={t('code.askAgent')}
            busy={busy}
            draftRequest={draftRequest}
            referenceCandidates={panel.referenceCandidates}
            resolveCodeReference={panel.resolveCodeReference}
            onSendInput={sendInput}
          />
        </div>
      </footer>
      <ConfirmDialog
        open={isReplacing}
        title={text('Replace what you have written?')}
        message={text('Your last question takes its place in the message box.')}
        confirmLabel={text('Replace')}
        onConfirm={editAgain}
        onCancel={() => setIsReplacing(false)}
      />
    </section>
  );
}

/** How the agent works, and what it does now: on one line, so that nothing jumps when a turn begins. */
function TurnControls({ chat }: Pick<CodeChatPanelProps, 'chat'>) {
  const { t } = useTranslation();
  const text = useUiText();
  const { busy, agentModels: models, streaming } = chat;
  const status = busy && (
    <span role="status" className="ml-auto flex min-w-0 items-center gap-2 text-label text-muted">
      <Spinner size={14} label="" />
      <span className="truncate">{text(chat.activity ?? (streaming ? 'Writing response' : 'Running'))}</span>
    </span>
  );
  if (!models) return status;
  const efforts = models.find(({ id }) => id === chat.model)?.efforts ?? [];
  return (
    <>
      <div className="flex min-h-8 items-center gap-2">
        {/* biome-ignore lint/a11y/useSemanticElements: not a form's fieldset. */}
        <div role="group" aria-label={t('code.agentModeAria')} className="quorvel-segments flex-none">
          {(['agent', 'ask'] as const).map((mode) => (
            <button
              key={mode}
              type="button"
              aria-pressed={mode === chat.agentMode}
              disabled={busy}
              onClick={() => chat.setAgentMode(mode)}
            >
              {mode === 'agent' ? 'Agent' : 'Ask'}
            </button>
          ))}
        </div>
        {status}
      </div>
      <div className="grid grid-cols-[3fr_2fr] gap-1">
        <ToolbarSelect
          ariaLabel={t('code.agentModelAria')}
          options={models.map(({ id, label }) => ({ value: id, label }))}
          value={chat.model}
          placeholder={text(chat.isReadingModels ? 'Loading...' : 'No models available')}
          disabled={busy || models.length === 0}
          reverse
          onChange={chat.setModel}
        />
        <ToolbarSelect
          ariaLabel={t('code.reasoningEffortAria')}
          options={efforts}
          value={chat.effort}
          placeholder={chat.effort}
          disabled={busy || efforts.length === 0}
          reverse
          onChange={chat.setEffort}
        />
      </div>
    </>
  );
}
