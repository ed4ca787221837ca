import { Copy, Download, FolderOpen, Repeat2 } from 'lucide-react';
import { useServices } from '../../../core/services';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { useTranslation } from '../../../text';
import { useSaveOutput } from '../../history/useSaveOutput';
import { AutoSaveFailure } from '../output/AutoSaveFailure';
import { UseInTargetSelect } from '../output/UseInTargetSelect';
import { copyImageAsPng } from '../pictures/copyImageAsPng';
import { MediaActionBar } from '../views/MediaActionBar';

export interface OutputActionsProps {
  primary?: MediaHistoryOutput;
  /** What the sprite editor gets instead. */
  spriteOutput?: MediaHistoryOutput;
  /** What is shown of the primary output. */
  primarySrc?: string;
  showCopy: boolean;
  context: GenerationContext;
  entry: MediaHistoryEntry;
  onReuse(): void;
  onUseIn(pluginType: string, output: MediaHistoryOutput): void;
  onToast(text: string): void;
  onSaved(): void;
}

/** What can be done with one result of the history. */
export function OutputActions({
  primary,
  spriteOutput,
  primarySrc,
  showCopy,
  context,
  entry,
  onReuse,
  onUseIn,
  onToast,
  onSaved,
}: OutputActionsProps) {
  const { t } = useTranslation();
  const services = useServices();
  const save = useSaveOutput(context);
  const isSaved = primary?.savedLocally;

  const download = async () => {
    if (!primary) return;
    try {
      const { success, message } = await save(primary, { entry });
      onToast(message);
      if (success) onSaved();
    } catch (error) {
      console.warn('Could not save a result.', error);
      onToast(t('media.downloadFailed'));
    }
  };
  const copy = async () => {
    if (!primary || !primarySrc) return onToast(t('media.toastNothingToCopy'));
    try {
      await copyImageAsPng(services, primarySrc, primary);
      onToast(t('media.toastCopied'));
    } catch (error) {
      console.warn('Could not copy a picture.', error);
      onToast(t('media.toastCopyFailed'));
    }
  };

  return (
    <>
      <MediaActionBar
        actions={[
          {
            id: 'download',
            label: t(isSaved ? 'media.openSavedFile' : 'media.saveLocally'),
            icon: isSaved ? <FolderOpen aria-hidden /> : <Download aria-hidden />,
            disabled: !primary,
            onClick: () => void download(),
          },
          ...(showCopy
            ? [
                {
                  id: 'copy',
                  label: t('media.copy'),
                  icon: <Copy aria-hidden />,
                  onClick: () => void copy(),
                },
              ]
            : []),
          { id: 'reuse', label: t('media.reuse'), icon: <Repeat2 aria-hidden />, onClick: onReuse },
        ]}
      >
        {primary && (
          <UseInTargetSelect
            output={primary}
            spriteOutput={spriteOutput}
            onSelect={onUseIn}
            className="w-auto min-w-32 flex-1"
          />
        )}
      </MediaActionBar>
      <AutoSaveFailure outputs={entry.outputs} />
    </>
  );
}
