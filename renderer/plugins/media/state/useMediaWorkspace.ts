import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { useMediaGeneration } from './useMediaGeneration';
import { useMediaHistory } from './useMediaHistory';
import { useMediaInputs } from './useMediaInputs';

/** Everything behind the workspace of one media plugin. */
export function useMediaWorkspace(config: MediaInputConfig, context: GenerationContext, hasTime?: boolean) {
  const inputs = useMediaInputs(config, JSON.stringify([context.projectId, context.pluginType]));
  const history = useMediaHistory(context, hasTime);
  const generation = useMediaGeneration({ config, context, inputs, ...history });
  return { config, context, ...inputs, ...history, ...generation };
}

export type MediaWorkspaceState = ReturnType<typeof useMediaWorkspace>;
