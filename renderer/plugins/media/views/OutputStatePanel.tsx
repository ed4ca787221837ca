import './media.css';
import { AudioLines, CircleAlert, Image } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames, EmptyState } from '../../../ui';

export type OutputState = 'ready' | 'empty' | 'failed' | 'pending' | 'loading';

interface OutputStatePanelProps {
  state: OutputState;
  labels: Record<'empty' | 'failed' | 'retry' | 'pending' | 'loading', string>;
  /** What failed. */
  error?: string;
  /** In percent. */
  progress?: { value: number; label: string };
  children?: ReactNode;
  /** In place of the label. */
  empty?: ReactNode;
  className?: string;
}

/** The place of a result: it is there, on its way, or not to be had. */
export function OutputStatePanel({
  state,
  labels,
  error,
  progress,
  children,
  empty,
  className,
}: OutputStatePanelProps) {
  const isUnderWay = state === 'pending' || state === 'loading';
  return (
    <div className={classNames('quorvel-output', className)} data-state={state}>
      {state === 'ready' && children}
      {state === 'empty' && (empty ?? <p className="max-w-prose text-center text-muted">{labels.empty}</p>)}
      {state === 'failed' && (
        <div role="alert" className="quorvel-generation-status p-6 text-danger">
          <CircleAlert aria-hidden />
          {labels.failed}
          {error && <p className="max-w-prose text-center font-normal text-balance text-muted">{error}</p>}
          <small>{labels.retry}</small>
        </div>
      )}
      {isUnderWay && (
        <div role="status" className="quorvel-generation-status">
          <span aria-hidden className="quorvel-turning" />
          {labels[state]}
          {/* As high as what stands below a result: nothing moves when the first news comes, nor when the result does. */}
          <div className="quorvel-generation-status h-10.5 w-60 content-start">
            {progress && (
              <>
                <small>{progress.label}</small>
                <progress
                  className="w-full"
                  aria-label={progress.label}
                  max={100}
                  value={clampPercent(progress.value)}
                />
              </>
            )}
          </div>
        </div>
      )}
    </div>
  );
}

const clampPercent = (value: number) => Math.min(100, Math.max(0, value));

interface MediaOutputPanelProps extends Omit<OutputStatePanelProps, 'empty' | 'className'> {
  outputLabel: string;
  kind: 'sound' | 'image';
}

export function MediaOutputPanel({ outputLabel, kind, labels, ...panel }: MediaOutputPanelProps) {
  return (
    <OutputStatePanel
      {...panel}
      labels={labels}
      empty={
        <EmptyState
          layout="stage"
          icon={kind === 'sound' ? <AudioLines /> : <Image />}
          title={outputLabel}
          description={labels.empty}
        />
      }
      className={kind === 'sound' ? 'quorvel-output--sound' : undefined}
    />
  );
}
