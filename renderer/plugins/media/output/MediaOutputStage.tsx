import { Download } from 'lucide-react';
import type { ReactNode } from 'react';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { useTranslation, useUiLanguage } from '../../../text';
import { sharedAssetPaths } from '../../../ui';
import { ActionRow } from '../../history/cardPieces';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { GeneratedSoundCode } from '../../markdown/GeneratedSoundCode';
import { OutputPlaceholder } from '../pictures/OutputPlaceholder';
import { MediaActionBar } from '../views/MediaActionBar';
import { MediaResultView } from '../views/MediaResultView';
import { AutoSaveFailure } from './AutoSaveFailure';

interface MediaOutputStageProps {
  /** Of a sound. */
  coverSrc?: string;
  config: MediaInputConfig;
  outputs: readonly MediaHistoryOutput[];
  /** What can be shown of each output, by its id. */
  srcs: ReadonlyMap<string, string>;
  onDownload(output: MediaHistoryOutput): void;
  renderUseIn?(output: MediaHistoryOutput): ReactNode;
}

/** The newest result, as large as its place. */
export function MediaOutputStage({
  coverSrc = sharedAssetPaths.soundPlaceholder,
  config,
  outputs,
  srcs,
  onDownload,
  renderUseIn,
}: MediaOutputStageProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const { outputKind } = config;
  const isSound = outputKind === 'audio' || outputKind === 'sound_code';
  const shown = outputKind === 'spritesheet' ? outputs : outputs.slice(0, 1);
  const outputOf = (id: string) => shown.find((output) => output.id === id);

  const showDownload = (id: string) => {
    const output = outputOf(id);
    const action = {
      id: 'download',
      label: t('media.download'),
      icon: <Download aria-hidden />,
      onClick: () => output && onDownload(output),
    };
    return <MediaActionBar actions={[action]} size={isSound ? 'sm' : 'md'} />;
  };

  return (
    <MediaResultView
      language={language}
      layout={isSound ? 'detail' : 'stage'}
      showMetadata={false}
      outputs={shown.map((output) => ({
        id: output.id,
        kind: outputKind,
        src: srcs.get(output.id),
        name: output.name,
        coverSrc: isSound ? coverSrc : undefined,
        mock: output.isMock,
        code: output.code,
        placeholder: <OutputPlaceholder output={output} />,
      }))}
      actions={<AutoSaveFailure outputs={outputs} />}
      renderCode={(code, { id }) => (
        <GeneratedSoundCode
          code={code}
          onDownload={() => {
            const output = outputOf(id);
            if (output) onDownload(output);
          }}
        />
      )}
      renderAudioActions={({ id }) => showDownload(id)}
      renderActions={({ id }) => {
        const output = outputOf(id);
        const useIn = output && renderUseIn?.(output);
        return isSound ? useIn : <ActionRow trailing={showDownload(id)}>{useIn}</ActionRow>;
      }}
    />
  );
}
