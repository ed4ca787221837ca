import { CodeXml, Download, Play } from 'lucide-react';
import { useRef, useState } from 'react';
import { useIsMounted } from '../../core/useIsMounted';
import { translateKey } from '../../text';
import { BaseButton } from '../../ui';
import { CodeBlock } from './CodeBlock';

export interface SoundCodePlayerProps {
  code: string;
  /** Of the interface. */
  language: string;
  /** Plays and nothing else, on a card. */
  compact?: boolean;
  onPlay(code: string): Promise<void>;
  /** Gets the message in place of the line below the buttons. */
  onError?(message: string): void;
  onDownload?(): void;
}

const scrollIntoSight = (element: HTMLElement | null) => element?.scrollIntoView?.({ block: 'nearest' });

function SoundCodePlayer({ code, language, compact = false, onPlay, onError, onDownload }: SoundCodePlayerProps) {
  const [isPlaying, setIsPlaying] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [isCodeShown, setIsCodeShown] = useState(false);
  // Two presses may come before the button is drawn as busy.
  const isRunning = useRef(false);
  const isMounted = useIsMounted();
  const text = (name: string) => translateKey(`media.${name}`, language);

  const play = async () => {
    if (isRunning.current || !code) return;
    isRunning.current = true;
    setIsPlaying(true);
    setError(null);
    try {
      await onPlay(code);
    } catch (failure) {
      console.warn('Generated sound code failed.', failure);
      if (isMounted()) (onError ?? setError)(text('soundCodeFailed'));
    } finally {
      isRunning.current = false;
      if (isMounted()) setIsPlaying(false);
    }
  };

  const toggle = text(isCodeShown ? 'hideCode' : 'viewCode');
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <BaseButton
          size={compact ? 'sm' : 'md'}
          aria-label={text('playSoundCode')}
          title={text(isPlaying ? 'playing' : 'playSoundCode')}
          busy={isPlaying}
          busyLabel={text('playing')}
          disabled={!code}
          onClick={() => void play()}
        >
          <Play aria-hidden />
          {text('play')}
        </BaseButton>
        {!compact && (
          <BaseButton
            className="w-control p-0"
            aria-label={toggle}
            title={toggle}
            aria-expanded={isCodeShown}
            onClick={() => setIsCodeShown(!isCodeShown)}
          >
            <CodeXml aria-hidden />
          </BaseButton>
        )}
        {!compact && onDownload && (
          <BaseButton
            className="w-control p-0"
            aria-label={text('downloadCode')}
            title={text('downloadCode')}
            onClick={onDownload}
          >
            <Download aria-hidden />
          </BaseButton>
        )}
      </div>
      {error && (
        <p role="alert" className="text-caption text-danger">
          {error}
        </p>
      )}
      {!compact && isCodeShown && (
        <div ref={scrollIntoSight}>
          <CodeBlock content={code} displayLanguage={language} />
        </div>
      )}
    </div>
  );
}

/** Other code gets another player, without the state and the errors of the last. */
export function KeyedSoundCodePlayer(props: SoundCodePlayerProps) {
  return <SoundCodePlayer key={props.code} {...props} />;
}
