import { useState } from 'react';
import { useTranslation } from '../../text';
import type { MediaWorkspaceState } from './state/useMediaWorkspace';

interface MediaNewsProps {
  /** Of the plugin. Give another one an element of its own. */
  name: string;
  media: Pick<MediaWorkspaceState, 'run' | 'error' | 'isOutcomeUnknown'>;
}

/** Announces to screen readers that a result is there, has failed or waits for an answer: once, and briefly. */
export function MediaNews({ name, media: { run, error = '', isOutcomeUnknown } }: MediaNewsProps) {
  const { t } = useTranslation();
  const newsOf = () => {
    if (run.phase === 'made') return `${name}: ${t('queueStatus.succeeded')}`;
    if (run.phase === 'failed') {
      const status = isOutcomeUnknown ? 'result_unconfirmed' : 'failed';
      return `${name}: ${t(`queueStatus.${status}`)}. ${error}`;
    }
    const isAsked = run.phase === 'questioned' || (run.phase === 'asking' && !run.isAnalyzing);
    return isAsked ? `${name}: ${t('media.waitingForAnswer')}` : '';
  };
  // What has ended before is no news.
  const [told, setTold] = useState({ run, news: '' });
  if (told.run !== run) setTold({ run, news: newsOf() });
  return (
    <p role="status" className="sr-only">
      {told.news}
    </p>
  );
}
