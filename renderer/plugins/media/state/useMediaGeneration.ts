import { useStore } from 'zustand';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryInputs } from '../../../projects/model/mediaHistory';
import type { CurationAnswer } from '../../generation/serviceReplies';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import type { MediaWork } from './mediaWork';

/** What is being made, and how people steer it. */
export function useMediaGeneration(work: MediaWork, config: MediaInputConfig, context: GenerationContext) {
  const { run, entries } = useStore(work.state);
  return {
    run,
    busy: run.phase === 'making' || run.phase === 'questioned',
    /** Questions are open: they have a button of their own. */
    isAsking: run.phase === 'asking' || run.phase === 'questioned',
    /** Of the last try since the start, until the next one. Earlier ones are only listed: newer results may stand above them. */
    error: entries.find(({ error, createdAt }) => error && createdAt >= work.since)?.error,
    startGenerate: () => work.start({ config, context }),
    confirmGenerate: (answers: MediaHistoryInputs['curation']) => work.confirm(answers),
    submitSpriteCuration: (answers: readonly CurationAnswer[]) => work.answer(answers),
    cancelCuration: () => work.cancelQuestions(),
  };
}
