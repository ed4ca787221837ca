import { useQuery } from '@tanstack/react-query';
import { type StoreApi, useStore } from 'zustand';
import type { AgentMode, AgentModelOption } from '../../agents/codeAgent/agentRequests';
import type { UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import { untilAnswered } from '../../core/queryClient';
import { SessionStore } from '../../core/sessionStore';
import type { AgentChoice } from './codeChat';

const DEFAULT_EFFORT = 'medium';
const NO_MODELS: AgentModelOption[] = [];

/** The choice as far as the listed models allow it. */
export function useAgentModelChoice(agent: UnifiedAgent | null, store: StoreApi<AgentChoice>) {
  const { model: chosen, mode: agentMode } = useStore(store);
  const epoch = SessionStore((state) => state.sessionEpoch);
  const list = useQuery({
    queryKey: ['code-agent-models', epoch],
    queryFn: () => agent?.refreshModelOptions() ?? NO_MODELS,
    enabled: agent !== null,
    retry: false,
    refetchInterval: untilAnswered,
  });
  const models = (!list.isError && (list.data ?? agent?.getModelOptions())) || NO_MODELS;

  const current = models.find(({ id }) => id === chosen?.id) ?? models[0];
  const fitting = (option: AgentModelOption | undefined, effort: string | undefined) =>
    effort !== undefined && option?.efforts.includes(effort) ? effort : (option?.defaultEffort ?? DEFAULT_EFFORT);
  const model = current?.id ?? '';
  const effort = fitting(current, model === chosen?.id ? chosen.effort : undefined);
  return {
    models,
    isReadingModels: list.isPending,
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
