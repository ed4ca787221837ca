import { useEffect, useState } from 'react';
import type { AgentMode, AgentModelOption } from '../../agents/codeAgent/agentRequests';
import type { UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';

const DEFAULT_EFFORT = 'medium';

/** Which model answers, how long it thinks, and whether it may change files. */
export function useAgentModelChoice(agent: UnifiedAgent | null) {
  const [models, setModels] = useState<AgentModelOption[]>([]);
  const [chosen, setChosen] = useState<{ model: string; effort: string } | null>(null);
  const [agentMode, setAgentMode] = useState<AgentMode>('agent');

  useEffect(() => {
    let shown = true;
    setModels([]);
    agent?.refreshModelOptions().then(
      (options) => shown && setModels(options),
      () => {},
    );
    return () => {
      shown = false;
    };
  }, [agent]);

  const current = models.find(({ id }) => id === chosen?.model) ?? models[0];
  const fitting = (option: AgentModelOption | undefined, effort: string | undefined) =>
    effort !== undefined && option?.efforts.includes(effort) ? effort : (option?.defaultEffort ?? DEFAULT_EFFORT);
  const model = current?.id ?? '';
  const effort = fitting(current, model === chosen?.model ? chosen.effort : undefined);
  return {
    models,
    model,
    effort,
    agentMode,
    setAgentMode,
    setModel: (id: string) => {
      const option = models.find((each) => each.id === id);
      setChosen({ model: id, effort: fitting(option, effort) });
    },
    setEffort: (wanted: string) => setChosen({ model, effort: fitting(current, wanted) }),
  };
}
