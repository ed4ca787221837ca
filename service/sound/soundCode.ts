// Writes sound as a program for a game: JavaScript that leaves a function `playSound`, which plays on the synthesis
// library's global `Tone` and cleans up when it is done.
import { random } from '../drawing/random';
import { compose, type Note } from './composer';
import { effectOf } from './effects';
import { moodOf } from './music';

const NAMES = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B'];
/**
 * Middle C, key 60, is "C4", and 69 is "A4". The key must be whole, or NAMES has no entry for it;
 * that is why the effects round theirs.
 */
const nameOf = (key: number) => `${NAMES[key % 12]}${Math.floor(key / 12) - 1}`;
/**
 * Going back to a number drops trailing zeros, so 0.50 is written as 0.5 in the program.
 */
const round = (value: number, digits = 2) => Number(value.toFixed(digits));

/**
 * What music and each effect hand to `program`, which wraps it in the function and adds the
 * waiting and the disposal.
 */
interface Program {
  /** How long it plays. */
  seconds: number;
  /** Names of everything that it has made, to be disposed of. */
  parts: string[];
  /**
   * Statements for the inside of an async function, so they may use `await`. They have to declare
   * each name in `parts` at their top level, because the line that disposes of the parts follows
   * in the same scope.
   */
  body: string;
}

/**
 * The lookahead skips empty lines, so they get no trailing spaces.
 */
const indented = (text: string) => text.trim().replace(/^(?=.)/gm, '  ');

/**
 * The prompt is cleaned before it is cut, so runs of blanks don't use up the 80 characters.
 */
function program(prompt: string, { seconds, parts, body }: Program): string {
  // A line break would end the comment and let the prompt run as code.
  const asked = prompt
    .replace(/[\p{C}\p{Zl}\p{Zp}\s]+/gu, ' ')
    .trim()
    .slice(0, 80);
  // The wait is rounded up to a tenth of a second: 12.34 seconds become 12400 milliseconds. It
  // starts when the body has scheduled its notes, and whatever still sounds after it is cut off by
  // `dispose`.
  return `// ${asked}
async function playSound() {
${indented(body)}

  await new Promise((resolve) => setTimeout(resolve, ${Math.ceil(seconds * 10) * 100}));
  for (const part of [${parts.join(', ')}]) part.dispose();
}
`;
}

/** How a mood sounds with the library's instruments. */
const ensembles: Record<string, { lead: string; chords: string; wet: number }> = {
  retro: {
    lead: `{ oscillator: { type: 'pulse', width: 0.3 }, envelope: { attack: 0.005, decay: 0.12, sustain: 0.4, release: 0.08 } }`,
    chords: `{ oscillator: { type: 'square' }, envelope: { attack: 0.005, decay: 0.2, sustain: 0.15, release: 0.1 } }`,
    wet: 0.08,
  },
  calm: {
    lead: `{ oscillator: { type: 'triangle' }, envelope: { attack: 0.03, decay: 0.3, sustain: 0.5, release: 0.9 } }`,
    chords: `{ oscillator: { type: 'fatsine', count: 3, spread: 18 }, envelope: { attack: 0.5, decay: 0.4, sustain: 0.7, release: 1.6 } }`,
    wet: 0.4,
  },
  epic: {
    lead: `{ oscillator: { type: 'fatsawtooth', count: 3, spread: 14 }, envelope: { attack: 0.06, decay: 0.3, sustain: 0.7, release: 0.4 } }`,
    chords: `{ oscillator: { type: 'fatsawtooth', count: 3, spread: 22 }, envelope: { attack: 0.25, decay: 0.4, sustain: 0.7, release: 1.2 } }`,
    wet: 0.35,
  },
  horror: {
    lead: `{ oscillator: { type: 'sine' }, envelope: { attack: 0.01, decay: 0.9, sustain: 0.05, release: 1.4 } }`,
    chords: `{ oscillator: { type: 'fattriangle', count: 3, spread: 45 }, envelope: { attack: 1.2, decay: 0.6, sustain: 0.8, release: 2 } }`,
    wet: 0.6,
  },
};
const ensembleOf: Record<string, keyof typeof ensembles> = {
  combat: 'epic',
  tense: 'horror',
  melancholy: 'calm',
  mysterious: 'calm',
  upbeat: 'retro',
};

/**
 * Turns a composed score into lists of notes in beats, which the written program itself multiplies
 * by the length of a beat.
 */
function music(prompt: string, seed: string): Program {
  const mood = moodOf(prompt);
  // A mood without an ensemble borrows one: "tense" sounds like "horror". A new mood needs an
  // entry in one of the two tables, or this line throws.
  const { lead, chords, wet } = ensembles[mood.name] ?? ensembles[ensembleOf[mood.name]!]!;
  // Sixteen beats at the middle of the mood's range: for 100 to 140 that is 960 / 120 = 8 seconds.
  const seconds = (16 * 60) / ((mood.tempo[0] + mood.tempo[1]) / 2);
  const score = compose(mood, seconds, seed);
  const beat = 60 / score.tempo;
  // A note at 1.5 with key 60 and half a beat becomes `[1.5, 'C4', 0.5]`.
  const list = (notes: Note[]) =>
    notes.map(({ at, beats, key }) => `[${round(at)}, '${nameOf(key)}', ${round(beats)}]`).join(', ');
  // Bass notes of 0.3 beats or less are left out; tune and chords keep theirs.
  const bass = score.bass.filter(({ beats }) => beats > 0.3);
  const beats = score.drums.filter(({ drum }) => drum === 0).map(({ at }) => round(at));
  // Every drum but 0 is played by the one hat, so two may fall on the same time. The program's
  // list is therefore freed of duplicates and sorted as numbers: a noise source must start later
  // each time.
  const hats = score.drums.filter(({ drum }) => drum > 0).map(({ at }) => round(at));
  // Without a kick there is no hat either. The same flag guards `parts` and the body, since
  // disposing of a name that was never declared would fail.
  const hasDrums = beats.length > 0;
  // The two extra seconds leave room for releases and reverb after the last beat.
  return {
    seconds: seconds + 2,
    parts: ['lead', 'chords', 'bass', ...(hasDrums ? ['kick', 'hat'] : []), 'echo', 'room'],
    body: `
const beat = ${round(beat, 4)};
const room = new Tone.Reverb({ decay: 2.6, wet: ${wet} }).toDestination();
await room.ready;
const echo = new Tone.FeedbackDelay({ delayTime: beat * 0.75, feedback: 0.25, wet: 0.18 }).connect(room);

const lead = new Tone.PolySynth(Tone.Synth, ${lead}).connect(echo);
const chords = new Tone.PolySynth(Tone.Synth, ${chords}).connect(room);
const bass = new Tone.MonoSynth({ oscillator: { type: 'triangle' }, filterEnvelope: { baseFrequency: 180, octaves: 2 } }).toDestination();
lead.volume.value = -13;
chords.volume.value = -21;
bass.volume.value = -12;

// When in beats, which note, how long.
const tune = [${list(score.tune)}];
const harmony = [${list(score.chords)}];
const ground = [${list(bass)}];

const start = Tone.now() + 0.1;
const play = (player, notes) => {
  for (const [at, note, length] of notes) player.triggerAttackRelease(note, length * beat, start + at * beat);
};
play(lead, tune);
play(chords, harmony);
play(bass, ground);
${
  hasDrums
    ? `
const kick = new Tone.MembraneSynth({ pitchDecay: 0.03, octaves: 5 }).toDestination();
const hat = new Tone.NoiseSynth({ envelope: { attack: 0.001, decay: 0.05, sustain: 0 } }).toDestination();
kick.volume.value = -13;
hat.volume.value = -26;
for (const at of [${beats.join(', ')}]) kick.triggerAttackRelease('C1', 0.2, start + at * beat);
for (const at of [${[...new Set(hats)].sort((one, other) => one - other).join(', ')}]) hat.triggerAttackRelease(0.05, start + at * beat);
`
    : ''
}`,
  };
}

/**
 * A number between the two bounds, drawn while the program is written; the program itself holds
 * only the result.
 */
type Chance = (from: number, to: number) => number;

/** Effects that a few lines describe well. */
const effects: Record<string, (chance: Chance) => Program> = {
  // The second note starts 0.125 seconds in, is held for 0.4 and fades for 0.3, so all is over at
  // 0.825, within the one second given. It begins while the first still fades, which takes a
  // PolySynth.
  coin: (chance) => {
    // A draw of 83.5 rounds to 84, so the notes are C6 and, five semitones up, F6.
    const key = Math.round(chance(81, 86));
    return {
      seconds: 1,
      parts: ['bell'],
      body: `
const bell = new Tone.PolySynth(Tone.Synth, { oscillator: { type: 'triangle' }, envelope: { attack: 0.002, decay: 0.35, sustain: 0, release: 0.3 } }).toDestination();
bell.volume.value = -4;
const start = Tone.now() + 0.05;
bell.triggerAttackRelease('${nameOf(key)}', 0.07, start);
bell.triggerAttackRelease('${nameOf(key + 5)}', 0.4, start + 0.075);`,
    };
  },
  // One note whose pitch glides up while it is held. The ranges don't overlap, so it rises
  // whatever is drawn: at least from 260 to 620 hertz.
  jump: (chance) => ({
    seconds: 0.6,
    parts: ['voice'],
    body: `
const voice = new Tone.Synth({ oscillator: { type: 'square' }, envelope: { attack: 0.005, decay: 0.2, sustain: 0.1, release: 0.05 } }).toDestination();
voice.volume.value = -6;
const start = Tone.now() + 0.05;
voice.triggerAttackRelease(${round(chance(190, 260), 0)}, 0.22, start);
voice.frequency.exponentialRampToValueAtTime(${round(chance(620, 840), 0)}, start + 0.22);`,
  }),
  // The opposite glide, down to a tenth or so of the pitch. The note is over after 0.37 seconds;
  // the rest of the 0.7 is for echoes, 0.09 seconds apart and each weaker.
  laser: (chance) => ({
    seconds: 0.7,
    parts: ['beam', 'echo'],
    body: `
const echo = new Tone.FeedbackDelay({ delayTime: 0.09, feedback: 0.3, wet: 0.25 }).toDestination();
const beam = new Tone.Synth({ oscillator: { type: 'fatsawtooth', count: 2, spread: 25 }, envelope: { attack: 0.002, decay: 0.28, sustain: 0, release: 0.02 } }).connect(echo);
beam.volume.value = 2;
const start = Tone.now() + 0.05;
beam.triggerAttackRelease(${round(chance(1700, 2400), 0)}, 0.3, start);
beam.frequency.exponentialRampToValueAtTime(${round(chance(110, 180), 0)}, start + 0.28);`,
  }),
  // A low thump between C1 and E1 under noise that grows duller as the filter closes.
  // `setValueAtTime` pins the filter to 4000 hertz at `start`, so that the ramp runs from there.
  explosion: (chance) => ({
    seconds: 2.6,
    parts: ['boom', 'debris', 'veil'],
    body: `
const veil = new Tone.Filter({ type: 'lowpass', frequency: 4000, Q: 0.7 }).toDestination();
const debris = new Tone.NoiseSynth({ noise: { type: 'brown' }, envelope: { attack: 0.004, decay: ${round(chance(1.4, 2))}, sustain: 0 } }).connect(veil);
const boom = new Tone.MembraneSynth({ pitchDecay: 0.12, octaves: 4, envelope: { attack: 0.001, decay: 0.9, sustain: 0 } }).toDestination();
debris.volume.value = 2;
boom.volume.value = -11;
const start = Tone.now() + 0.05;
boom.triggerAttackRelease('${nameOf(Math.round(chance(24, 28)))}', 0.6, start);
debris.triggerAttackRelease(1.8, start);
veil.frequency.setValueAtTime(4000, start);
veil.frequency.exponentialRampToValueAtTime(140, start + 1.6);`,
  }),
  // `start` is read only after `room.ready`, because the reverb takes a while to prepare and the
  // first notes would otherwise be due in the past.
  magic: (chance) => {
    const home = Math.round(chance(72, 77));
    // A major seventh chord with its ninth, going on into the next octave: from 72 it runs C5, E5,
    // G5, B5, D6, G6, B6, D7.
    const notes = [0, 4, 7, 11, 14, 19, 23, 26].map((interval) => `'${nameOf(home + interval)}'`).join(', ');
    return {
      seconds: 3,
      parts: ['sparkle', 'room'],
      body: `
const room = new Tone.Reverb({ decay: 3, wet: 0.5 }).toDestination();
await room.ready;
const sparkle = new Tone.PolySynth(Tone.FMSynth, { harmonicity: 3, modulationIndex: 4, envelope: { attack: 0.005, decay: 0.5, sustain: 0, release: 0.6 } }).connect(room);
sparkle.volume.value = 2;
const start = Tone.now() + 0.05;
[${notes}].forEach((note, index) => sparkle.triggerAttackRelease(note, 0.3, start + index * ${round(chance(0.06, 0.09), 3)}));`,
    };
  },
  'power-up': (chance) => {
    // From 65 the notes are F4, A4, C5 and F5, first one by one, then together at 0.44 seconds
    // after `start`. That chord has faded at 1.59 seconds, before the 1.8 are up.
    const home = Math.round(chance(65, 70));
    const notes = [0, 4, 7, 12].map((interval) => `'${nameOf(home + interval)}'`).join(', ');
    return {
      seconds: 1.8,
      parts: ['fanfare'],
      body: `
const fanfare = new Tone.PolySynth(Tone.Synth, { oscillator: { type: 'fatsawtooth', count: 2, spread: 12 }, envelope: { attack: 0.01, decay: 0.2, sustain: 0.5, release: 0.4 } }).toDestination();
fanfare.volume.value = -7;
const start = Tone.now() + 0.05;
const notes = [${notes}];
notes.forEach((note, index) => fanfare.triggerAttackRelease(note, 0.1, start + index * 0.11));
fanfare.triggerAttackRelease(notes, 0.7, start + notes.length * 0.11);`,
    };
  },
};

/** A prompt that names an effect gets one, any other one music. */
export function writeSoundCode(prompt: string, seed: string): string {
  const next = random(seed);
  // Names that `effects` lacks, such as "door" or "click", give undefined here and so lead to
  // music.
  const effect = effects[effectOf(prompt)];
  // Each call of the chance takes the next number, so adding or moving one inside an effect
  // changes what the later ones get. Music leaves `next` alone and hands the seed to `compose`.
  return program(prompt, effect ? effect((from, to) => from + next() * (to - from)) : music(prompt, seed));
}
