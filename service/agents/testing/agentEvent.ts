/*
 * Gives the events of planning and code one shape that tests can read without casts. An event
 * fills in just part of it, so most fields are optional and a reader has to test for one before
 * using it, as `CodeFolder` does with `data.item`. The types check nothing at run time.
 */
import type { Question } from '../planning/questions';

/** What the events of both agents carry, as far as tests look at it. */
export interface AgentEvent {
  frameId: string | null;
  type?: string;
  taskId?: string;
  sequence?: number;
  status: string;
  resume_from_event_id?: string;
  data: {
    type?: string;
    text?: string;
    message?: string;
    /** Planning. */
    interaction_id?: string;
    questions?: Question[];
    document_event?: string;
    document_id?: number;
    base_version?: number;
    markdown_delta?: string;
    /** Code. */
    delta_type?: string;
    unified_diff_delta?: string;
    deducted_credit?: string;
    snapshot?: Record<string, unknown>;
    revision?: number;
    item?: {
      responseType: string;
      interactionId: string;
      answerKind?: string;
      data: {
        displayText: string;
        queries: { queryId: string; path: string; query?: string; delivery?: string }[];
        questions: { questionId: string; options: { id: string; label: string }[] }[];
        patch?: { baseGraphVersion: number; changes: { path: string; operation: string; unifiedDiff: string }[] };
      };
    };
  };
}
