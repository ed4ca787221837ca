import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { failureMessage } from '../../../core/api/failureMessage';
import { useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { useScopedGeneration } from '../../../plugins/workspace-kit/useScopedGeneration';
import { useSourceText, useUiText } from '../../../text';
import { attachmentLabel, isImageFile } from '../../composer/attachments';
import type { ComposerMessage } from '../../composer/buildComposerMessage';
import { contentAsText } from '../../composer/contentItems';
import { giveBack, keptDraft } from '../../composer/keptDrafts';
import type { CurationFormAnswer } from '../../messages/CurationPromptForm';
import type {
  AssistantTextMessage,
  ChatMessage,
  CurationMessage,
  MessageAttachment,
  UserMessage,
} from '../../sessions/chatMessage';
import type { ChatContext } from '../../sessions/chatSession';
import { pendingCurationOf } from '../pendingCuration';
import type { PlanModelSelection, PlanningState, PlanTurnListener, PlanTurnResult } from '../planningAgent';
import { isFromHistory } from './mergePlanningMessages';
import { activeSessionOf, planningSessions, turnScopeOf } from './planningScope';
import { RunningTurn, reopenQuestions, runningTurnsOf, type TurnEnd, withTurnId } from './runningTurn';
import type { usePlanningDocuments } from './usePlanningDocuments';
import type { usePlanningHistory } from './usePlanningHistory';

interface PlanningTurns {
  channelName: string;
  context: ChatContext | undefined;
  selection: PlanModelSelection | undefined;
  history: ReturnType<typeof usePlanningHistory>;
  documents: ReturnType<typeof usePlanningDocuments>;
  /** Gets back what the service never got. */
  onUnsent: (text: string) => void;
}

/** What a user says, and how the agent is told. */
interface Said {
  text: string;
  attachments?: MessageAttachment[];
  /** Marks what it answers. */
  change?: (message: ChatMessage) => ChatMessage;
  questionsId?: string;
  draft?: string;
  start(listener: PlanTurnListener): Promise<PlanTurnResult>;
}

/** The answer while it comes in. */
interface WrittenAnswer {
  id: string;
  text: string;
  turnId?: number;
  /** The next frame that shows it. */
  frame: number;
}
const NO_ANSWER: WrittenAnswer = { id: '', text: '', frame: 0 };

const answerText = ({ free_text, selected_labels }: CurationFormAnswer) => free_text || selected_labels.join(', ');

/** Sends what the user says to the planning agent, one turn at a time, and shows the answer while it is written. */
export function usePlanningTurns({ channelName, context, selection, history, documents, onUnsent }: PlanningTurns) {
  const { planningAgent: agent, chatSessions } = useServices();
  const ui = useUiText();
  const source = useSourceText();
  const scope = turnScopeOf(context);
  const turns = runningTurnsOf(agent);
  const state = useRef<PlanningState | null>(null);
  const ids = useRef(0);
  const newMessageId = () => {
    ids.current += 1;
    return `cm_${crypto.randomUUID()}_${ids.current}`;
  };

  const [answer, setAnswer] = useState<AssistantTextMessage | null>(null);
  const writing = useRef<WrittenAnswer>({ ...NO_ANSWER });
  const dropAnswer = () => {
    cancelAnimationFrame(writing.current.frame);
    writing.current = { ...NO_ANSWER };
    setAnswer(null);
  };
  const addText = (text: string) => {
    const { current } = writing;
    current.id ||= newMessageId();
    current.text += text;
    current.frame ||= requestAnimationFrame(() => {
      current.frame = 0;
      const { id, text: written, turnId: workChannelMessageId } = current;
      setAnswer({ id, role: 'assistant', kind: 'text', text: written, workChannelMessageId });
    });
  };
  useEffect(() => () => cancelAnimationFrame(writing.current.frame), []);

  const finish = (end: TurnEnd, turn: RunningTurn) => {
    turns.delete(scope);
    const { result } = end;
    if (result) state.current = result.state;
    const isAsked = result?.state.pendingCuration !== undefined;
    if (!result) documents.failDocumentStream();
    else if (!isAsked) documents.completeDocumentStream(result.documents);
    history.setMessages(end.putInto);
    history.saveMessages();
    dropAnswer();
    if (end.unsent) onUnsent(end.unsent);
    // The offline agent keeps nothing that could be read again.
    if (!context || isAsked || !agent.listConversations) return;
    void documents.readNewDocuments(turn.isTakenUp ? 'unseen' : 'seen');
    void history.refreshHistory();
  };
  const generation = useScopedGeneration<RunningTurn, TurnEnd>({
    scope,
    request: (turn, isCurrent) => {
      turn.watch({
        isCurrent,
        onAccepted: (turnId) => {
          writing.current.turnId = turnId;
          history.setMessages((messages) => withTurnId(messages, turn.userMessageId, turnId));
          history.saveMessages();
        },
        onText: addText,
        onDocument: documents.onDocument,
      });
      return turn.end;
    },
    accepted: finish,
  });

  /** The project keeps what came of a turn that nobody has waited for. */
  const keepUnseen = async (turn: RunningTurn): Promise<void> => {
    const { accountId } = SessionStore.getState();
    const end = await turn.end;
    // Another account may have the project now. The turn waits for its own to come back.
    if (!context || turn.isWatched || SessionStore.getState().accountId !== accountId) return;
    if (end.unsent) giveBack(scope, end.unsent);
    const session = activeSessionOf(await chatSessions.load(context));
    const { title = channelName, createdAt = new Date().toISOString(), messages = [] } = session ?? {};
    await chatSessions.save(context, planningSessions(context, { title, createdAt, messages: end.putInto(messages) }));
    await documents.saveNewVersions();
  };

  const begin = (request: Omit<ConstructorParameters<typeof RunningTurn>[0], 'newMessageId' | 'describeFailure'>) => {
    const turn = new RunningTurn({
      ...request,
      newMessageId,
      describeFailure: (error) => {
        const failed = ui('Something went wrong with this turn');
        const message = failureMessage(error);
        return error instanceof Error && message ? `${failed}: ${ui(source(message))}` : `${failed}.`;
      },
    });
    turns.set(scope, turn);
    keepUnseen(turn).catch((error: unknown) => console.warn('Could not keep the answer of a planning turn.', error));
    generation.generate(turn);
  };
  const say = ({ text, attachments, change = (message) => message, questionsId, draft, start }: Said) => {
    const message: UserMessage = {
      id: newMessageId(),
      role: 'user',
      kind: 'text',
      text,
      ...(attachments && attachments.length > 0 && { attachments }),
    };
    history.setMessages((messages) => [...messages.map(change), message]);
    history.saveMessages();
    begin({ userMessageId: message.id, questionsId, draft, start });
  };
  const isBlocked = () => history.historyBlocked || generation.isBusy();
  const currentState = () => (state.current ??= agent.createInitialState());
  const lastTurnId = () => Math.max(0, ...history.messages.map(({ workChannelMessageId = 0 }) => workChannelMessageId));
  const prompt =
    (text: string, files: readonly File[] = []) =>
    (listener: PlanTurnListener) =>
      agent.processTurn({
        ...listener,
        channelName,
        context,
        state: currentState(),
        lastTurnId: lastTurnId(),
        text,
        files,
        selection,
      });

  /** The application was closed before the service got this. */
  const takeBack = (unsent: UserMessage, before: ChatMessage | undefined) => {
    const isAnswer = before?.kind === 'curation' && before.answers !== undefined;
    // What has been written since comes first.
    if (!isAnswer && keptDraft(scope)) return;
    history.setMessages((messages) => reopenQuestions(messages, isAnswer ? before.id : undefined, unsent.id));
    history.saveMessages();
    if (!isAnswer) onUnsent(unsent.text);
  };
  const resume = useEffectEvent(() => {
    if (generation.isBusy()) return;
    const turn = turns.get(scope);
    if (turn) return generation.generate(turn);
    const last = history.messages.at(-1);
    const turnId = last?.workChannelMessageId;
    if (last?.role !== 'user' || !history.historyPages) return;
    if (turnId === undefined) return takeBack(last, history.messages.at(-2));
    // The service has the last message, and no answer to it: the agent is still at work, or has asked something.
    if (!isFromHistory(last) || !agent.followTurn) return;
    const follow = agent.followTurn.bind(agent);
    begin({
      userMessageId: last.id,
      isTakenUp: true,
      start: (listener) => follow({ ...listener, channelName, context, state: currentState() }, turnId),
    });
  });
  // What was said before the turn has to stand there first.
  const isShown = history.hydrated && history.historyPages > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn of this run needn't wait for the service's history.
  useEffect(() => {
    if (history.hydrated) resume();
  }, [history.hydrated, isShown]);

  return {
    /** The answer as far as it is written. */
    answer,
    busy: generation.isGenerating,
    streaming: answer !== null,

    sendPrompt(written: string) {
      const text = written.trim();
      if (text && !isBlocked()) say({ text, draft: text, start: prompt(text) });
    },
    sendPromptInput({ content, pendingFiles }: ComposerMessage) {
      if (isBlocked()) return;
      const text = contentAsText(content);
      const attachments = pendingFiles.map((file) => ({
        label: attachmentLabel(file),
        kind: isImageFile(file) ? ('image' as const) : ('file' as const),
      }));
      say({
        text: text || source('첨부 파일을 참고해 주세요.'),
        attachments,
        draft: text,
        start: prompt(text, pendingFiles),
      });
    },
    chooseOption(messageId: string, choiceId: string) {
      const question = history.messages.find(({ id }) => id === messageId);
      if (isBlocked() || question?.kind !== 'choices' || question.answeredChoiceId !== undefined) return;
      const text = question.choices.find(({ id }) => id === choiceId)?.label ?? choiceId;
      const change = (message: ChatMessage) =>
        message.id === messageId ? { ...question, answeredChoiceId: choiceId } : message;
      say({ text, change, start: prompt(text) });
    },
    submitCuration(messageId: string, answers: CurationFormAnswer[]) {
      const questions = history.messages.find(({ id }) => id === messageId);
      if (isBlocked() || questions?.kind !== 'curation' || questions.answers) return;
      const pendingCuration = pendingCurationOf(questions) ?? currentState().pendingCuration;
      say({
        text: answers.map(answerText).filter(Boolean).join('\n'),
        questionsId: messageId,
        change: (message) => (message.id === messageId ? answered(questions, answers) : message),
        start: (listener) =>
          agent.continueCuration({
            ...listener,
            channelName,
            context,
            state: { ...currentState(), pendingCuration },
            lastTurnId: lastTurnId(),
            answers: answers.map(({ prompt_id, selected_ids, free_text, custom_input_id }) => ({
              questionId: prompt_id,
              selectedOptionIds: selected_ids,
              ...(free_text && { freeText: free_text }),
              ...(custom_input_id && { customInputId: custom_input_id }),
            })),
          }),
      });
    },
  };
}

const answered = (questions: CurationMessage, answers: readonly CurationFormAnswer[]): CurationMessage => ({
  ...questions,
  answers: Object.fromEntries(
    answers.map(({ prompt_id, selected_ids, free_text }) => [
      prompt_id,
      { selectedIds: selected_ids, ...(free_text && { freeText: free_text }) },
    ]),
  ),
});
