import { Music } from 'lucide-react';
import type { ReactNode, SyntheticEvent } from 'react';
import { DATE_FORMAT_PRESETS, formatDate, translateKey } from '../../../text';
import { Image, sharedAssetPaths } from '../../../ui';
import { KeyedAudioPlayer } from '../../history/AudioPlayer';
import { Thumbnail } from '../pictures/Thumbnail';

interface SoundHistoryCardProps {
  coverSrc?: string;
  src?: string;
  prompt: string;
  createdAt: string;
  /** Of the interface. */
  language: string;
  /** In place of the audio player. */
  media?: ReactNode;
  /** On the cover. */
  marks?: ReactNode;
}

/** Player and text below the cover, in pixels. */
const BELOW_COVER = 88;

export const soundCardHeight = (width: number) => Math.round((width * 2) / 3) + BELOW_COVER;

const keepFromCard = (event: SyntheticEvent) => event.stopPropagation();

/** The inside of a sound's card: its cover, something to listen with, and what was asked for. */
export function SoundHistoryCard({ coverSrc, src, prompt, createdAt, language, media, marks }: SoundHistoryCardProps) {
  const alt = translateKey('media.refSoundCover', language);
  return (
    <>
      <span className="quorvel-sound-cover">
        {coverSrc ? (
          <Thumbnail src={coverSrc} alt={alt} />
        ) : (
          <Image
            src={sharedAssetPaths.soundPlaceholder}
            alt={alt}
            fill
            sizes="(max-width: 768px) 50vw, 320px"
            className="object-cover"
          />
        )}
        <Music aria-hidden />
        {marks}
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its controls must not open the card. */}
      <div className="px-3 pt-2.5" onClick={keepFromCard} onKeyDown={keepFromCard}>
        {media ?? (src && <KeyedAudioPlayer src={src} language={language} />)}
      </div>
      <span className="flex items-baseline gap-3 px-3 pt-2.5 pb-3">
        <span className="min-w-0 flex-1 truncate text-label font-semibold">{prompt}</span>
        <time dateTime={createdAt} className="flex-none text-caption text-subtle">
          {formatDate(createdAt, DATE_FORMAT_PRESETS.date, language)}
        </time>
      </span>
    </>
  );
}
