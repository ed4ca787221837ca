import { useEffect, useState } from 'react';
import { type StoreApi, useStore } from 'zustand';
import type { AgentMode, AgentModelOption } from '../../agents/codeAgent/agentRequests';
import type { UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import type { AgentChoice } from './codeChat';

const DEFAULT_EFFORT = 'medium';

/** The choice as far as the listed models allow it. A turn gets them as well, after a list that couldn't be read. */
export function useAgentModelChoice(agent: UnifiedAgent | null, store: StoreApi<AgentChoice>, hasTurn: boolean) {
  const { model: chosen, mode: agentMode } = useStore(store);
  const [models, setModels] = useState<AgentModelOption[]>(() => agent?.getModelOptions() ?? []);
  const [isReadingModels, setIsReadingModels] = useState(true);

  const triesAgain = hasTurn && models.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: asks once more with the turn.
  useEffect(() => {
    let shown = true;
    const show = (options: AgentModelOption[]) => {
      if (!shown) return;
      setModels(options);
      setIsReadingModels(false);
    };
    agent?.refreshModelOptions().then(show, () => show([]));
    return () => {
      shown = false;
    };
  }, [agent, triesAgain]);

  const current = models.find(({ id }) => id === chosen?.id) ?? models[0];
  const fitting = (option: AgentModelOption | undefined, effort: string | undefined) =>
    effort !== undefined && option?.efforts.includes(effort) ? effort : (option?.defaultEffort ?? DEFAULT_EFFORT);
  const model = current?.id ?? '';
  const effort = fitting(current, model === chosen?.id ? chosen.effort : undefined);
  return {
    models,
    isReadingModels,
    model,
    effort,
    agentMode,
    setAgentMode: (mode: AgentMode) => store.setState({ mode }),
    setModel: (id: string) => {
      const option = models.find((each) => each.id === id);
      store.setState({ model: { id, effort: fitting(option, effort) } });
    },
    setEffort: (wanted: string) => store.setState({ model: { id: model, effort: fitting(current, wanted) } }),
  };
}
