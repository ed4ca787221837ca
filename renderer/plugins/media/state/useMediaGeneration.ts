import { useStore } from 'zustand';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryInputs } from '../../../projects/model/mediaHistory';
import { failureText } from '../../../ui';
import { lacksCredits, OutcomeUnknown } from '../../generation/generationErrors';
import type { CurationAnswer } from '../../generation/serviceReplies';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import type { MediaWork } from './mediaWork';

/** What is being made, and how people steer it. */
export function useMediaGeneration(work: MediaWork, config: MediaInputConfig, context: GenerationContext) {
  const { run, unsaved } = useStore(work.state);
  const failure = run.phase === 'failed' ? run.failure : null;
  const plugin = { config, context };

  return {
    run,
    busy: run.phase === 'making' || run.phase === 'questioned',
    /** Questions are open: they have a button of their own. */
    isAsking: run.phase === 'asking' || run.phase === 'questioned',
    error: failure === null ? undefined : failureText(failure),
    /** The entry of the generation that the error tells of. The service may know more about it by now. */
    failedEntryId: run.phase === 'failed' ? run.entryId : null,
    /** The result may have been made and paid for: a retry would be another generation. */
    isOutcomeUnknown: failure instanceof OutcomeUnknown,
    lacksCredits: lacksCredits(failure),
    unsaved,
    startGenerate: () => work.start(plugin),
    /** What failed is tried again with what it was made from. */
    retry: (failed?: MediaHistoryEntry) => work.retry(plugin, failed),
    confirmGenerate: (answers: MediaHistoryInputs['curation']) => work.confirm(answers),
    submitSpriteCuration: (answers: readonly CurationAnswer[]) => work.answer(answers),
    cancelCuration: () => work.cancelQuestions(),
    forgetFailure: () => work.forgetFailure(),
  };
}
