import { useEffect } from 'react';
import { useServices } from '../../../core/services';
import type { GenerationContext } from '../../../projects/model/generationContext';
import { estimateCreditCost } from '../../inputs/creditEstimate';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { mediaWorkAt } from './mediaWork';
import { useMediaGeneration } from './useMediaGeneration';
import { useMediaHistory } from './useMediaHistory';
import { useMediaInputs } from './useMediaInputs';

/** Everything behind the workspace of one media plugin. */
export function useMediaWorkspace(config: MediaInputConfig, context: GenerationContext, hasTime?: boolean) {
  const work = mediaWorkAt(useServices(), context);
  // Whoever leaves has seen what has failed.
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
