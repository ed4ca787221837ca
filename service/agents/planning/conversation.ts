// What a planning conversation remembers: who said what, the documents with all their versions, and the questions that
// wait for an answer.
import { refuse } from '../../http';
import type { Language } from '../../language';
import type { Design } from './design';
import type { Answers } from './draftDesign';
import type { Idea } from './idea';
import type { Question } from './questions';

interface DocumentVersion {
  version: number;
  fileName: string;
  createdAt: string;
  downloadUrl: string;
  changeSummary: string | null;
}

export interface PlanDocument {
  id: number;
  name: string;
  updatedAt: string;
  /** null: a test has written it. */
  design: Design | null;
  /** Oldest first; the last one is the current one. */
  versions: DocumentVersion[];
}

export interface PlanMessage {
  id: number;
  workChannelId: number;
  /** What the turn's request was answered with, shared by everything that was said in the turn. */
  turnId: number;
  role: 'user' | 'assistant';
  status: 'completed' | 'failed';
  createdAt: string;
  /** A question has no `text`: clients show it as a card, from what the stream told them. */
  content: Record<string, unknown>;
}

interface OpenQuestions {
  interactionId: string;
  turnId: number;
  questions: Question[];
}

export class Conversation {
  /** Of the last thing that was written in it. */
  language: Language = 'en';
  projectName: string | undefined;
  model = { model: '', reasoningEffort: '' };
  idea: Idea | null = null;
  answers: Answers = { troubles: [], rules: [] };
  open: OpenQuestions | null = null;
  documents: PlanDocument[] = [];
  messages: PlanMessage[] = [];
  /** Turns follow one another, even when a client doesn't wait. */
  lastTurn: Promise<void> = Promise.resolve();

  constructor(readonly id: number) {}

  document(id: number): PlanDocument {
    return this.documents.find((known) => known.id === id) ?? refuse(404, 'There is no such document.');
  }
}

export const currentVersion = ({ versions }: PlanDocument): DocumentVersion => versions.at(-1)!;
