// The models that the agents offer.
import { refuse } from '../http';

interface AgentModel {
  id: string;
  supportedReasoningEfforts: string[];
  defaultReasoningEffort: string;
}

/**
 * Takes medium as the default where it is offered, otherwise the first effort listed:
 * forge-plan-mini, with only low, gets low. At least one effort has to be given, or the default is
 * undefined.
 */
const model = (id: string, ...supportedReasoningEfforts: string[]): AgentModel => ({
  id,
  supportedReasoningEfforts,
  defaultReasoningEffort: supportedReasoningEfforts.includes('medium') ? 'medium' : supportedReasoningEfforts[0]!,
});

export const codeModels = [model('forge-code-2', 'low', 'medium', 'high'), model('forge-code-mini', 'low', 'medium')];
export const planModels = [model('forge-plan-2', 'low', 'medium', 'high'), model('forge-plan-mini', 'low')];

/**
 * Efforts are checked against the chosen model alone, so high passes for forge-code-2 but ends in
 * a 400 for forge-code-mini.
 */
export function checkModel(models: AgentModel[], chosen: { model: string; reasoningEffort: string }): void {
  const known = models.find(({ id }) => id === chosen.model) ?? refuse(400, `There is no model "${chosen.model}".`);
  if (!known.supportedReasoningEfforts.includes(chosen.reasoningEffort)) {
    refuse(400, `${known.id} doesn't know the effort "${chosen.reasoningEffort}".`);
  }
}
