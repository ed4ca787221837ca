// The agent that plans a game with the user and writes its design documents.
import type { HistoryReading } from '../../plugins/history/historyReading';
import type { AgentModel } from '../codeAgent/agentRequests';
import type { ChatMessage } from '../sessions/chatMessage';
import type { ChatContext } from '../sessions/chatSession';

/** What the caller keeps between the turns of a conversation. */
export interface PlanningState {
  /** Only the offline agent counts its questions and keeps the answers. */
  step: number;
  answers: Record<string, string>;
  /** The questions that the conversation waits with. */
  pendingCuration?: { interactionId: string; workChannelMessageId: number };
}

export interface PlanModelSelection {
  model: string;
  reasoningEffort: string;
}

export interface PlanCurationAnswer {
  questionId: string;
  selectedOptionIds: string[];
  freeText?: string;
  customInputId?: string;
}

export interface PlanningDocumentVersion {
  version: number;
  createdAt: string;
  downloadUrl: string;
  isCurrent: boolean;
  changeSummary?: string;
}

export interface PlanningDocument {
  /** The service's number as a text; a provisional id while a new document is being written. */
  id: string;
  name: string;
  markdown: string;
  version: number;
  updatedAt: string;
  downloadUrl?: string;
  versions?: PlanningDocumentVersion[];
}

/** A document while the agent writes it. */
export type PlanDocumentStreamEvent =
  | { type: 'started'; id: string; name: string; version?: number; isNewDocument: boolean }
  /** `markdown` follows what is there. */
  | { type: 'markdown_delta'; id: string; markdown: string; name?: string };

export interface PlanTurnResult {
  state: PlanningState;
  /** What the agent says; those of the service have its message's id. */
  messages: ChatMessage[];
  /** Documents that came with the answer. */
  documents?: PlanningDocument[];
  /** The user's own message on the service. */
  workChannelMessageId?: number;
}

/** A conversation that the service keeps. */
export interface PlanConversation {
  workspaceId: number;
  name: string;
  updatedAt: string;
  messageCount: number;
  preview: string;
}

export interface PlanHistoryPage {
  /** Newest first. */
  items: ChatMessage[];
  nextCursor: number | null;
  hasNext: boolean;
}

/** What a turn tells while it runs. */
export interface PlanTurnListener {
  /** The request goes out once this has settled. */
  onSend?(): Promise<void>;
  /** The service has taken the request: the user's message has this number there. */
  onAccepted?(workChannelMessageId: number): void;
  onText?(text: string): void;
  onDocument?(event: PlanDocumentStreamEvent): void;
  /** The service keeps an answer, and hasn't told that it is the last. The turn goes on: the agent may still be writing. */
  onAnswer?(result: PlanTurnResult): void;
}

export interface PlanTurn extends PlanTurnListener {
  /** The name of the conversation. */
  channelName: string;
  state: PlanningState;
  /** Without one the offline agent answers. */
  context?: ChatContext;
  /** The service's number of the last message that the user has sent before. */
  lastTurnId?: number;
}

export interface PlanPrompt extends PlanTurn {
  text: string;
  files?: readonly File[];
  /** The first model with its usual effort, unless given. */
  selection?: PlanModelSelection;
}

export interface PlanCurationReply extends PlanTurn {
  answers: readonly PlanCurationAnswer[];
}

/** What was said in a turn that is to be followed. */
export interface SaidBefore {
  text: string;
  /** The `interactionId` of the questions that it answers. */
  answered?: string;
  /** When it was sent, by the clock of the service, where that is known. */
  sentAt?: number;
  /** The application was closed before the request went out. */
  isUnsent?: boolean;
  /** Its number on the service, unless the reply was lost. */
  workChannelMessageId?: number;
}

/** The service has ended a turn without an answer. The message says why. */
export class PlanTurnFailed extends Error {
  override readonly name = 'PlanTurnFailed';
}

/** Failures are errors whose message is for the user. */
export interface PlanningAgent {
  listModels(): Promise<AgentModel[]>;
  createInitialMessages(channelName: string): ChatMessage[];
  createInitialState(): PlanningState;
  processTurn(prompt: PlanPrompt): Promise<PlanTurnResult>;
  /** Answers the questions of `state.pendingCuration`. */
  continueCuration(reply: PlanCurationReply): Promise<PlanTurnResult>;
  /**
   * Waits for the end of a turn that was begun elsewhere, or before the application was closed; null when the service has
   * never got what was said.
   */
  followTurn?(turn: PlanTurn, said: SaidBefore): Promise<PlanTurnResult | null>;
  /** Only where there is a server. */
  listConversations?(
    plugin: { projectId: string; pluginType: string },
    reading?: HistoryReading,
  ): Promise<PlanConversation[]>;
  listDocuments(context: ChatContext): Promise<PlanningDocument[]>;
  /** Reads the text of a document's version. */
  readDocumentMarkdown(url: string): Promise<string>;
  listMessages(
    context: ChatContext,
    page?: { cursor?: number | null; limit?: number; signal?: AbortSignal },
  ): Promise<PlanHistoryPage>;
  /** Fails when there is a newer version than the expected one. */
  renameDocument(context: ChatContext, id: string, expectedVersion: number, name: string): Promise<void>;
  deleteDocument(context: ChatContext, id: string, expectedVersion: number): Promise<void>;
}
