// The code chat of one plugin in one project. What people ask for goes on whoever looks: each turn is brought to its end,
// and its answer is kept in the project. Screens read the stores and pass on what people do.
import { createStore } from 'zustand';
import type { AgentMode } from '../../agents/codeAgent/agentRequests';
import type { CodeAgent } from '../../agents/codeAgent/codeAgent';
import type { UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import type { ComposerMessage } from '../../agents/composer/buildComposerMessage';
import type { CurationFormAnswer } from '../../agents/messages/CurationPromptForm';
import { type ChatContext, type ChatSessionStore, chatScopeKey } from '../../agents/sessions/chatSession';
import { AccountPlaces } from '../../core/accountPlaces';
import type { AppServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import { engineProfileOf } from '../model/engineProfile';
import type { SourceBundle } from '../model/sourceBundle';
import { type AgentQuestion, AgentTurns } from './agentTurns';
import { ChatHistory } from './chatHistory';
import { chatTitleFrom, hasNoTitleYet, userMessage, withAnswers } from './chatRecords';
import { OfflineTurns, type WriteAgentFile } from './offlineTurns';
import { PatchDecisions } from './patchDecisions';
import { RunningTurns, turnOf } from './runningTurns';

const LISTEN_AGAIN_MS = 5000;

/** What the workbench lends. The agent of the service needs files on the disk. */
export interface LentWorkbench {
  files: SourceBundle | null;
  writeFile: WriteAgentFile;
}

/** Which model answers, how long it thinks, and whether it may change files. */
export interface AgentChoice {
  /** null until people have chosen. */
  model: { id: string; effort: string } | null;
  mode: AgentMode;
}

interface ChatParts {
  chatSessions: ChatSessionStore;
  /** Answers where there is no unified agent. */
  codeAgent: CodeAgent;
  unifiedCodeAgent: UnifiedAgent | null;
}

export class CodeChat {
  readonly history: ChatHistory;
  readonly turns = new RunningTurns();
  readonly patches: PatchDecisions;
  /** How the next questions are to be answered. */
  readonly choice = createStore<AgentChoice>(() => ({ model: null, mode: 'agent' }));
  /** Whether it is known which turns are under way: a question asked before would end them. */
  readonly isReady = createStore(() => false);
  /** What was sent last in each session, files and all. */
  readonly sent = new Map<string, ComposerMessage>();
  private readonly newId = messageIds();
  private readonly agentTurns: AgentTurns | null;
  private readonly offlineTurns: OfflineTurns;
  private workbench: LentWorkbench = { files: null, writeFile: () => {} };
  private views = 0;
  private account = new SessionSnapshot(SessionStore.getState);
  private isRead: Promise<void> = Promise.resolve();

  constructor(
    private readonly parts: ChatParts,
    context: ChatContext,
  ) {
    const { newId, turns: running } = this;
    const { chatSessions, codeAgent, unifiedCodeAgent } = parts;
    const { engineName } = engineProfileOf(context.pluginType);
    const history = new ChatHistory(chatSessions, context, () => codeAgent.createSession(engineName, newId));
    this.history = history;
    this.patches = new PatchDecisions(history, newId);
    const shared = { history, running, context, newId };
    this.agentTurns = unifiedCodeAgent && new AgentTurns({ ...shared, agent: unifiedCodeAgent });
    this.offlineTurns = new OfflineTurns({ ...shared, agent: codeAgent });
  }

  /** To be called by a screen that shows the chat. Returns the cleanup. */
  open(): () => void {
    if (!this.account.isCurrent()) {
      // The account is back, and its agent has yet to find out how its turns went on.
      this.account = new SessionSnapshot(SessionStore.getState);
      this.turns.clear();
      this.isReady.setState(false, true);
    }
    const running = [this.turns.state, this.patches.underWay].flatMap((work) => Object.keys(work.getState()));
    if (this.views === 0 && running.length === 0) this.isRead = this.history.read();
    this.views += 1;
    return () => {
      this.views -= 1;
    };
  }

  /** The workbench serves until another one is lent, also after people have left it. */
  lend(workbench: LentWorkbench): void {
    this.workbench = workbench;
  }

  /** Listens to the service's agent. Returns the cleanup. */
  listen(files: SourceBundle): () => void {
    this.isRead
      .then(() => files.takeBackPatch((card) => this.patches.reopen(card)))
      .catch((error: unknown) => console.warn('Could not take back a patch that was cut off.', error));
    const { agentTurns } = this;
    const { unifiedCodeAgent } = this.parts;
    if (!agentTurns || !unifiedCodeAgent) return () => {};
    const view = { isOpen: true };
    const entered = this.isRead.then(() => this.enter(agentTurns, files, view));
    return () => {
      view.isOpen = false;
      entered
        .then((isIn) => (isIn ? unifiedCodeAgent.leaveEditor() : undefined))
        .catch((error: unknown) => console.warn('Could not disconnect from the Agent event stream.', error));
    };
  }

  /** Retries until the agent is connected or the view is gone. Answers whether there is a connection to leave. */
  private async enter(turns: AgentTurns, files: SourceBundle, view: { isOpen: boolean }): Promise<boolean> {
    const setReady = () => this.isReady.setState(true, true);
    while (view.isOpen) {
      try {
        await turns.listen(files, setReady);
        return true;
      } catch (error) {
        console.warn('Could not connect to the Agent event stream.', error);
        setReady();
        await new Promise((again) => setTimeout(again, LISTEN_AGAIN_MS));
      }
    }
    return false;
  }

  isBusy(sessionId: string): boolean {
    const patches = Object.values(this.patches.underWay.getState());
    return this.turns.of(sessionId) !== undefined || patches.some((patch) => patch.sessionId === sessionId);
  }

  /** Resolves once the project has the question. Its turn goes on. */
  async send({ input, ...choice }: AgentQuestion): Promise<void> {
    const { files, writeFile } = this.workbench;
    const session = this.history.active;
    const question = userMessage(this.newId(), input);
    if (!question || this.isBusy(session.id)) return;
    this.history.changeSession(session.id, (now) => ({
      ...now,
      title: hasNoTitleYet(now) ? chatTitleFrom(question.text) : now.title,
      messages: [...now.messages, question],
    }));
    const turn = turnOf(session.id, question.id, question.text);
    const sent = { ...choice, input: { ...input, displayText: question.text } };
    if (this.agentTurns && files) void this.agentTurns.ask(turn, sent, files, this.account);
    else void this.offlineTurns.ask(turn, session, writeFile);
    await this.history.keep();
  }

  /** Gives the text to go on with; nothing when the question was answered before. */
  choose(messageId: string, choiceId: string): string | undefined {
    const { id, messages } = this.history.active;
    const question = messages.find((message) => message.id === messageId);
    if (question?.kind !== 'choices' || question.answeredChoiceId !== undefined || this.isBusy(id)) return undefined;
    this.history.put(id, { ...question, answeredChoiceId: choiceId });
    return question.choices.find((choice) => choice.id === choiceId)?.label ?? choiceId;
  }

  answerQuestions(messageId: string, answers: readonly CurationFormAnswer[]): void {
    const { files } = this.workbench;
    const { id, messages } = this.history.active;
    const questions = messages.find((message) => message.id === messageId);
    if (questions?.kind !== 'curation' || questions.answers || this.isBusy(id) || !files) return;
    const answered = withAnswers(questions, answers);
    this.history.put(id, answered);
    void this.agentTurns?.answer(id, answered, files);
  }

  async decide(messageId: string, index: number, approved: boolean): Promise<void> {
    const { files } = this.workbench;
    const sessionId = this.history.active.id;
    if (files) await this.patches.decide(files, { sessionId, messageId, index, approved });
  }

  /** Ends what the agent does in a session. */
  stop(sessionId: string): void {
    this.agentTurns?.stop(sessionId);
  }

  deleteSession(sessionId: string): void {
    this.history.deleteSession(sessionId);
    // Else its turn would go on asking for files, and cost money, for an answer that nobody sees.
    this.stop(sessionId);
  }
}

let makers = 0;

/** Makes ids that no other chat has, also after a restart. */
function messageIds(): () => string {
  const tag = `${Date.now().toString(36).slice(-4)}${makers.toString(36)}`;
  makers += 1;
  let made = 0;
  return () => {
    made += 1;
    return `cc_${tag}_${made}`;
  };
}

interface Place {
  context: ChatContext;
  services: Pick<AppServices, 'chatSessions' | 'codeAgent' | 'unifiedCodeAgent'>;
}

/** The code chats of this run of the application. They are created with the workbench, and outlive it. */
export const codeChats = new AccountPlaces<Place, CodeChat>(
  ({ context }) => chatScopeKey(context),
  ({ context, services }) => new CodeChat(services, context),
);
