import { useEffect } from 'react';
import { useStore } from 'zustand';
import { useServices } from '../../../core/services';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryInputs } from '../../../projects/model/mediaHistory';
import type { CurationAnswer } from '../../generation/serviceReplies';
import { estimateCreditCost } from '../../inputs/creditEstimate';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import type { MediaInputs } from './mediaInputs';
import { type MediaWork, mediaWorkAt } from './mediaWork';
import { useMediaHistory } from './useMediaHistory';

/** Everything behind the workspace of one media plugin. */
export function useMediaWorkspace(config: MediaInputConfig, context: GenerationContext, hasTime?: boolean) {
  const work = mediaWorkAt(useServices(), context);
  // Failures have been seen once people leave the workspace.
  useEffect(() => work.fresh.dropFailed, [work]);
  const inputs = useMediaInputs(work.inputs);
  const history = useMediaHistory(context, work, hasTime);
  const generation = useMediaGeneration(work, config, context);
  const { dropdownValues, prompt } = inputs;
  /** What a press of the button costs. */
  const creditCost = estimateCreditCost(config, dropdownValues, prompt.length);
  return { config, context, creditCost, ...inputs, ...history, ...generation };
}

export type MediaWorkspaceState = ReturnType<typeof useMediaWorkspace>;

/** What is entered for the plugin, and how it is changed. */
function useMediaInputs(inputs: MediaInputs) {
  const entered = useStore(inputs.state);
  const { setPrompt, setDropdown, setTransparentBackground, removeReference } = inputs;
  const { addReferencesAt, addOutputReference, applyEntryInputs } = inputs;
  return {
    ...entered,
    referenceCount: entered.references.filter(Boolean).length,
    isReadingReferences: entered.readings.length > 0,
    setPrompt,
    setDropdown,
    setTransparentBackground,
    removeReference,
    addReferencesAt,
    addOutputReference,
    applyEntryInputs,
  };
}

/** What is being made, and how people steer it. */
function useMediaGeneration(work: MediaWork, config: MediaInputConfig, context: GenerationContext) {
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
