/*
 * Shows one file with its kind, name and size, and a button that runs the given download. A click
 * leads from idle through downloading back to idle or to failed, and that state decides between a
 * busy button and an alert. The download is awaited, so `onDownload` has to return its promise for
 * a later failure to show here.
 */
import { Download } from 'lucide-react';
import { useRef, useState } from 'react';
import { formatBytes, UiText, useTranslation, useUiLanguage } from '../../text';
import { BaseButton } from '../../ui';
import type { ChatFile } from '../sessions/chatMessage';
import { downloadChatFile } from './chatFiles';
import { FileKindBadge } from './messageBadges';

interface ChatFileCardProps {
  file: ChatFile;
  /** In place of a download by the browser. */
  onDownload?: (file: ChatFile) => unknown;
}

/** A file that an agent made. */
export function ChatFileCard({ file, onDownload = downloadChatFile }: ChatFileCardProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const [state, setState] = useState<'idle' | 'downloading' | 'failed'>('idle');
  // Kept beside the state because it changes at once: a second click before the next render would
  // still see the old state.
  const isRunning = useRef(false);

  const download = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    // Also takes away the alert of an earlier failure.
    setState('downloading');
    try {
      await onDownload(file);
      setState('idle');
    } catch {
      setState('failed');
    } finally {
      // Runs after a failure too, so that the button can be tried again.
      isRunning.current = false;
    }
  };

  return (
    <div className="w-full max-w-md rounded-xl border border-line-soft bg-surface p-3">
      <div className="flex items-center gap-3">
        <FileKindBadge kind={file.kind} />
        <div className="min-w-0 flex-1">
          <p title={file.name} className="truncate font-semibold">
            {file.name}
          </p>
          <p className="text-caption text-subtle">
            {file.sizeBytes === undefined ? file.sizeLabel : formatBytes(file.sizeBytes, language)}
          </p>
        </div>
        <BaseButton size="sm" busy={state === 'downloading'} onClick={() => void download()}>
          <Download aria-hidden />
          <UiText source="Download" />
        </BaseButton>
      </div>
      {state === 'failed' && (
        <p role="alert" className="mt-2 text-label text-danger">
          {t('agent.documentFailed')}
        </p>
      )}
    </div>
  );
}
