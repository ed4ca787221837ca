import { useState } from 'react';

const kept = new WeakMap<object, unknown>();

/** Answers while they are given. They live as long as what is asked, also while people look at something else. */
export function useOpenAnswers<Answers>(asked: object, begin: () => Answers) {
  const [, draw] = useState<Answers>();
  const answers = (kept.get(asked) as Answers | undefined) ?? begin();
  const setAnswers = (next: Answers) => {
    kept.set(asked, next);
    draw(next);
  };
  return [answers, setAnswers] as const;
}
