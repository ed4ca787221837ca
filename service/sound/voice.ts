// A voice that speaks: a throat that buzzes or breathes, and a mouth that takes the shape of each phoneme in turn.
import { setImmediate as nextTurn } from 'node:timers/promises';
import { random } from '../drawing/random';
import { type Phoneme, phonemesOf } from './phonemes';
import { encodeWav } from './wav';

const RATE = 24_000;
const TAU = Math.PI * 2;

interface Shape {
  milliseconds: number;
  /** What the mouth resonates at. */
  formants: readonly [number, number, number];
  /** How loud the throat is, and the breath through it. */
  buzz: number;
  breath?: number;
  /** Noise between tongue and teeth: its frequency and loudness. */
  hiss?: readonly [number, number];
  /** The lips or the tongue stay closed for this share of the time. */
  closed?: number;
}

const vowel = (milliseconds: number, ...formants: [number, number, number]): Shape => ({
  milliseconds,
  formants,
  buzz: 1,
});

const shapes: Record<Phoneme, Shape> = {
  a: vowel(125, 750, 1180, 2500),
  æ: vowel(115, 660, 1700, 2450),
  e: vowel(105, 520, 1880, 2550),
  i: vowel(105, 290, 2300, 3000),
  ɪ: vowel(80, 400, 1990, 2600),
  o: vowel(115, 500, 860, 2400),
  u: vowel(105, 320, 850, 2250),
  ʌ: vowel(95, 630, 1200, 2400),
  ə: vowel(90, 560, 1150, 2450),
  ɯ: vowel(90, 360, 1400, 2350),
  y: { milliseconds: 45, formants: [280, 2250, 3000], buzz: 0.8 },
  w: { milliseconds: 50, formants: [300, 700, 2200], buzz: 0.8 },
  r: { milliseconds: 60, formants: [370, 1250, 1750], buzz: 0.75 },
  l: { milliseconds: 60, formants: [360, 1200, 2750], buzz: 0.75 },
  m: { milliseconds: 70, formants: [250, 1050, 2150], buzz: 0.5 },
  n: { milliseconds: 65, formants: [260, 1600, 2500], buzz: 0.5 },
  ng: { milliseconds: 75, formants: [270, 1950, 2650], buzz: 0.45 },
  h: { milliseconds: 60, formants: [600, 1500, 2500], buzz: 0.05, breath: 0.5 },
  s: { milliseconds: 95, formants: [400, 1700, 2600], buzz: 0, hiss: [6500, 0.051] },
  z: { milliseconds: 75, formants: [350, 1700, 2600], buzz: 0.4, hiss: [6200, 0.027] },
  sh: { milliseconds: 100, formants: [400, 1900, 2600], buzz: 0, hiss: [3200, 0.054] },
  f: { milliseconds: 80, formants: [400, 1200, 2300], buzz: 0, hiss: [4600, 0.021] },
  v: { milliseconds: 60, formants: [300, 1200, 2300], buzz: 0.5, hiss: [4200, 0.011] },
  th: { milliseconds: 65, formants: [350, 1400, 2500], buzz: 0.25, hiss: [5200, 0.018] },
  p: { milliseconds: 85, formants: [400, 900, 2200], buzz: 0, hiss: [1100, 0.06], closed: 0.65 },
  t: { milliseconds: 85, formants: [400, 1750, 2600], buzz: 0, hiss: [4400, 0.068], closed: 0.65 },
  k: { milliseconds: 90, formants: [400, 1850, 2300], buzz: 0, hiss: [2100, 0.068], closed: 0.62 },
  b: { milliseconds: 60, formants: [280, 850, 2200], buzz: 0.35, hiss: [900, 0.03], closed: 0.7 },
  d: { milliseconds: 55, formants: [280, 1700, 2600], buzz: 0.35, hiss: [3600, 0.033], closed: 0.7 },
  g: { milliseconds: 60, formants: [280, 1850, 2250], buzz: 0.35, hiss: [1900, 0.033], closed: 0.68 },
  ch: { milliseconds: 110, formants: [400, 1900, 2600], buzz: 0, hiss: [3300, 0.063], closed: 0.45 },
  j: { milliseconds: 80, formants: [300, 1900, 2600], buzz: 0.35, hiss: [3100, 0.036], closed: 0.5 },
  ' ': { milliseconds: 35, formants: [450, 1400, 2500], buzz: 0 },
  ',': { milliseconds: 230, formants: [450, 1400, 2500], buzz: 0 },
  '.': { milliseconds: 460, formants: [450, 1400, 2500], buzz: 0 },
  '?': { milliseconds: 460, formants: [450, 1400, 2500], buzz: 0 },
};
const isVowel = (phoneme: Phoneme) => shapes[phoneme]!.buzz === 1;

/** The pitch of the throat, the size of the mouth, and how much breath there is in it. */
const speakers = {
  calm_female: { pitch: 196, mouth: 1.16, breath: 0.05, melody: 1 },
  calm_male: { pitch: 112, mouth: 1, breath: 0.035, melody: 1 },
  young_female: { pitch: 242, mouth: 1.22, breath: 0.06, melody: 1.35 },
  young_male: { pitch: 138, mouth: 1.06, breath: 0.035, melody: 1.25 },
  deep_male: { pitch: 84, mouth: 0.9, breath: 0.03, melody: 0.85 },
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
  happy: { pitch: 1.14, melody: 1.6, speed: 1.08, volume: 1.05 },
  sad: { pitch: 0.92, melody: 0.55, speed: 0.8, volume: 0.8 },
  angry: { pitch: 1.06, melody: 1.3, speed: 1.14, volume: 1.3 },
  whispers: { pitch: 1, melody: 0.5, speed: 0.92, volume: 0.6, whispers: true },
  surprised: { pitch: 1.25, melody: 2, speed: 1.04, volume: 1.1 },
};

export interface VoiceRecipe {
  kind: 'voice';
  script: string;
  speaker: Speaker;
  speed: number;
}

/** One phoneme on its way: how it is shaped, for how long, and the pitch at its end. */
interface Moment extends Shape {
  samples: number;
  pitch: number;
  feeling: Feeling;
}

function plan({ script, speaker, speed }: VoiceRecipe): Moment[] {
  const { pitch, melody } = speakers[speaker];
  return script.split('\n').flatMap((line) => {
    const [, tag = '', text = line] = /^\[([a-z]+)\]\s?(.*)$/.exec(line) ?? [];
    const feeling = feelings[tag] ?? calm;
    const phonemes = phonemesOf(feelings[tag] ? text : line);
    return [...sentencesOf(phonemes), [',']].flatMap((sentence) => {
      const asks = sentence.at(-1) === '?';
      const next = random(sentence.join(' '));
      let accent = 0;
      return sentence.map((phoneme, index) => {
        const through = index / sentence.length;
        // Each word is lifted once; the sentence falls, or rises at the end of a question.
        const beginsWord = index === 0 || sentence[index - 1] === ' ' || sentence[index - 1] === ',';
        if (beginsWord) accent = 0.1 + next() * 0.09;
        else if (isVowel(phoneme)) accent *= 0.45;
        const line = 0.09 - 0.2 * through + (asks && through > 0.75 ? (through - 0.75) * 1.5 : 0);
        const isLast = index >= sentence.length - 4;
        const stretch = (isVowel(phoneme) ? 0.92 + accent * 1.6 : 1) * (isLast && isVowel(phoneme) ? 1.35 : 1);
        const shape = shapes[phoneme]!;
        return {
          ...shape,
          samples: Math.round((shape.milliseconds * stretch * RATE) / 1000 / speed / feeling.speed),
          pitch: pitch * feeling.pitch * (1 + (line + accent) * melody * feeling.melody),
          feeling,
        };
      });
    });
  });
}

function sentencesOf(phonemes: Phoneme[]): Phoneme[][] {
  const sentences: Phoneme[][] = [[]];
  for (const phoneme of phonemes) {
    sentences.at(-1)!.push(phoneme);
    if (phoneme === '.' || phoneme === '?') sentences.push([]);
  }
  return sentences.filter((sentence) => sentence.length > 0);
}

/** Rings at a frequency; the lower the width, the longer. */
class Resonator {
  private a = 0;
  private b = 0;
  private c = 0;
  private last = 0;
  private beforeLast = 0;

  tune(frequency: number, width: number): void {
    this.c = -Math.exp((-TAU * width) / RATE);
    this.b = 2 * Math.exp((-Math.PI * width) / RATE) * Math.cos((TAU * frequency) / RATE);
    this.a = 1 - this.b - this.c;
  }

  hear(value: number): number {
    const heard = this.a * value + this.b * this.last + this.c * this.beforeLast;
    this.beforeLast = this.last;
    this.last = heard;
    return heard;
  }
}

/** The folds open slowly, close at once, and stay closed. */
function throat(phase: number): number {
  const [open, close] = [phase / 0.42, (phase - 0.42) / 0.16];
  if (open < 1) return 3 * open ** 2 - 2 * open ** 3;
  return close < 1 ? 1 - close ** 2 : 0;
}

const WIDTHS = [75, 95, 150, 230, 300];
/** The mouth moves on so often. */
const STEP = 48;
const SECONDS_A_TURN = 8;

export async function speak(recipe: VoiceRecipe): Promise<Buffer> {
  const moments = plan(recipe);
  const { mouth, breath: usualBreath } = speakers[recipe.speaker];
  const sound = new Float32Array(moments.reduce((sum, { samples }) => sum + samples, Math.round(RATE * 0.25)));
  const chance = random(recipe.script);
  const resonators = WIDTHS.map(() => new Resonator());
  const teeth = new Resonator();
  const formants = [500, 1500, 2500, 3550, 4500];
  let [buzz, breath, hiss, pitch, phase, tilt, place] = [0, 0, 0, moments[0]?.pitch ?? 100, 0, 0, 0];

  for (const {
    samples,
    formants: wanted,
    buzz: loud,
    breath: air = 0,
    hiss: [edge, noise] = [4000, 0],
    closed = 0,
    pitch: aim,
    feeling,
  } of moments) {
    const start = place;
    teeth.tune(Math.min(edge, RATE * 0.45), edge * 0.3);
    for (; place < start + samples; place++) {
      const isClosed = place - start < samples * closed;
      if ((place - start) % STEP === 0) {
        for (const [index, target] of wanted.entries()) formants[index]! += 0.12 * (target * mouth - formants[index]!);
        for (const [index, resonator] of resonators.entries()) resonator.tune(formants[index]!, WIDTHS[index]!);
        pitch += 0.06 * (aim * (1 + 0.012 * (chance() - 0.5)) - pitch);
      }
      const volume = feeling.volume * (isClosed ? 0.35 : 1);
      buzz += 0.006 * ((feeling.whispers ? 0 : loud * volume) - buzz);
      breath += 0.006 * ((feeling.whispers ? loud * 0.5 + air : loud * usualBreath + air) * volume - breath);
      hiss += (isClosed ? 0.05 : 0.012) * ((isClosed ? 0 : noise * feeling.volume) - hiss);
      phase = (phase + pitch / RATE) % 1;
      const folds = throat(phase);
      const air1 = chance() * 2 - 1;
      const source = folds * buzz + air1 * breath;
      const sharp = source - 0.97 * tilt;
      tilt = source;
      let value = sharp;
      for (const resonator of resonators) value = resonator.hear(value);
      sound[place] = value + teeth.hear(air1 * hiss);
      if (place % (RATE * SECONDS_A_TURN) === 0) await nextTurn();
    }
  }
  let highest = 0;
  for (const value of sound) highest = Math.max(highest, Math.abs(value));
  for (let index = 0; index < sound.length; index++) sound[index]! *= 0.85 / (highest || 1);
  return encodeWav([sound], RATE);
}
