// What a planning conversation remembers: the documents with all their versions, and the questions that wait
// for an answer. What was said stands in the account's messages.
import { refuse } from '../../http';
import type { Language } from '../../language';
import type { Account, ChannelMessage } from '../../records';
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
  isNew = true;
  /** Turns follow one another, even when a client doesn't wait. */
  lastTurn: Promise<void> = Promise.resolve();

  constructor(
    readonly id: number,
    private readonly account: Account,
  ) {}

  /** A question has no `text`: clients show it as a card, from what the stream told them. */
  remember(message: Omit<ChannelMessage, 'workChannelId' | 'createdAt'>): void {
    this.isNew = false;
    this.account.messages.push({ ...message, workChannelId: this.id, createdAt: new Date().toISOString() });
  }

  document(id: number): PlanDocument {
    return this.documents.find((known) => known.id === id) ?? refuse(404, 'There is no such document.');
  }
}

export const currentVersion = ({ versions }: PlanDocument): DocumentVersion => versions.at(-1)!;
