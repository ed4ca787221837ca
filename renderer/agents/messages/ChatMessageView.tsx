/*
 * Draws one message and turns what people do with it into calls that carry its id where the action
 * asks for one. A user's message gets its references and attachments as chips; an assistant's gets
 * its text in the bubble and, below it, whatever its `kind` asks for. The code here holds no
 * state: choices and decisions go out through the actions and show once a new message comes in.
 * The view is memoised, so the actions must keep their identity between renders, or the message is
 * drawn again each time.
 */
import { memo, type ReactNode } from 'react';
import { useUiText } from '../../text';
import { ChoiceQuestion } from '../../ui/ChoiceQuestion';
import { ContextChip } from '../composer/ContextChip';
import { codeReferenceLabel } from '../composer/codeReferences';
import type {
  ChatFile,
  ChatMessage,
  ChoicesMessage,
  EditsMessage,
  StreamingPatch,
  UserMessage,
} from '../sessions/chatMessage';
import { ChatBubble } from './ChatBubble';
import { ChatFileCard } from './ChatFileCard';
import { type CurationFormAnswer, CurationPromptForm } from './CurationPromptForm';
import { attachmentKind } from './chatFiles';
import { DiffText } from './DiffText';
import { MarkdownMessageText } from './MarkdownMessageText';
import { EditedPath } from './messageBadges';
import { PatchApprovalCard } from './PatchApprovalCard';

/** What people can do with messages. The caller writes the outcome into the records. */
export interface MessageActions {
  /** In place of a download by the browser. */
  onDownloadFile?: (file: ChatFile) => unknown;
  /** Without it nothing can be chosen yet. */
  onChoose?: (messageId: string, choiceId: string) => void;
  /** Without it edited files can't be opened. */
  onOpenFile?: (fileId: string) => void;
  /** Without it answers can be given, but not sent yet. */
  onCurationSubmit?: (messageId: string, answers: CurationFormAnswer[]) => void;
  onPatchDecision?: (messageId: string, approved: boolean) => void;
  /**
   * `changeIndex` is the position among the message's changes, from 0.
   */
  onPatchChangeDecision?: (messageId: string, changeIndex: number, approved: boolean) => void;
  /** Without it changes can't be compared. */
  onReviewPatch?: (messageId: string, changeIndex: number) => void;
}

interface ChatMessageViewProps extends MessageActions {
  /**
   * Compared by identity: a change needs a new object, as one written into the old object alone
   * causes no new drawing.
   */
  message: ChatMessage;
  /** More of its text is on its way. */
  growing?: boolean;
  /** Its questions can't be answered. */
  closed?: boolean;
}

/** One message, memoised. */
export const ChatMessageView = memo(({ message, growing, closed, ...actions }: ChatMessageViewProps) => {
  // Returns early so that the compiler knows the rest as assistant messages, which `MessageExtra`
  // needs.
  if (message.role === 'user') {
    return (
      <ChatBubble author="user" chips={<SentContext {...message} />}>
        {message.text && <MarkdownMessageText text={message.text} />}
      </ChatBubble>
    );
  }
  // An empty text gives the bubble no children, so the bubble is left out while the extra still
  // shows.
  return (
    <ChatBubble author="assistant" extra={<MessageExtra message={message} closed={closed} {...actions} />}>
      {message.text && <MarkdownMessageText text={message.text} growing={growing} />}
    </ChatBubble>
  );
});

function SentContext({ references = [], attachments = [] }: UserMessage): ReactNode {
  // The caller passes this element as chips in any case, so an empty row has to be prevented here.
  if (references.length + attachments.length === 0) return null;
  return (
    <div className="flex flex-wrap justify-end gap-1.5">
      {references.map((reference, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: what was sent doesn't change.
        <ContextChip key={index} kind="code" label={codeReferenceLabel(reference)} title={reference.path} />
      ))}
      {attachments.map((attachment, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: what was sent doesn't change.
        <ContextChip key={index} kind={attachmentKind(attachment)} label={attachment.label} />
      ))}
    </div>
  );
}

type AssistantMessage = Exclude<ChatMessage, UserMessage>;

function MessageExtra({
  message,
  closed,
  onCurationSubmit,
  ...actions
}: MessageActions & Pick<ChatMessageViewProps, 'closed'> & { message: AssistantMessage }): ReactNode {
  switch (message.kind) {
    case 'text':
      return message.streamingPatch && <StreamingPatchPreview patch={message.streamingPatch} />;
    case 'choices':
      return <Choices message={message} onChoose={actions.onChoose} />;
    case 'files':
      return message.files.map((file) => (
        <ChatFileCard key={file.id} file={file} onDownload={actions.onDownloadFile} />
      ));
    case 'curation':
      // The form gets a handler only if there is one to call, so a missing action reaches it as
      // undefined. The message's id is added here, because the form hands over answers alone.
      return (
        <CurationPromptForm
          park={message.park}
          answers={message.answers}
          disabled={closed}
          onSubmit={onCurationSubmit && ((answers) => onCurationSubmit(message.id, answers))}
        />
      );
    case 'patchApproval':
      return (
        <PatchApprovalCard
          message={message}
          onDecide={actions.onPatchDecision}
          onChangeDecide={actions.onPatchChangeDecision}
          onReviewPatch={actions.onReviewPatch}
        />
      );
    case 'edits':
      return <Edits edits={message.edits} onOpenFile={actions.onOpenFile} />;
  }
}

/** Changes of code while the agent writes them. */
function StreamingPatchPreview({ patch: { changes } }: { patch: StreamingPatch }) {
  const text = useUiText();
  // A patch may have no changes yet; a heading over nothing would be drawn otherwise.
  if (changes.length === 0) return null;
  // The key is the change's own index, so a diff that gets longer keeps its element, and with it
  // whether somebody has folded it. Titles count from 1: index 0 is "Change 1".
  return (
    <section
      aria-label={text('Streaming code changes')}
      className="w-full overflow-hidden rounded-xl border border-line bg-surface"
    >
      <h4 className="px-3 py-2 text-label font-semibold">{text('Code changes')}</h4>
      {changes.map(({ changeIndex, text: diff }) => (
        <details key={changeIndex} open className="border-t border-line-soft">
          <summary className="px-3 py-1.5 text-caption font-semibold text-muted hover:text-ink">
            {text('Change')} {changeIndex + 1}
          </summary>
          <DiffText diff={diff} />
        </details>
      ))}
    </section>
  );
}

function Choices({ message, onChoose }: { message: ChoicesMessage } & Pick<MessageActions, 'onChoose'>) {
  const text = useUiText();
  const { id, choices, answeredChoiceId } = message;
  const isAnswered = answeredChoiceId !== undefined;
  // An answered question is read-only and shows its choice; one without a handler is disabled. Of
  // a new answer just the first id counts, and an answer without one is ignored: choosing a in
  // message m1 calls `onChoose` with m1 and a.
  return (
    <ChoiceQuestion
      question={text('Choices')}
      choices={choices}
      readOnly={isAnswered}
      disabled={!onChoose}
      answer={{ selectedIds: isAnswered ? [answeredChoiceId] : [], freeText: '' }}
      onChange={({ selectedIds: [chosen] }) => chosen !== undefined && onChoose?.(id, chosen)}
    />
  );
}

function Edits({ edits, onOpenFile }: Pick<EditsMessage, 'edits'> & Pick<MessageActions, 'onOpenFile'>) {
  const text = useUiText();
  // The key joins id and path, so that two edits of one file under different paths stay apart.
  // Without `onOpenFile` the button is left out rather than disabled.
  return (
    <ul className="quorvel-patch">
      {edits.map(({ fileId, path, action }) => (
        <li key={`${fileId} ${path}`}>
          <EditedPath action={action} path={path} />
          {onOpenFile && (
            <button type="button" onClick={() => onOpenFile(fileId)} className="quorvel-patch__link ml-auto">
              {text('Open')}
            </button>
          )}
        </li>
      ))}
    </ul>
  );
}
