import { useUiLanguage } from '../../text';
import { KeyedSoundCodePlayer, type SoundCodePlayerProps } from './SoundCodePlayer';
import { playGeneratedSoundCode } from './soundSandbox/soundSandbox';

/** A sound that was generated as code. */
export function GeneratedSoundCode(props: Omit<SoundCodePlayerProps, 'language' | 'onPlay'>) {
  return <KeyedSoundCodePlayer {...props} language={useUiLanguage()} onPlay={playGeneratedSoundCode} />;
}
