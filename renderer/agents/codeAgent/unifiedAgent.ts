// The code agent of the service, as the code chat uses it. A turn is asked for once, and everything after that comes as
// events; each turn ends with exactly one outcome, whoever is looking at it then.
import type { ComposerMessage } from '../composer/buildComposerMessage';
import type { RollingSummary } from '../sessions/chatSession';
import type { PatchDelta } from './agentPatch';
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

export interface CompletedOutcome {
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
  /** `code` "EVENT_REPLAY_RESET": the service no longer knows what happened in the turn. */
  | { status: 'error'; text: string; code?: string }
  | { status: 'cancelled'; text: string };

/** What a view wants to hear of a turn while it runs. */
export interface AgentTurnView {
  onText?(text: string): void;
  onPatchDelta?(delta: PatchDelta): void;
}

/** A view that comes to a turn later than its request. */
export interface AgentSessionView extends AgentTurnView {
  onOutcome?(outcome: AgentOutcome): void;
  /** Answers what the agent asks in a turn that an earlier run of the application began. */
  sourceResolver?: SourceResolver;
}

/** `contextManifest` says which versions `context` holds. */
export interface AgentTurnInput extends AgentTurnView {
  sessionId: string;
  localProjectId: string;
  pluginType: string;
  legacyChannelId?: string;
  model: string;
  reasoningEffort: string;
  mode: AgentMode;
  contextManifest: object;
  context: object;
  /** The id of the user's message. */
  messageId: string;
  input: ComposerMessage;
  sourceResolver: SourceResolver;
}

export interface ContinuedInteraction extends AgentTurnView {
  sessionId: string;
  interactionId: string;
  input: AgentCurationAnswers;
  sourceResolver: SourceResolver;
}

/** How far a turn has come. */
export interface AgentSessionSnapshot {
  phase: AgentPhase;
  text: string;
  patchDeltas: PatchDelta[];
  /** The last one that the turn gave out. */
  outcome?: AgentOutcome;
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

export interface UnifiedAgent {
  /** Those of the last refresh. */
  getModelOptions(): AgentModelOption[];
  refreshModelOptions(): Promise<AgentModelOption[]>;
  /**
   * Listens to the service for as long as a workbench is open. Once it resolves, a turn that the application was closed in
   * is there again: attach to its session then.
   */
  enterEditor(scope: EditorScope): Promise<void>;
  leaveEditor(): Promise<void>;
  /** Fails only when there is no model to ask; everything else is an outcome. Ends the session's turn before. */
  runTurn(turn: AgentTurnInput): Promise<AgentOutcome>;
  /** Answers the questions that the session's turn waits with. */
  continueInteraction(answers: ContinuedInteraction): Promise<AgentOutcome>;
  /** Hands the session's turn to a view, or the outcome that nobody has seen yet; null when there is neither. */
  attachSession(sessionId: string, view: AgentSessionView): (AgentSessionSnapshot & { detach(): void }) | null;
  detachSession(sessionId: string): void;
  /** Ends the turn here; the service isn't told. */
  cancel(sessionId: string): void;
  summarize(
    request: Omit<SummaryRequest, 'requestId'> & { requestId?: string; onText?(text: string): void },
  ): Promise<SummaryResult>;
}
