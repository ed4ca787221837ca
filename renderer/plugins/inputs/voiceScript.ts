// The prompt of a voice: one line a sentence, each with the emotion it is spoken in as a tag in front.

export const MAX_VOICE_SCRIPT_LENGTH = 5000;

interface VoiceEmotion {
  id: string;
  /** What a row holds. People read the text of the key. */
  label: string;
  textKey: string;
  /** Begins the line; the default has none. */
  tag?: string;
}

export const DEFAULT_EMOTION = 'Default';

export const VOICE_EMOTIONS: readonly VoiceEmotion[] = [
  { id: 'default', label: DEFAULT_EMOTION, textKey: 'media.emotionDefault' },
  { id: 'happy', label: 'Happy', textKey: 'media.emotionHappy', tag: '[happy]' },
  { id: 'sad', label: 'Sad', textKey: 'media.emotionSad', tag: '[sad]' },
  { id: 'angry', label: 'Angry', textKey: 'media.emotionAngry', tag: '[angry]' },
  { id: 'whisper', label: 'Whisper', textKey: 'media.emotionWhisper', tag: '[whispers]' },
  { id: 'surprised', label: 'Surprised', textKey: 'media.emotionSurprised', tag: '[surprised]' },
];

export interface VoiceScriptRow {
  /** The label of one of the emotions. */
  emotion: string;
  text: string;
}

/** Always gives a row to write in. */
export function parseVoiceScript(text: string): VoiceScriptRow[] {
  return text.split('\n').map((line) => {
    const [start, tag] = /^(\[[a-z]+\])\s?/.exec(line) ?? [];
    const emotion = tag && VOICE_EMOTIONS.find((known) => known.tag === tag);
    return start && emotion
      ? { emotion: emotion.label, text: line.slice(start.length) }
      : { emotion: DEFAULT_EMOTION, text: line };
  });
}

/** Leaves out rows without a text. */
export function serializeVoiceScript(rows: readonly VoiceScriptRow[]): string {
  return rows
    .map(({ emotion, text }) => ({
      text: text.trim(),
      tag: VOICE_EMOTIONS.find(({ label }) => label === emotion)?.tag,
    }))
    .filter(({ text }) => text !== '')
    .map(({ text, tag }) => (tag ? `${tag} ${text}` : text))
    .join('\n');
}
