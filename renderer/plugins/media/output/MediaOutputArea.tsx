import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import type { QueueJob } from '../../../projects/model/queueJob';
import { useTranslation } from '../../../text';
import { useOutputSources } from '../../history/outputSources';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { carryHistoryItem } from '../input/MediaInputPanel';
import { MediaOutputPanel, type OutputState } from '../views/OutputStatePanel';
import { MediaOutputStage } from './MediaOutputStage';
import { UseInTargetSelect } from './UseInTargetSelect';

interface MediaOutputAreaProps {
  coverSrc?: string;
  config: MediaInputConfig;
  busy: boolean;
  error?: string;
  /** Of the entry that the outputs belong to. */
  status?: string;
  outputs: readonly MediaHistoryOutput[];
  /** Of the history's item that they belong to. */
  itemKey?: string;
  onDownload(output: MediaHistoryOutput): void;
  onUseIn?(pluginType: string, output: MediaHistoryOutput): void;
  activeJob?: QueueJob | null;
}

const UNDER_WAY = ['pending', 'streaming', 'running', 'queued'];

function stateOf({ busy, error, status = '', outputs }: MediaOutputAreaProps): OutputState {
  if (busy) return 'pending';
  if (error || status === 'failed' || status === 'error') return 'failed';
  if (UNDER_WAY.includes(status)) return 'pending';
  return outputs.length > 0 ? 'ready' : 'empty';
}

export function MediaOutputArea(props: MediaOutputAreaProps) {
  const { coverSrc, config, busy, error, outputs, itemKey, onDownload, onUseIn, activeJob } = props;
  const { t } = useTranslation();
  const srcs = useOutputSources(outputs);
  const isSound = config.outputKind === 'audio' || config.outputKind === 'sound_code';
  // The sheet itself would be a single frame there.
  const animated = outputs.find((output) => output.animated);
  return (
    <MediaOutputPanel
      kind={isSound ? 'sound' : 'image'}
      state={stateOf(props)}
      outputLabel={t('media.output')}
      labels={{
        loading: t('media.generating'),
        pending: t('media.generating'),
        failed: t('queueStatus.failed'),
        retry: t('projects.retry'),
        empty: t('media.outputEmpty'),
      }}
      error={error}
      progress={busy && activeJob ? { value: activeJob.progress, label: activeJob.label } : undefined}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: "Use in" does the same. */}
      <div className="contents" onDragStart={(event) => itemKey && carryHistoryItem(event, itemKey)}>
        <MediaOutputStage
          {...{ coverSrc, config, outputs, srcs, onDownload }}
          renderUseIn={
            onUseIn &&
            ((output) => (
              <UseInTargetSelect output={output} spriteOutput={animated} onSelect={onUseIn} className="max-w-50" />
            ))
          }
        />
      </div>
    </MediaOutputPanel>
  );
}
