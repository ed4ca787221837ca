// Writes music down: chords, bass, accompaniment, a tune and drums, for a mood and a length. Knows nothing of sound.
import { random } from '../drawing/random';

export interface Note {
  /** In beats from the beginning. */
  at: number;
  beats: number;
  /** As on a piano: 60 is the middle C. */
  key: number;
  /** 1 is the usual loudness. */
  force: number;
}

export interface Style {
  /** Beats a minute, from and to. */
  tempo: readonly [number, number];
  scale: readonly number[];
  /** Four chords each, as steps of the scale. */
  progressions: readonly (readonly number[])[];
  accompaniment: keyof typeof figures;
  bass: keyof typeof basses;
  /** How many of the tune's possible notes are played. */
  density: number;
  drums: keyof typeof beats;
  /** Where the tune lies, as a key. */
  register: number;
}

interface Score {
  tempo: number;
  beats: number;
  chords: Note[];
  accompaniment: Note[];
  bass: Note[];
  tune: Note[];
  drums: { at: number; drum: number; force: number }[];
}

export const scales = {
  major: [0, 2, 4, 5, 7, 9, 11],
  minor: [0, 2, 3, 5, 7, 8, 10],
  dorian: [0, 2, 3, 5, 7, 9, 10],
  phrygian: [0, 1, 3, 5, 7, 8, 10],
  harmonic: [0, 2, 3, 5, 7, 8, 11],
} as const;

const BEATS_A_BAR = 4;
const BARS_A_PART = 4;

/** What is played of a chord in a bar: [beat, length, note of the chord, force]. */
const figures = {
  none: [],
  slow: [
    [0, 1, 0, 1],
    [1, 1, 1, 0.8],
    [2, 1, 2, 0.9],
    [3, 1, 3, 0.8],
  ],
  rolling: [0, 1, 2, 3, 4, 3, 2, 1].map((note, index) => [index / 2, 0.5, note, index % 4 === 0 ? 1 : 0.75]),
  running: Array.from({ length: 16 }, (_, index) => [
    index / 4,
    0.25,
    [0, 2, 1, 2, 3, 2, 1, 2][index % 8]!,
    index % 4 === 0 ? 1 : 0.6,
  ]),
  offbeat: [0.5, 1.5, 2.5, 3.5].flatMap((at) => [0, 1, 2].map((note) => [at, 0.3, note, 0.8])),
  pulsing: Array.from({ length: 8 }, (_, index) => [index / 2, 0.3, 0, index % 2 === 0 ? 1 : 0.7]),
  sparse: [
    [0, 2, 2, 0.8],
    [2.5, 1.5, 4, 0.6],
  ],
} satisfies Record<string, number[][]>;

/** [beat, length, interval in steps of the scale] */
const basses = {
  held: [[0, 4, 0]],
  halves: [
    [0, 1.9, 0],
    [2, 1.9, 4],
  ],
  walking: [
    [0, 0.9, 0],
    [1, 0.9, 2],
    [2, 0.9, 4],
    [3, 0.9, 2],
  ],
  bouncing: [
    [0, 0.7, 0],
    [1.5, 0.4, 0],
    [2, 0.7, 4],
    [3, 0.4, 0],
    [3.5, 0.4, 4],
  ],
  driving: Array.from({ length: 8 }, (_, index) => [index / 2, 0.42, index === 7 ? 4 : 0]),
  galloping: [0, 1, 2, 3].flatMap((beat) => [
    [beat, 0.4, 0],
    [beat + 0.5, 0.2, 0],
    [beat + 0.75, 0.2, 0],
  ]),
} satisfies Record<string, number[][]>;

/** For each of the style's drums: where it is hit in a bar, in sixteenths. */
const beats = {
  none: [],
  soft: [[0], [8], [0, 2, 4, 6, 8, 10, 12, 14]],
  steady: [
    [0, 8, 10],
    [4, 12],
    [0, 2, 4, 6, 8, 10, 12, 14],
  ],
  dancing: [
    [0, 6, 8, 14],
    [4, 12],
    [2, 6, 10, 14],
  ],
  marching: [
    [0, 3, 6, 8, 11, 14],
    [4, 12, 15],
    [0, 4, 8, 12],
  ],
  heavy: [
    [0, 3, 8, 10],
    [4, 12],
    [0, 2, 4, 6, 8, 10, 12, 14],
  ],
  distant: [[0], [11], []],
} satisfies Record<string, number[][]>;

/** Rhythms of two bars for the tune: where a note begins, in beats. */
const rhythms = [
  [0, 1, 1.5, 2, 4, 5, 5.5, 6],
  [0, 1.5, 2, 3, 4, 5.5, 6],
  [0, 2, 3, 3.5, 4, 6],
  [0, 0.5, 1, 2, 3, 4, 4.5, 5, 6],
  [0, 3, 4, 5, 6, 7],
  [1, 1.5, 2, 3, 4, 5, 6],
];

/** A length that is a whole number of bars repeats without a seam. */
export function compose(style: Style, seconds: number, seed: string): Score {
  const next = random(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(next() * list.length)]!;
  const wished = style.tempo[0] + next() * (style.tempo[1] - style.tempo[0]);
  const parts = Math.max(1, Math.round((seconds * wished) / 60 / BEATS_A_BAR / BARS_A_PART));
  const total = parts * BARS_A_PART * BEATS_A_BAR;
  const home = 48 + Math.floor(next() * 12);

  const keyOf = (step: number) => home + 12 * Math.floor(step / 7) + style.scale[((step % 7) + 7) % 7]!;
  const score: Score = {
    tempo: (total * 60) / seconds,
    beats: total,
    chords: [],
    accompaniment: [],
    bass: [],
    tune: [],
    drums: [],
  };

  const main = pick(style.progressions);
  const others = style.progressions.filter((progression) => progression !== main);
  const second = others.length > 0 ? pick(others) : main;
  const themes = [writeTheme(main, 0), writeTheme(second, 2)];

  /** A tune of four bars: two bars, then the same rhythm again, which comes to rest. */
  function writeTheme(progression: readonly number[], higher: number) {
    const rhythm = pick(rhythms).filter((at) => at % 4 === 0 || next() < style.density);
    const middle = Math.round(((style.register - home) * 7) / 12) + higher;
    let step = middle;
    return [0, 8].flatMap((half) =>
      rhythm.map((start, index) => {
        const at = half + start;
        const root = progression[Math.floor(at / BEATS_A_BAR)]!;
        const isLast = half === 8 && index === rhythm.length - 1;
        const leap = next() < 0.2 ? 2 : 1;
        step += (next() < 0.5 + (middle - step) * 0.12 ? 1 : -1) * leap;
        // Strong beats, and the end, belong to the chord.
        if (at % 2 === 0 || isLast) step = nearestOfChord(step, isLast ? progression[3]! : root);
        const until = index === rhythm.length - 1 ? 8 : rhythm[index + 1]!;
        return { at, beats: Math.min(2.5, until - start) * 0.95, step, force: at % 4 === 0 ? 1 : 0.82 };
      }),
    );
  }

  for (let part = 0; part < parts; part++) {
    // A A B A, and so on; the tune rests now and then, so that it is heard anew.
    const isSecond = part % 4 === 2;
    const progression = isSecond ? second : main;
    const begin = part * BARS_A_PART * BEATS_A_BAR;
    const isOpening = parts > 2 && part === 0;
    const rests = parts > 5 && part % 6 === 4;

    for (const [bar, root] of progression.entries()) {
      const at = begin + bar * BEATS_A_BAR;
      // All within one octave, so that the voices hardly move from chord to chord.
      for (const third of [0, 2, 4]) {
        score.chords.push({ at, beats: BEATS_A_BAR, key: keyOf(((root + third) % 7) + 7), force: 1 });
      }
      const spread = [root, root + 2, root + 4, root + 7, root + 9].map((step) => keyOf(step + (root > 3 ? 0 : 7)));
      for (const [beat, length, note, force] of figures[style.accompaniment]) {
        score.accompaniment.push({ at: at + beat!, beats: length!, key: spread[note!]!, force: force! });
      }
      for (const [beat, length, interval] of basses[style.bass]) {
        const low = root > 4 ? root - 7 : root;
        score.bass.push({
          at: at + beat!,
          beats: length!,
          key: keyOf(low + interval!) - 12,
          force: beat === 0 ? 1 : 0.8,
        });
      }
      if (!(isOpening && bar < 2) && !rests) {
        for (const [drum, sixteenths] of beats[style.drums].entries()) {
          for (const sixteenth of sixteenths) {
            const force = (sixteenth % 4 === 0 ? 1 : 0.65) * (0.9 + next() * 0.15);
            score.drums.push({ at: at + sixteenth / 4, drum, force });
          }
        }
        // A fill leads into the next part.
        if (bar === BARS_A_PART - 1 && beats[style.drums].length > 0) {
          for (const sixteenth of [13, 14, 15])
            score.drums.push({ at: at + sixteenth / 4, drum: 1, force: 0.4 + (sixteenth - 12) * 0.12 });
        }
      }
    }
    if (rests) continue;
    for (const { step, at, ...note } of themes[isSecond ? 1 : 0]!) {
      // The second time round it is told a little differently.
      const turned = part % 4 === 1 && at % 4 === 3 ? step + 1 : step;
      score.tune.push({ ...note, at: begin + at, key: keyOf(turned) });
    }
  }
  return score;
}

function nearestOfChord(step: number, root: number): number {
  const inChord = (candidate: number) => [0, 2, 4].includes((((candidate - root) % 7) + 7) % 7);
  return [0, 1, -1, 2, -2].map((away) => step + away).find(inChord) ?? step;
}
