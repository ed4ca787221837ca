import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Question } from './question';

/** What people are asked, if anything. Whoever calls it shows the question. */
export function useQuestion<Subject, Answer>(question: Question<Subject, Answer>): Subject | null {
  useEffect(() => question.show(), [question]);
  return useStore(question.state, ({ subject }) => subject);
}
