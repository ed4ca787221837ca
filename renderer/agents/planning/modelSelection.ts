import type { AgentModel } from '../codeAgent/agentRequests';
import type { PlanModelSelection } from './planningAgent';

/** The first model that is offered, as it usually thinks. */
export function defaultAgentModelSelection([model]: readonly AgentModel[]): PlanModelSelection | null {
  return model ? { model: model.id, reasoningEffort: model.defaultReasoningEffort } : null;
}

/** What a turn is sent with. Nobody pays for another model than the chosen one. */
export function resolveAgentModelSelection(
  models: readonly AgentModel[],
  chosen?: PlanModelSelection,
): PlanModelSelection {
  const selection = chosen ?? defaultAgentModelSelection(models);
  if (!selection) throw new Error('No agent models are currently available.');
  const model = models.find(({ id }) => id === selection.model);
  if (!model?.supportedReasoningEfforts.includes(selection.reasoningEffort)) {
    throw new Error('The selected model or reasoning effort is no longer available. Refresh the model list.');
  }
  return selection;
}
