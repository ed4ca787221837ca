import { useState } from 'react';
import { useTranslation } from '../../text';
import type { MediaWorkspaceState } from './state/useMediaWorkspace';

interface MediaNewsProps {
  /** Of the plugin. Give another one an element of its own. */
  name: string;
  run: MediaWorkspaceState['run'];
}

/** Tells screen readers, once, what nothing else announces: that a result is there, or waits for an answer. */
export function MediaNews({ name, run }: MediaNewsProps) {
  const { t } = useTranslation();
  const newsOf = () => {
    if (run.phase === 'made' && run.isKept) return `${name}: ${t('queueStatus.succeeded')}`;
    return run.phase === 'questioned' ? `${name}: ${t('media.waitingForAnswer')}` : '';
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
