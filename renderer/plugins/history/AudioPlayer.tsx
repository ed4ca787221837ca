import { Pause, Play } from 'lucide-react';
import { type ReactNode, type SyntheticEvent, useRef, useState } from 'react';
import { formatDuration, translateKey } from '../../text';
import { BaseButton, classNames, RangeInput } from '../../ui';
import { reportBrokenSource } from './outputSources';

interface AudioPlayerProps {
  src?: string;
  /** Of the interface. */
  language: string;
  className?: string;
  trailingAction?: ReactNode;
}

// The card around the player opens or selects itself on a click.
const keepFromCard = (event: SyntheticEvent) => event.stopPropagation();

function AudioPlayer({ src, language, className, trailingAction }: AudioPlayerProps) {
  const audio = useRef<HTMLAudioElement>(null);
  const [isPlaying, setIsPlaying] = useState(false);
  const [position, setPosition] = useState(0);
  const [duration, setDuration] = useState(0);
  const [hasFailed, setHasFailed] = useState(false);
  const text = (name: string) => translateKey(`media.${name}`, language);

  const toggle = async () => {
    if (isPlaying) return audio.current?.pause();
    setHasFailed(false);
    // By itself it would never try again.
    if (audio.current?.error) audio.current.load();
    try {
      await audio.current?.play();
    } catch (error) {
      // A pause before the first sound refuses the start as well, and is no failure.
      if (!(error instanceof DOMException && error.name === 'AbortError')) setHasFailed(true);
    }
  };
  const seek = (seconds: number) => {
    const target = Math.min(Math.max(seconds, 0), duration);
    if (audio.current) audio.current.currentTime = target;
    setPosition(target);
  };

  const label = text(isPlaying ? 'pause' : 'play');
  const Icon = isPlaying ? Pause : Play;
  return (
    <div className={classNames('flex flex-wrap items-center gap-2 text-caption text-muted tabular-nums', className)}>
      {/* biome-ignore lint/a11y/useMediaCaption: what is played is music, effects and voices that were just made. */}
      <audio
        ref={audio}
        src={src}
        preload="metadata"
        aria-label={text('playAudio')}
        onLoadedMetadata={({ currentTarget }) =>
          setDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
        }
        onTimeUpdate={({ currentTarget }) => setPosition(currentTarget.currentTime)}
        onPlay={() => setIsPlaying(true)}
        onPause={() => setIsPlaying(false)}
        onEnded={() => {
          setIsPlaying(false);
          setPosition(0);
        }}
        onError={() => {
          if (src) reportBrokenSource(src);
          setIsPlaying(false);
          setHasFailed(true);
        }}
      />
      <BaseButton
        size="sm"
        className="w-control-sm p-0"
        aria-label={label}
        title={label}
        disabled={!src}
        onClick={(event) => {
          keepFromCard(event);
          void toggle();
        }}
      >
        <Icon aria-hidden />
      </BaseButton>
      <span>{formatDuration(position)}</span>
      <RangeInput
        className="min-w-16 flex-1"
        aria-label={text('playbackPosition')}
        min={0}
        max={duration}
        step="any"
        value={position}
        disabled={duration === 0}
        onClick={keepFromCard}
        onChange={({ currentTarget }) => seek(Number(currentTarget.value))}
      />
      <span>{formatDuration(duration)}</span>
      {trailingAction}
      {hasFailed && (
        <span role="alert" className="w-full text-danger">
          {text('audioPlaybackFailed')}
        </span>
      )}
    </div>
  );
}

/** Another sound gets another player, which stands at its beginning. */
export function KeyedAudioPlayer(props: AudioPlayerProps) {
  return <AudioPlayer key={props.src} {...props} />;
}
