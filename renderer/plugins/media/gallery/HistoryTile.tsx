import { memo } from 'react';
import type { MediaHistoryEntry, MediaHistoryOutput, MediaOutputKind } from '../../../projects/model/mediaHistory';
import { useTranslation, useUiLanguage } from '../../../text';
import { avatarGradient, classNames } from '../../../ui';
import { CardFrame, SavedLocallyBadge, SelectionCheckBadge } from '../../history/cardPieces';
import {
  useIsUnreadable,
  useOutputPreviewSources,
  useOutputSources,
  useReferenceImageSources,
} from '../../history/outputSources';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { GeneratedSoundCode } from '../../markdown/GeneratedSoundCode';
import { PictureWait } from '../pictures/PictureWait';
import { Thumbnail } from '../pictures/Thumbnail';
import { GalleryCard } from '../views/GalleryCard';
import { GenerationStatusBadge } from '../views/GenerationStatusBadge';
import { SoundHistoryCard, soundCardHeight } from '../views/SoundHistoryCard';

const UNFINISHED_HEIGHT = 160;

export const isFinished = ({ status }: MediaHistoryEntry) => !status || status === 'completed';

const isSound = ({ outputKind }: MediaInputConfig) => outputKind === 'audio' || outputKind === 'sound_code';

/** The output that a card shows. */
function shownOutput({ outputs }: MediaHistoryEntry, config: MediaInputConfig): MediaHistoryOutput | undefined {
  const animated = config.outputKind === 'spritesheet' ? outputs.find((output) => output.animated) : undefined;
  return animated ?? outputs[0];
}

export function historyTileHeight(entry: MediaHistoryEntry, config: MediaInputConfig, width: number): number {
  if (isSound(config)) return soundCardHeight(width);
  if (!isFinished(entry)) return UNFINISHED_HEIGHT;
  return Math.round(width / historyCardAspect(config.outputKind, entry.inputs.dropdowns.ratio));
}

/** The width of a result's card, in heights. `ratio` is the option that the result was made with. */
function historyCardAspect(kind: MediaOutputKind, ratio = ''): number {
  if (kind === 'audio' || kind === 'sound_code') return 1;
  if (kind === 'spritesheet') return 3 / 4;
  return aspectOf(ratio);
}

/** Of "16:9" or "1024x1536"; anything else is a square. */
function aspectOf(ratio: string): number {
  const [width, height, ...more] = ratio.split(ratio.includes(':') ? ':' : 'x').map(Number);
  const aspect = more.length === 0 && width && height ? width / height : 1;
  // A strip of a card would show nothing.
  return Math.min(3, Math.max(1 / 3, aspect));
}

interface HistoryTileProps {
  entry: MediaHistoryEntry;
  config: MediaInputConfig;
  /** Its details are shown. */
  isOpen: boolean;
  /** While several are chosen: whether this one is. */
  isSelected?: boolean;
  tabIndex: number;
  onPress(entryId: string): void;
}

/** One result in the gallery. Memoised, since others scroll into sight all the time. */
export const HistoryTile = memo(function HistoryTile(props: HistoryTileProps) {
  const language = useUiLanguage();
  if (!isFinished(props.entry)) {
    return (
      <div className="quorvel-tile">
        <GenerationStatusBadge status={props.entry.status ?? ''} language={language} />
      </div>
    );
  }
  return isSound(props.config) ? <SoundTile {...props} /> : <PictureTile {...props} />;
});

function Marks({ entry, isSelected }: Pick<HistoryTileProps, 'entry' | 'isSelected'>) {
  const { t } = useTranslation();
  return (
    <>
      <SavedLocallyBadge saved={entry.savedLocally ?? false} label={t('production.savedLocally')} />
      {isSelected !== undefined && <SelectionCheckBadge isSelected={isSelected} />}
    </>
  );
}

function PictureTile({ entry, config, isOpen, isSelected, tabIndex, onPress }: HistoryTileProps) {
  const { t } = useTranslation();
  const isSprite = config.outputKind === 'spritesheet';
  const output = shownOutput(entry, config);
  const source = useOutputPreviewSources([entry]).get(entry.id);
  const hasFile = output?.url !== undefined || output?.localPath !== undefined;
  const isUnreadable = useIsUnreadable(output);
  return (
    <GalleryCard
      aria-label={entry.inputs.prompt || output?.name || t('media.output')}
      aria-pressed={isSelected}
      selected={isOpen || isSelected}
      tabIndex={tabIndex}
      onClick={() => onPress(entry.id)}
      style={hasFile ? undefined : { background: avatarGradient(output?.seed ?? entry.id) }}
    >
      {source && (
        <Thumbnail
          src={source}
          alt=""
          draggable={false}
          animated={isSprite || output?.animated}
          className={classNames(isSprite && 'object-contain')}
        />
      )}
      {!source && isUnreadable && <PictureWait isMissing />}
      {isSprite && <b className="quorvel-tile__tag">APNG</b>}
      <Marks entry={entry} isSelected={isSelected} />
    </GalleryCard>
  );
}

function SoundTile({ entry, config, isOpen, isSelected, tabIndex, onPress }: HistoryTileProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const output = shownOutput(entry, config);
  const sources = useOutputSources(output ? [output] : []);
  const [cover] = entry.inputs.references ?? [];
  const covers = useReferenceImageSources(cover ? [cover.localPath] : []);
  const { code } = output ?? {};
  return (
    <CardFrame
      role="button"
      data-card
      tabIndex={tabIndex}
      aria-label={entry.inputs.prompt || output?.name || t('media.output')}
      aria-pressed={isSelected}
      selected={isOpen || isSelected}
      className="h-full"
      onClick={() => onPress(entry.id)}
      onKeyDown={(event) => {
        // Keys pressed on the player belong to it.
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        onPress(entry.id);
      }}
    >
      <SoundHistoryCard
        coverSrc={cover && covers.get(cover.localPath)}
        src={output && sources.get(output.id)}
        prompt={entry.inputs.prompt}
        createdAt={entry.createdAt}
        language={language}
        media={config.outputKind === 'sound_code' && code ? <GeneratedSoundCode code={code} compact /> : undefined}
        marks={<Marks entry={entry} isSelected={isSelected} />}
      />
    </CardFrame>
  );
}
