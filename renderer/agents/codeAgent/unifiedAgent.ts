// The code agent of the service, as the code chat uses it. A turn is asked for once, and everything after that comes as
// events, whoever is looking; it ends with exactly one outcome.
import type { ComposerMessage } from '../composer/buildComposerMessage';
import type { StreamingPatch } from '../sessions/chatMessage';
import type { RollingSummary } from '../sessions/chatSession';
import type { AgentCurationAnswers, AgentMode, AgentModelOption, SummaryRequest } from './agentRequests';
import type { SourceResolver } from './codeQueries';
import type { AgentAnswer, AgentSettlement, CurationRequestItem } from './responseItems';

/** "terminal": the turn has its final outcome. */
export type AgentPhase = 'running' | 'waiting_curation' | 'waiting_patch' | 'terminal';

/** The user has to answer before the turn goes on. */
export interface CurationOutcome {
  status: 'needs_curation';
  text: string;
  request: CurationRequestItem;
  taskId: string;
  operationId: string | null;
}

interface CompletedOutcome {
  status: 'completed';
  text: string;
  summary: string;
  answer: AgentAnswer;
  settlement?: AgentSettlement;
  operationId: string | null;
}

export type AgentOutcome =
  | CurationOutcome
  | CompletedOutcome
  /** No reply has come, nor any word of the turn. It may have been taken, and paid for; another outcome can still follow. */
  | { status: 'unconfirmed' }
  /**
   * `code` "EVENT_REPLAY_RESET": the service no longer knows what happened in the turn. `isUnasked`: there was no model that
   * could have been asked.
   */
  | { status: 'error'; text: string; code?: string; isUnasked?: boolean }
  | { status: 'cancelled'; text: string };

/** Whoever has begun a turn, or resumes it after a restart, hears of it until its end. */
export interface TurnListener {
  /** Answers what the agent asks of the project. */
  sourceResolver: SourceResolver;
  /** The answer as far as it is written. */
  onProgress(text: string, patch?: StreamingPatch): void;
  /** Resolves once the outcome is kept: until then the next start is told it again. */
  onOutcome(outcome: AgentOutcome): Promise<unknown>;
}

/** `contextManifest` says which versions `context` holds. */
export interface AgentTurnInput {
  sessionId: string;
  localProjectId: string;
  pluginType: string;
  model: string;
  reasoningEffort: string;
  mode: AgentMode;
  contextManifest: object;
  context: object;
  /** The id of the user's message. */
  messageId: string;
  input: ComposerMessage;
}

export interface ContinuedInteraction {
  sessionId: string;
  interactionId: string;
  /** The id of the message with the questions. */
  messageId: string;
  input: AgentCurationAnswers;
}

export interface SummaryResult extends RollingSummary {
  /** The revision that the summary was built on; it replaces no other. */
  baseRevision: number;
}

/** The folder that a code workbench shows. */
export interface EditorScope {
  localProjectId: string;
  pluginType: string;
  legacyChannelId?: string;
}

/** A turn that the application was closed in. */
export interface EarlierTurn {
  sessionId: string;
  /** What it answers. Earlier versions didn't write it down. */
  messageId?: string;
  /** The user has to answer first. */
  isWaiting: boolean;
}

export interface TurnTaker {
  listener: TurnListener;
  /** The questions that it waits with: send the answers again, since they may not have left. */
  isAnswered?: boolean;
  /** People were told before that nobody knows of it. */
  isDoubtful?: boolean;
}

/** What the record of a folder's turns says. */
interface KnownTurns {
  /** Another account's too. */
  turns: readonly Pick<EarlierTurn, 'sessionId' | 'messageId'>[];
  /** The record can't be read any more: any message may have had a turn. */
  isDamaged: boolean;
}

export interface EditorListener {
  /** Called for every turn that the application was closed in. null when nobody waits for it. */
  resume(turn: EarlierTurn): TurnTaker | null;
  /** Called when all were resumed, and before anything is heard of them. */
  onKnown(known: KnownTurns): void;
}

export interface UnifiedAgent {
  /** The options of the last refresh. */
  getModelOptions(): AgentModelOption[];
  refreshModelOptions(): Promise<AgentModelOption[]>;
  /**
   * Listens to the service until `leaveEditor`. Fails when it can't, or when nobody knows which turns there were; then there
   * is nothing to leave.
   */
  enterEditor(scope: EditorScope, listener: EditorListener): Promise<void>;
  leaveEditor(): Promise<void>;
  /** Ends the session's turn before. */
  runTurn(turn: AgentTurnInput, listener: TurnListener): void;
  /** Answers the questions that the session's turn waits with. */
  continueInteraction(answers: ContinuedInteraction, listener: TurnListener): void;
  /** Ends the session's turns here; the service isn't told. */
  cancel(sessionId: string): void;
  summarize(
    request: Omit<SummaryRequest, 'requestId'> & { requestId?: string; onText?(text: string): void },
  ): Promise<SummaryResult>;
}
