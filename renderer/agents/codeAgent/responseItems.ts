// What the code agent hands over in the middle of a turn: questions to the application or to the user, and its answer.
import type { AgentPatch } from './agentPatch';
import type { CodeQuery, HistoryQuery } from './codeQueries';

/** How the service came to this item. */
export interface AgentTurnMeta {
  route: string | null;
  role: string | null;
  engineAction: string | null;
  effectiveEngine: string | null;
  engineState: string | null;
  source: string | null;
  reasonCode: string | null;
  webSearchMode: string | null;
  confidence: number | null;
}

interface ResponseItem {
  turn?: AgentTurnMeta;
}

export interface CodeRequestItem extends ResponseItem {
  responseType: 'code_request';
  interactionId: string;
  nextAction: 'wait_code_data';
  queries: CodeQuery[];
}

export interface HistoryRequestItem extends ResponseItem {
  responseType: 'history_request';
  interactionId: string;
  nextAction: 'wait_history_data';
  queries: HistoryQuery[];
}

export interface CurationQuestion {
  questionId: string;
  question: string;
  options: { id: string; label: string; description?: string }[];
  /** Where an answer in the user's own words is taken. */
  customInput?: { id: string; label: string };
  required: boolean;
}

export interface CurationRequestItem extends ResponseItem {
  responseType: 'curation_request';
  interactionId: string;
  nextAction: 'wait_curation';
  summary: string;
  questions: CurationQuestion[];
}

/** What an answer has cost. */
export interface AgentSettlement {
  openaiResponseId: string;
  model: string;
  deductedCredit: string;
}

export interface AgentAnswer extends ResponseItem {
  responseType: 'answer';
  answerKind: 'text' | 'patch';
  responseId: string;
  nextAction: 'review_patch' | 'complete';
  displayText: string;
  summary: string;
  patch: AgentPatch | null;
  settlement?: AgentSettlement;
  sources: unknown[];
  attachmentRefs: unknown[];
}

export type AgentResponseItem = CodeRequestItem | HistoryRequestItem | CurationRequestItem | AgentAnswer;
