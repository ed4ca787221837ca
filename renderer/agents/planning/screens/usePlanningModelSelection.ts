import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { AgentModel } from '../../codeAgent/agentRequests';
import { defaultAgentModelSelection } from '../modelSelection';
import type { PlanModelSelection } from '../planningAgent';

/** The models that are offered, and the one that the next turn uses. Another cache key asks for them anew. */
export function usePlanningModelSelection(cacheKey: string, listModels: () => Promise<AgentModel[]>) {
  const query = useQuery({ queryKey: ['planning-models', cacheKey], queryFn: listModels, retry: false });
  const [chosen, setSelection] = useState<PlanModelSelection | null>(null);
  const selection = currentSelection(query.data ?? [], chosen);
  return { query, selection, setSelection, ready: selection !== null && !query.isError };
}

/** Models and efforts that are no longer offered give way to the usual ones. */
function currentSelection(models: readonly AgentModel[], chosen: PlanModelSelection | null): PlanModelSelection | null {
  const model = models.find(({ id }) => id === chosen?.model);
  if (!model || !chosen) return defaultAgentModelSelection(models);
  return model.supportedReasoningEfforts.includes(chosen.reasoningEffort)
    ? chosen
    : defaultAgentModelSelection([model]);
}
