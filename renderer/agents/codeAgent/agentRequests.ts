// What the application sends to the code agent.
import { z } from 'zod';
import type { AgentContentItem, CodeReferenceItem } from '../composer/contentItems';
import type { RollingSummary } from '../sessions/chatSession';
import type { CodeQueryResult, HistoryQueryResult } from './codeQueries';

const NonEmptyText = z.string().min(1);

/** A model as the service lists it, for code and for planning. */
export const AgentModel = z
  .object({
    id: NonEmptyText,
    supportedReasoningEfforts: z.array(NonEmptyText).min(1),
    defaultReasoningEffort: NonEmptyText,
  })
  .refine(
    ({ supportedReasoningEfforts: efforts, defaultReasoningEffort }) => efforts.includes(defaultReasoningEffort),
    {
      message: 'The default reasoning effort must be supported.',
    },
  );
export type AgentModel = z.infer<typeof AgentModel>;
export const AgentModelList = z.object({ models: z.array(AgentModel) });

export interface AgentModelOption {
  id: string;
  label: string;
  efforts: string[];
  defaultEffort: string;
}

/** A part of a message as it is sent: code references have lost what only the application needs. */
export type SentContentItem =
  Exclude<AgentContentItem, CodeReferenceItem> | Omit<CodeReferenceItem, 'label' | 'sourceFile'>;

/** "agent" may propose changes, "ask" only talks. */
export type AgentMode = 'agent' | 'ask';

export interface AgentTurnRequest {
  action: 'start';
  requestId: string;
  localProjectId: string;
  sessionId: string;
  model: string;
  /** Binds the turn to the summary before it. */
  usageGroupId?: string;
  reasoningEffort: string;
  mode: AgentMode;
  contextManifest: object;
  context: object;
  userInput: { messageId: string; content: AgentContentItem[] };
}

/** Only for questions that the user has answered: either an option or a text. */
export interface AgentCurationAnswer {
  questionId: string;
  selectedOptionId?: string;
  customInputId?: string;
  text?: string;
}

export interface AgentCurationAnswers {
  type: 'curation_answers';
  answers: AgentCurationAnswer[];
}

export interface AgentContinueRequest {
  action: 'continue';
  requestId: string;
  taskId: string;
  interactionId: string;
  input:
    | { type: 'code_data'; results: CodeQueryResult[] }
    | { type: 'history_data'; results: HistoryQueryResult[] }
    | AgentCurationAnswers;
}

/** An exchange as the service reads it. */
export interface LegacyBlock {
  blockId: string;
  status: 'completed';
  user: { messageId: string; text: string };
  assistant: { messageId: string; resultType: 'answer'; text: string; summary: string };
}

/** Asks to fold exchanges into the summary of a session. */
export interface SummaryRequest {
  requestId: string;
  localProjectId: string;
  sessionId: string;
  baseSummary: RollingSummary;
  /** At most ten. */
  legacyBlocks: LegacyBlock[];
}
