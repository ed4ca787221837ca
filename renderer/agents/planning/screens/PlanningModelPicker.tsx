import { BaseButton, ToolbarSelect } from '../../../ui';
import { defaultAgentModelSelection } from '../modelSelection';
import type { usePlanningModelSelection } from './usePlanningModelSelection';

interface PlanningModelPickerProps {
  state: ReturnType<typeof usePlanningModelSelection>;
  disabled: boolean;
  /** The translator of the screen. */
  text: (source: string) => string;
}

export function PlanningModelPicker({ state, disabled, text }: PlanningModelPickerProps) {
  const { query, selection, setSelection, ready } = state;
  const models = query.data ?? [];
  const model = models.find(({ id }) => id === selection?.model);
  const isOff = disabled || !ready;
  const noModels = text('No models available');
  const failure = query.isError ? text('Could not load models.') : noModels;
  return (
    <>
      {(query.isError || (query.isSuccess && !selection)) && (
        <>
          {query.isError && (
            <span role="alert" className="sr-only">
              {failure}
            </span>
          )}
          <BaseButton
            variant="ghost"
            size="sm"
            title={failure}
            disabled={disabled || query.isFetching}
            onClick={() => void query.refetch()}
            className="text-accent-strong"
          >
            {text('Try again')}
          </BaseButton>
        </>
      )}
      <span title={selection?.model ?? text('Model')}>
        <ToolbarSelect
          ariaLabel={text('Model')}
          placeholder={query.isFetching ? text('Loading...') : noModels}
          options={models.map(({ id }) => id)}
          value={selection?.model ?? ''}
          disabled={isOff}
          onChange={(id) => setSelection(defaultAgentModelSelection(models.filter((known) => known.id === id)))}
        />
      </span>
      {model && selection && (
        <span title={text('Reasoning effort')}>
          <ToolbarSelect
            ariaLabel={text('Reasoning effort')}
            options={model.supportedReasoningEfforts}
            value={selection.reasoningEffort}
            disabled={isOff}
            onChange={(reasoningEffort) => setSelection({ model: model.id, reasoningEffort })}
          />
        </span>
      )}
    </>
  );
}
