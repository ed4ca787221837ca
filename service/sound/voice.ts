// A voice that speaks any text: one man has been recorded from the middle of each sound to the middle of each other one.
// The pairs are joined and played at the pitch and pace of the speaker, with a smaller mouth for women.
import { readFileSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { random } from '../drawing/random';
import { artFile } from '../generation/art';
import { readTable, soundsOf } from './spelling';
import { encodeWav } from './wav';

const RATE = 16_000;
/** The recorded voice swings once in so many samples, and is loudest in the middle of them. */
const SWING = 144;
const SILENCE = 'pau';
/** A whisper begins so many samples after the other. */
const WHISPER = 16;

const speakers = {
  calm_female: { pitch: 1.75, mouth: 1.17 },
  calm_male: { pitch: 1, mouth: 1 },
  young_female: { pitch: 2.1, mouth: 1.22 },
  young_male: { pitch: 1.25, mouth: 1.06 },
  deep_male: { pitch: 0.8, mouth: 0.93 },
};
type Speaker = keyof typeof speakers;
export const speakerNames = Object.keys(speakers) as [Speaker, ...Speaker[]];

interface Feeling {
  pitch: number;
  melody: number;
  speed: number;
  volume: number;
  whispers?: boolean;
}
const calm: Feeling = { pitch: 1, melody: 1, speed: 1, volume: 1 };
/** A line of a script may begin with one of these in brackets. */
const feelings: Record<string, Feeling> = {
  happy: { pitch: 1.14, melody: 1.6, speed: 1.08, volume: 1 },
  sad: { pitch: 0.92, melody: 0.5, speed: 0.8, volume: 0.7 },
  angry: { pitch: 1.06, melody: 1.3, speed: 1.14, volume: 1.2 },
  whispers: { pitch: 1, melody: 0, speed: 0.92, volume: 0.5, whispers: true },
  surprised: { pitch: 1.25, melody: 2, speed: 1.04, volume: 1 },
};

export interface VoiceRecipe {
  kind: 'voice';
  script: string;
  speaker: Speaker;
  speed: number;
}

let pairs: Map<string, Float32Array> | undefined;

function readPairs(): Map<string, Float32Array> {
  const recorded = new Int8Array(readFileSync(artFile('voice/pairs.bin')));
  // Quiet samples are kept more finely than loud ones.
  const samples = Float32Array.from(recorded, (value) => (Math.sign(value) * (256 ** Math.abs(value / 127) - 1)) / 255);
  let start = 0;
  const found = new Map<string, Float32Array>();
  for (const [pair, swings] of readTable(readFileSync(artFile('voice/pairs.txt'), 'utf8'))) {
    found.set(pair, samples.subarray(start, start + Number(swings) * SWING));
    start += Number(swings) * SWING;
  }
  return found;
}

function together(parts: Float32Array[]): Float32Array {
  const all = new Float32Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

const MARGIN = new Float32Array(2 * SWING);

/** The recording of a few words, with silence around it. */
function joined(words: string[][]): Float32Array {
  pairs ??= readPairs();
  const known = pairs;
  const found = words.flatMap((sounds) =>
    [...sounds, SILENCE].flatMap((sound, index) => {
      const before = sounds[index - 1] ?? SILENCE;
      const pair = known.get(`${before}-${sound}`);
      return pair ? [pair] : [known.get(`${before}-${SILENCE}`)!, known.get(`${SILENCE}-${sound}`)!];
    }),
  );
  return together([MARGIN, ...found, MARGIN]);
}

/** Plays each swing of the recorded voice by itself: closer to the next one for a higher pitch, some twice or never. */
function play(said: Float32Array, speaker: Speaker, feeling: Feeling, speed: number, asks: boolean): Float32Array {
  const { pitch, mouth } = speakers[speaker];
  const chance = random(speaker);
  const sound = new Float32Array(Math.ceil(said.length / speed) + 4 * SWING);
  let at = 2 * SWING;
  const end = said.length - MARGIN.length;
  for (let read = MARGIN.length; read < end; ) {
    const share = read / end;
    const melody = asks && share > 0.7 ? share - 0.7 : 0.06 - 0.14 * share;
    const swing = Math.round(SWING / (pitch * feeling.pitch * (1 + melody * feeling.melody)));
    const middle = (Math.floor(read / SWING) + 0.5) * SWING;
    // Whispers are swings without any order.
    const force = feeling.volume * (feeling.whispers ? (chance() < 0.5 ? -0.3 : 0.3) : 1);
    for (let index = -swing; index < swing; index++) {
      const place = middle + index * mouth;
      const whole = Math.floor(place);
      const value = said[whole]! + (said[whole + 1]! - said[whole]!) * (place - whole);
      sound[at + index]! += value * force * (0.5 + 0.5 * Math.cos((Math.PI * index) / swing));
    }
    const step = feeling.whispers ? WHISPER : swing;
    at += step;
    read += step * speed;
  }
  return sound.subarray(0, at);
}

/** Each with the marks at its end. */
const PHRASES = /[^.!?…。？！,;:—、]+[.!?…。？！,;:—、]*/g;

export async function speak({ script, speaker, speed }: VoiceRecipe): Promise<Buffer> {
  const parts: Float32Array[] = [];
  for (const line of script.split('\n')) {
    const [, tag = '', text = line] = /^\[([a-z]+)\]\s?(.*)$/.exec(line) ?? [];
    const feeling = feelings[tag] ?? calm;
    for (const phrase of (feelings[tag] ? text : line).match(PHRASES) ?? []) {
      const asks = /[?？]/.test(phrase);
      parts.push(play(joined(soundsOf(phrase)), speaker, feeling, speed * feeling.speed, asks));
      parts.push(new Float32Array(RATE * (/[,;:—、]$/.test(phrase) ? 0.15 : 0.35)));
      await nextTurn(); // a long script must not hold up others
    }
  }
  const sound = together(parts);
  const highest = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  return encodeWav(
    sound.map((value) => (value * 0.85) / (highest || 1)),
    RATE,
  );
}
