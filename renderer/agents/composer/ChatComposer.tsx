// The composer of every conversation with an agent: a text, and the files, lines of code and links that go with it.
import { memo, useEffect, useEffectEvent, useRef, useState } from 'react';
import { classNames, failureText } from '../../ui';
import { buildComposerMessage, type ComposerDraft, type ComposerMessage } from './buildComposerMessage';
import { ComposerActionBar } from './ComposerActionBar';
import { ComposerContextChips } from './ComposerContextChips';
import type { ComposerVariant } from './ComposerLayout';
import { ComposerTextArea } from './ComposerTextArea';
import type { CodeReference } from './codeReferences';
import { type KeptDraft, keepDraft, keptDraft, sendDraft, takeBackDrafts } from './keptDrafts';
import { useComposerAttachments } from './useComposerAttachments';
import { type DraftRequest, useComposerInput } from './useComposerInput';

interface ChatComposerProps {
  /** What isn't sent is kept under this name, and there again for the next composer that has it. */
  conversation?: string;
  /** Each new record puts its text into the composer, with what goes with it. */
  draftRequest?: DraftRequest;
  /** Gets the text alone. */
  onSend?: (text: string) => void;
  /** Gets everything, and is used instead where it is given. */
  onSendInput?: (message: ComposerMessage) => unknown;
  /** Links stay in the text, for an agent that gets nothing else. */
  keepsLinks?: boolean;
  /** Files that "@" offers. */
  referenceCandidates?: readonly { path: string }[];
  resolveCodeReference?: ComposerDraft['resolveCodeReference'];
  /** Given where the caller keeps the chips of code. */
  pendingCodeReferences?: readonly CodeReference[];
  onPendingCodeReferencesChange?: (references: CodeReference[]) => void;
  /** The agent is working, and takes no message. */
  busy: boolean;
  placeholder?: string;
  fullWidth?: boolean;
  variant?: ComposerVariant;
}

const NO_CANDIDATES: readonly { path: string }[] = [];

/** Memoised: not rendered again with each word of an answer. */
export const ChatComposer = memo(function ChatComposer({
  conversation,
  draftRequest,
  onSend,
  onSendInput,
  keepsLinks = false,
  referenceCandidates = NO_CANDIDATES,
  resolveCodeReference,
  pendingCodeReferences,
  onPendingCodeReferencesChange,
  busy,
  placeholder = 'Send a message…',
  fullWidth = false,
  variant = 'planning',
}: ChatComposerProps) {
  const [kept] = useState(() => (conversation === undefined ? null : keptDraft(conversation)));
  const context = useComposerAttachments({ kept, pendingCodeReferences, onPendingCodeReferencesChange });
  const { attachments, codeReferences, externalUrls, error, hasContext, clearError, setError } = context;
  const input = useComposerInput({
    ...context,
    keptText: kept?.text,
    draftRequest,
    liftsLinks: onSendInput !== undefined && !keepsLinks,
    referenceCandidates,
  });
  const { draft, textAreaRef, suggestionOptionRefs, suggestions, activeSuggestionIndex, insertSuggestion } = input;
  useEffect(() => {
    if (conversation === undefined) return;
    keepDraft(conversation, { text: draft, attachments, codeReferences, externalUrls });
  }, [conversation, draft, attachments, codeReferences, externalUrls]);
  const takeBack = useEffectEvent((draft: KeptDraft) => {
    input.replace(draft.text);
    context.replace(draft);
  });
  useEffect(
    () => (conversation === undefined ? undefined : takeBackDrafts(conversation, (draft) => takeBack(draft))),
    [conversation],
  );
  const isUnderWay = useRef(false);
  const [isSending, setIsSending] = useState(false);
  const canSend = (draft.trim() !== '' || hasContext) && !busy && !isSending;

  /** Resolves once what was sent is stored. */
  const clear = async (taken?: unknown) => {
    input.reset(draft);
    context.reset();
    await (conversation === undefined ? taken : sendDraft(conversation, taken));
  };
  const sendInput = async (give: (message: ComposerMessage) => unknown) => {
    isUnderWay.current = true;
    setIsSending(true);
    try {
      const files = attachments.map(({ file }) => file);
      const sent = { draft, codeReferences, attachments: files, externalUrls, resolveCodeReference };
      await clear(give(await buildComposerMessage(sent)));
    } catch (failure) {
      setError(failureText(failure));
    } finally {
      isUnderWay.current = false;
      setIsSending(false);
    }
  };
  const send = () => {
    if (!canSend || isUnderWay.current) return;
    clearError();
    // The button is disabled now, and would lose the focus: people go on with their next message.
    textAreaRef.current?.focus();
    if (onSendInput) {
      void sendInput(onSendInput);
      return;
    }
    onSend?.(draft);
    void clear();
  };

  return (
    <div className={classNames('flex w-full min-w-0 flex-col gap-2', !fullWidth && 'max-w-[820px]')}>
      <ComposerContextChips {...context} />
      <ComposerActionBar variant={variant} error={error} canSend={canSend} onSend={send} addFiles={context.addFiles}>
        <ComposerTextArea
          ref={textAreaRef}
          value={draft}
          placeholder={placeholder}
          onChange={input.onChange}
          onSelect={input.onSelect}
          onPaste={input.onPaste}
          onKeyDown={(event) => input.onKeyDown(event, send)}
          {...{ suggestions, activeSuggestionIndex, suggestionOptionRefs, insertSuggestion }}
        />
      </ComposerActionBar>
    </div>
  );
});
