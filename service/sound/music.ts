// Background music: a mood, an orchestra for it, and a loop of exactly the length that was asked for.
import { random } from '../drawing/random';
import { compose, type Note, type Style, scales } from './composer';
import { type DrumName, drum } from './drums';
import { type InstrumentName, instruments } from './instruments';
import { Mixer } from './mixer';
import { asksFor, asksForAnything } from './request';
import { encodeWav } from './wav';

interface Player {
  instrument: InstrumentName;
  volume: number;
  pan?: number;
  room?: number;
}

interface Mood extends Style {
  name: string;
  /** How people ask for it. */
  words: RegExp;
  players: {
    chords?: Player;
    accompaniment?: Player;
    bass: Player;
    /** One of them plays the tune. */
    tune: readonly Player[];
  };
  kit: readonly DrumName[];
}

const { major, minor, dorian, phrygian, harmonic } = scales;

/** A prompt gets the first that it speaks of. */
export const moods: readonly Mood[] = [
  {
    name: 'retro',
    words: asksFor('8.?bit chip retro pixel arcade 8비트 레트로 픽셀 오락실 rétro'),
    tempo: [132, 152],
    scale: major,
    progressions: [
      [0, 4, 5, 3],
      [0, 3, 4, 0],
      [5, 3, 0, 4],
    ],
    accompaniment: 'running',
    bass: 'bouncing',
    density: 0.95,
    drums: 'steady',
    register: 76,
    players: {
      accompaniment: { instrument: 'chipPulse', volume: 0.16, pan: -0.35, room: 0.05 },
      bass: { instrument: 'chip', volume: 0.3, room: 0 },
      tune: [{ instrument: 'chip', volume: 0.34, pan: 0.15, room: 0.1 }],
    },
    kit: ['kick', 'chipNoise', 'hat'],
  },
  {
    name: 'horror',
    words: asksFor('horror scary creepy haunted ghost nightmare 공포 무서운 유령 악몽 horreur effrayant hanté fantôme'),
    tempo: [52, 62],
    scale: phrygian,
    progressions: [
      [0, 1, 0, 4],
      [0, 5, 1, 0],
    ],
    accompaniment: 'sparse',
    bass: 'held',
    density: 0.45,
    drums: 'distant',
    register: 79,
    players: {
      chords: { instrument: 'choir', volume: 0.16, room: 0.7 },
      accompaniment: { instrument: 'piano', volume: 0.2, pan: -0.3, room: 0.6 },
      bass: { instrument: 'lowStrings', volume: 0.34, room: 0.4 },
      tune: [{ instrument: 'musicBox', volume: 0.3, pan: 0.3, room: 0.7 }],
    },
    kit: ['taiko', 'tom'],
  },
  {
    name: 'epic',
    words: asksFor(
      'epic heroic orchestr trailer grand majestic victory 웅장 장엄 서사 영웅 승리 épique héroïque victoire',
    ),
    tempo: [92, 108],
    scale: minor,
    progressions: [
      [0, 5, 2, 6],
      [5, 6, 0, 0],
      [0, 3, 5, 4],
    ],
    accompaniment: 'pulsing',
    bass: 'driving',
    density: 0.8,
    drums: 'marching',
    register: 69,
    players: {
      chords: { instrument: 'strings', volume: 0.17, room: 0.5 },
      accompaniment: { instrument: 'lowStrings', volume: 0.24, pan: -0.3, room: 0.35 },
      bass: { instrument: 'lowStrings', volume: 0.3, pan: 0.2, room: 0.3 },
      tune: [
        { instrument: 'brass', volume: 0.3, pan: 0.1, room: 0.45 },
        { instrument: 'choir', volume: 0.34, room: 0.6 },
      ],
    },
    kit: ['taiko', 'tom', 'shaker'],
  },
  {
    name: 'combat',
    words: asksFor(
      'combat battle fight boss war. action chase fps. moba. 전투 싸움 보스 전쟁 추격 액션 bataille guerre poursuite',
    ),
    tempo: [138, 156],
    scale: minor,
    progressions: [
      [0, 0, 5, 6],
      [0, 6, 5, 4],
      [0, 2, 5, 6],
    ],
    accompaniment: 'running',
    bass: 'galloping',
    density: 0.75,
    drums: 'heavy',
    register: 71,
    players: {
      chords: { instrument: 'strings', volume: 0.12, room: 0.3 },
      accompaniment: { instrument: 'lowStrings', volume: 0.2, pan: -0.35, room: 0.2 },
      bass: { instrument: 'synthBass', volume: 0.36, room: 0.03 },
      tune: [
        { instrument: 'brass', volume: 0.28, pan: 0.15, room: 0.3 },
        { instrument: 'violin', volume: 0.3, pan: 0.2, room: 0.3 },
      ],
    },
    kit: ['kick', 'snare', 'hat'],
  },
  {
    name: 'tense',
    words: asksFor(
      'tens intense suspense stealth sneak danger dungeon cave soulslike 긴장 잠입 위험 던전 동굴 tendu furtif',
    ),
    tempo: [84, 98],
    scale: harmonic,
    progressions: [
      [0, 0, 5, 4],
      [0, 3, 0, 4],
    ],
    accompaniment: 'pulsing',
    bass: 'halves',
    density: 0.5,
    drums: 'distant',
    register: 67,
    players: {
      chords: { instrument: 'strings', volume: 0.11, room: 0.5 },
      accompaniment: { instrument: 'marimba', volume: 0.26, pan: -0.25, room: 0.35 },
      bass: { instrument: 'softBass', volume: 0.4, room: 0.1 },
      tune: [{ instrument: 'clarinet', volume: 0.24, pan: 0.25, room: 0.45 }],
    },
    kit: ['taiko', 'rim'],
  },
  {
    name: 'melancholy',
    words: asksFor(
      'melanchol sad. sorrow lonely farewell rain. rainy loss. 우울 슬픈 슬픔 외로 이별 쓸쓸 triste mélancol solitude adieu pluie',
    ),
    tempo: [64, 74],
    scale: minor,
    progressions: [
      [0, 5, 2, 6],
      [0, 3, 4, 0],
      [5, 2, 6, 0],
    ],
    accompaniment: 'rolling',
    bass: 'held',
    density: 0.6,
    drums: 'none',
    register: 72,
    players: {
      chords: { instrument: 'warmPad', volume: 0.1, room: 0.5 },
      accompaniment: { instrument: 'piano', volume: 0.26, pan: -0.15, room: 0.35 },
      bass: { instrument: 'softBass', volume: 0.26, room: 0.15 },
      tune: [
        { instrument: 'violin', volume: 0.24, pan: 0.2, room: 0.5 },
        { instrument: 'clarinet', volume: 0.24, pan: 0.2, room: 0.5 },
      ],
    },
    kit: [],
  },
  {
    name: 'mysterious',
    words: asksFor(
      'myster magic space underwater dream ancient temple crystal night 신비 마법 우주 바닷속 꿈 고대 신전 밤 mystér magi espace rêve nuit',
    ),
    tempo: [74, 86],
    scale: dorian,
    progressions: [
      [0, 3, 0, 6],
      [0, 2, 3, 6],
      [3, 0, 6, 0],
    ],
    accompaniment: 'rolling',
    bass: 'held',
    density: 0.55,
    drums: 'none',
    register: 76,
    players: {
      chords: { instrument: 'choir', volume: 0.14, room: 0.7 },
      accompaniment: { instrument: 'harp', volume: 0.26, pan: -0.3, room: 0.5 },
      bass: { instrument: 'softBass', volume: 0.28, room: 0.2 },
      tune: [
        { instrument: 'celesta', volume: 0.26, pan: 0.25, room: 0.6 },
        { instrument: 'flute', volume: 0.24, pan: 0.2, room: 0.6 },
      ],
    },
    kit: [],
  },
  {
    name: 'upbeat',
    words: asksFor(
      'upbeat happy cheer fun. party dance festival casual bounc energetic 경쾌 신나 밝은 즐거 축제 발랄 joyeu entraînant festi gai.',
    ),
    tempo: [112, 126],
    scale: major,
    progressions: [
      [0, 4, 5, 3],
      [0, 3, 4, 4],
      [0, 5, 3, 4],
    ],
    accompaniment: 'offbeat',
    bass: 'bouncing',
    density: 0.85,
    drums: 'dancing',
    register: 74,
    players: {
      accompaniment: { instrument: 'guitar', volume: 0.2, pan: -0.3, room: 0.12 },
      bass: { instrument: 'softBass', volume: 0.42, room: 0.03 },
      tune: [
        { instrument: 'marimba', volume: 0.42, pan: 0.15, room: 0.2 },
        { instrument: 'flute', volume: 0.24, pan: 0.15, room: 0.25 },
      ],
    },
    kit: ['kick', 'snare', 'shaker'],
  },
  {
    name: 'calm',
    words: asksForAnything,
    tempo: [78, 90],
    scale: major,
    progressions: [
      [0, 4, 5, 3],
      [0, 2, 3, 4],
      [3, 4, 2, 5],
    ],
    accompaniment: 'rolling',
    bass: 'halves',
    density: 0.6,
    drums: 'none',
    register: 74,
    players: {
      chords: { instrument: 'warmPad', volume: 0.1, room: 0.45 },
      accompaniment: { instrument: 'harp', volume: 0.28, pan: -0.25, room: 0.3 },
      bass: { instrument: 'softBass', volume: 0.3, room: 0.1 },
      tune: [
        { instrument: 'flute', volume: 0.24, pan: 0.2, room: 0.4 },
        { instrument: 'celesta', volume: 0.3, pan: 0.2, room: 0.4 },
        { instrument: 'guitar', volume: 0.32, pan: 0.2, room: 0.3 },
      ],
    },
    kit: [],
  },
];

export const moodOf = (prompt: string): Mood => moods.find(({ words }) => words.test(prompt)) ?? moods.at(-1)!;

export interface MusicRecipe {
  kind: 'music';
  mood: string;
  seconds: number;
  /** Beats a minute, where somebody has chosen them. */
  tempo?: number | undefined;
  seed: string;
}

export async function playMusic({ mood: name, seconds, tempo, seed }: MusicRecipe): Promise<Buffer> {
  const mood = moods.find((known) => known.name === name)!;
  const score = compose(tempo ? { ...mood, tempo: [tempo, tempo] } : mood, seconds, seed);
  const mixer = new Mixer(seconds, true);
  const beat = 60 / score.tempo;
  const next = random(`${seed} players`);
  const { chords, accompaniment, bass, tune } = mood.players;
  const soloist = tune[Math.floor(next() * tune.length)];

  const perform = (player: Player | undefined, notes: Note[]) => {
    if (!player) return;
    const played = new Map<string, Float32Array>();
    for (const { at, beats, key, force } of notes) {
      const name = `${key} ${beats}`;
      const sound = played.get(name) ?? instruments[player.instrument](440 * 2 ** ((key - 69) / 12), beats * beat);
      played.set(name, sound);
      // Nobody plays like a clock.
      const late = (next() - 0.3) * 0.008;
      mixer.add(sound, at * beat + late, { ...player, volume: player.volume * force * (0.92 + next() * 0.16) });
    }
  };
  perform(chords, score.chords);
  perform(accompaniment, score.accompaniment);
  perform(bass, score.bass);
  perform(soloist, score.tune);
  for (const { at, drum: index, force } of score.drums) {
    const name = mood.kit[index];
    if (name) mixer.add(drum(name), at * beat, { volume: 0.42 * force, pan: index === 2 ? 0.3 : 0, room: 0.12 });
  }
  return encodeWav(await mixer.finish('loudness'));
}
