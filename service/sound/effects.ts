// Sound effects: each kind is a few layers of tones that glide and noise that is filtered.
import { random } from '../drawing/random';
import { hit } from './drums';
import { instruments } from './instruments';
import { Mixer } from './mixer';
import { asksFor, asksForAnything } from './request';
import { encodeWav, RATE } from './wav';

/**
 * Gives numbers from 0 up to, but not including, 1; picking from a list by Math.floor depends on
 * that.
 */
type Chance = () => number;

const TAU = Math.PI * 2;

/** A value at each share of the time from 0 to 1, straight lines between them. */
type Curve = readonly (readonly [share: number, value: number])[];

/**
 * The points must be in ascending order of share. Before the first point its value holds, and from
 * the last point on the last value. For fall() at 0.13, halfway between 0.01 and 0.25, the result
 * is halfway from 1 to 0.45: 0.725.
 */
function valueAt(curve: Curve, share: number): number {
  const next = curve.findIndex(([at]) => at > share);
  if (next === -1) return curve.at(-1)![1];
  if (next === 0) return curve[0]![1];
  const [[from, before], [to, after]] = [curve[next - 1]!, curve[next]!];
  return before + ((after - before) * (share - from)) / (to - from);
}

/** The rate at which curves are followed; straight lines in between. */
const CONTROL = 64;

/**
 * Calls make once for each sample, strictly in order. The callers count on this, because they keep
 * phases and filter memories in variables outside of make. The values array is reused and changed
 * in place, so make must read it at once and not hold on to it.
 */
function shaped(
  seconds: number,
  curves: readonly Curve[],
  make: (values: number[], index: number) => number,
): Float32Array {
  const sound = new Float32Array(Math.round(seconds * RATE));
  for (let start = 0; start < sound.length; start += CONTROL) {
    const values = curves.map((curve) => valueAt(curve, start / sound.length));
    // In the last block this share can go beyond 1; valueAt then stays at the curve's last value.
    const later = curves.map((curve) => valueAt(curve, (start + CONTROL) / sound.length));
    const steps = values.map((value, index) => (later[index]! - value) / CONTROL);
    for (let index = start; index < Math.min(sound.length, start + CONTROL); index++) {
      sound[index] = make(values, index);
      // Stepped only after make has run, so the first sample of a block gets exactly the curve's
      // value.
      for (let curve = 0; curve < values.length; curve++) values[curve]! += steps[curve]!;
    }
  }
  return sound;
}

/** A tone whose frequency and loudness follow curves; `edge` 0 is a sine, 1 almost a square. */
function glide(seconds: number, frequency: Curve, volume: Curve, edge = 0): Float32Array {
  // Summed up and not calculated from the time, so that the wave stays unbroken while the pitch
  // moves.
  let phase = 0;
  return shaped(seconds, [frequency, volume], ([pitch, loudness]) => {
    phase += (TAU * pitch!) / RATE;
    const wave = Math.sin(phase);
    // tanh flattens the tops of the sine. At edge 1 the wave is multiplied by 6 first, so it
    // spends most of its time near its limit; the factor 0.8 makes up for the greater loudness of
    // such a wave.
    return loudness! * (edge === 0 ? wave : Math.tanh(wave * (1 + edge * 5)) * 0.8);
  });
}

/** Noise around a frequency that moves; `narrow` is from 0 (wide) to 1 (a whistle). */
function rush(seconds: number, frequency: Curve, volume: Curve, narrow: number, chance: Chance): Float32Array {
  // The filter's memory: it must outlive the single sample, or nothing would be filtered.
  let [low, band, dull] = [0, 0, 0];
  // The less damping, the more the filter rings at its own frequency: 1 for narrow 0, 0.54 for 0.5
  // and 0.08 for 1. It never reaches 0, where the ringing would no longer die away.
  const damping = 1 - 0.92 * narrow;
  return shaped(seconds, [frequency, volume], ([pitch, loudness]) => {
    // The pitch is capped at an eighth of the sample rate, which keeps tuning at about 0.77 or
    // less. This kind of filter runs out of control when the tuning gets too large.
    const tuning = 2 * Math.sin((Math.PI * Math.min(pitch!, RATE / 8)) / RATE);
    // Low has to be updated before band, which already uses the new low. Calculating both from the
    // old values would make the filter less stable.
    low += tuning * band;
    band += tuning * (chance() * 2 - 1 - low - damping * band);
    // Above its frequency noise hisses: it is heard once more through a veil.
    dull += Math.min(1, tuning * 1.6) * (band - dull);
    // A narrow band lets less noise through, so it is raised, up to double.
    return loudness! * dull * (1 + narrow);
  });
}

/**
 * What is left out is filled in by playEffect: at 0, volume 1, pan 0 and room 0.15. Times are in
 * seconds from the beginning of the effect.
 */
interface Layer {
  sound: Float32Array;
  at?: number;
  volume?: number;
  pan?: number;
  room?: number;
}

/**
 * The name is what a recipe refers to, so it must be unique, and renaming an effect makes recipes
 * with the old name unplayable.
 */
interface Effect {
  name: string;
  /** How people ask for it. */
  words: RegExp;
  /**
   * One chance serves all layers, and rush takes a number from it for every sample. Changing the
   * order of the layers, or the length of a rush, therefore changes all that is drawn afterwards,
   * also for a seed used before.
   */
  layers(chance: Chance): Layer[];
}

const between = (chance: Chance, from: number, to: number) => from + chance() * (to - from);
const times = (count: number, make: (index: number) => Layer): Layer[] =>
  Array.from({ length: count }, (_, index) => make(index));
/**
 * A loudness that jumps up and dies away. The shares stretch with the sound: the rise takes 3.4
 * milliseconds of a laser's 0.34 seconds, but 16 of a rush of 1.6.
 */
const fall = (to = 0): Curve => [
  [0, 0],
  [0.01, 1],
  [0.25, 0.45],
  [0.6, 0.14],
  [1, to],
];
const swell: Curve = [
  [0, 0],
  [0.4, 1],
  [1, 0],
];
const ring = (frequency: number, instrument: keyof typeof instruments = 'celesta', seconds = 0.6) =>
  instruments[instrument](frequency, seconds);

/** A prompt gets the first that it speaks of. */
export const effects: readonly Effect[] = [
  {
    name: 'footsteps',
    words: asksFor('footstep step. steps walking 발소리 발걸음 걷는_소리 bruit_de_pas bruits_de_pas pas.'),
    // The steps come 0.46 seconds apart, up to 0.03 late, on alternating sides. Each draws its own
    // `below`, which is part of the seed of the noise in hit, so the four do not share the same
    // noise.
    layers: (chance) =>
      times(4, (index) => ({
        at: index * 0.46 + chance() * 0.03,
        sound: hit({
          seconds: 0.22,
          skin: { from: between(chance, 130, 170), to: 62, falls: 0.02, fades: 0.035, volume: 0.32 },
          noise: { above: 500, below: between(chance, 2200, 3800), fades: 0.028, volume: 1.3, attack: 0.004 },
        }),
        pan: index % 2 === 0 ? -0.25 : 0.25,
        volume: 0.8 + chance() * 0.2,
      })),
  },
  {
    name: 'coin',
    words: asksFor('coin pick_up pickup collect loot gold reward 동전 코인 획득 보상 골드 pièce ramass récompense'),
    layers: (chance) => {
      // Both later notes are built on this one, so the interval stays the same at any pitch: 1000
      // is followed by 1335, about a fourth higher, together with its octave 2670.
      const base = between(chance, 950, 1150);
      return [
        { sound: ring(base, 'musicBox', 0.1), volume: 0.8 },
        { at: 0.075, sound: ring(base * 1.335, 'musicBox', 0.5), volume: 1 },
        { at: 0.075, sound: ring(base * 2.67, 'celesta', 0.5), volume: 0.3 },
      ];
    },
  },
  {
    name: 'power-up',
    words: asksFor(
      'power.?up level.?up win. wins. victory success achievement upgrade unlock fanfare 레벨업 레벨_업 승리 성공 강화 파워업 업적 niveau victoire réussi succès',
    ),
    layers: (chance) => {
      const root = between(chance, 480, 560);
      // Intervals in semitones, a major chord going up: from a root of 480 the octave is 960 and
      // the last note about 1210. That last one is held longer, on brass.
      return [0, 4, 7, 12, 16].map((interval, index) => ({
        at: index * 0.085,
        sound: instruments[index === 4 ? 'brass' : 'musicBox'](root * 2 ** (interval / 12), index === 4 ? 0.55 : 0.3),
        volume: index === 4 ? 0.55 : 0.7,
        room: 0.35,
      }));
    },
  },
  {
    name: 'defeat',
    words: asksFor(
      'game.?over lose. loses. losing defeat fail death dies 패배 실패 게임_오버 죽는 défaite échec mort.',
    ),
    layers: (chance) => {
      const root = between(chance, 300, 350);
      // Semitones downwards; from 300 the last note is at about 189. The first three last 0.2
      // seconds and start 0.28 apart, which leaves gaps between them, while the last is held.
      return [0, -1, -3, -8].map((interval, index) => ({
        at: index * 0.28,
        sound: instruments.brass(root * 2 ** (interval / 12), index === 3 ? 0.9 : 0.2),
        volume: 0.7,
        room: 0.35,
      }));
    },
  },
  {
    name: 'jump',
    words: asksFor('jump hop. hops. bounce spring 점프 뛰어 튀는 saut rebond'),
    layers: (chance) => {
      // The tone climbs to 3.1 times this pitch: 200 is at 340 after a third of the time and ends
      // at 620.
      const low = between(chance, 190, 260);
      return [
        {
          sound: glide(
            0.26,
            [
              [0, low],
              [0.35, low * 1.7],
              [1, low * 3.1],
            ],
            fall(),
            0.25,
          ),
          volume: 0.8,
        },
        {
          sound: rush(
            0.2,
            [
              [0, 500],
              [1, 3200],
            ],
            swell,
            0.3,
            chance,
          ),
          volume: 0.25,
        },
      ];
    },
  },
  {
    name: 'laser',
    words: asksFor('laser blaster ray.?gun 레이저 광선 rayon'),
    layers: (chance) => {
      // The second glide runs slightly above the first, so the two beat against each other: with
      // 2000 and 2024 that is 24 times a second at the start, and slower as they fall.
      const high = between(chance, 1700, 2500);
      return [
        {
          sound: glide(
            0.34,
            [
              [0, high],
              [0.2, high * 0.5],
              [1, high * 0.07],
            ],
            fall(),
            0.7,
          ),
          volume: 0.7,
        },
        {
          sound: glide(
            0.34,
            [
              [0, high * 1.012],
              [0.2, high * 0.52],
              [1, high * 0.075],
            ],
            fall(),
            0.2,
          ),
          volume: 0.5,
          pan: 0.3,
        },
        {
          sound: rush(
            0.08,
            [
              [0, 6000],
              [1, 2500],
            ],
            fall(),
            0.1,
            chance,
          ),
          volume: 0.4,
        },
      ];
    },
  },
  {
    name: 'explosion',
    words: asksFor('explo blast bomb boom detonat 폭발 폭탄 펑 détonation'),
    // A thud, a wide roar, a deeper one to the side and nine bits of debris. The debris hits have
    // the same numbers and so the same noise seed; only time and place tell them apart.
    layers: (chance) => [
      {
        sound: hit({
          seconds: 0.9,
          skin: { from: between(chance, 120, 160), to: 32, falls: 0.09, fades: 0.3, volume: 0.55 },
        }),
      },
      {
        sound: rush(
          2.2,
          [
            [0, 3800],
            [0.08, 1300],
            [0.4, 420],
            [1, 130],
          ],
          [
            [0, 0],
            [0.004, 1],
            [0.12, 0.62],
            [0.45, 0.24],
            [1, 0],
          ],
          0,
          chance,
        ),
        volume: 1.3,
        room: 0.3,
      },
      {
        sound: rush(
          1.6,
          [
            [0, 900],
            [1, 90],
          ],
          fall(),
          0.2,
          chance,
        ),
        volume: 1.1,
        pan: -0.4,
      },
      ...times(9, () => ({
        at: between(chance, 0.15, 1.3),
        sound: hit({ seconds: 0.12, noise: { above: 900, below: 5000, fades: 0.014, volume: 1 } }),
        volume: 0.22,
        pan: chance() * 1.6 - 0.8,
      })),
    ],
  },
  {
    name: 'thunder',
    words: asksFor('thunder lightning storm 천둥 번개 폭풍 tonnerre orage foudre'),
    // A crack first, then the rolling. The rolling's loudness has three peaks, at about 0.16, 1.2
    // and 2.6 seconds.
    layers: (chance) => [
      {
        sound: rush(
          0.5,
          [
            [0, 7000],
            [0.2, 2500],
            [1, 500],
          ],
          fall(),
          0,
          chance,
        ),
        volume: 1.1,
      },
      {
        at: 0.05,
        sound: rush(
          3.6,
          [
            [0, 380],
            [0.3, 170],
            [0.55, 240],
            [1, 70],
          ],
          [
            [0, 0],
            [0.03, 1],
            [0.2, 0.5],
            [0.32, 0.8],
            [0.6, 0.4],
            [0.7, 0.55],
            [1, 0],
          ],
          0.25,
          chance,
        ),
        volume: 1.6,
        room: 0.5,
      },
    ],
  },
  {
    name: 'gun',
    words: asksFor('gun. guns gunshot shot rifle pistol cannon 총 대포 발사 fusil pistolet canon. tir.'),
    // The bang is dry and short; the tail starts 0.02 seconds later, so that it does not blur the
    // bang, and has far more room.
    layers: (chance) => [
      {
        sound: hit({
          seconds: 0.35,
          skin: { from: 240, to: 60, falls: 0.018, fades: 0.06, volume: 1 },
          noise: { above: 300, below: between(chance, 6000, 9000), fades: 0.04, volume: 1.6 },
        }),
      },
      {
        at: 0.02,
        sound: rush(
          0.8,
          [
            [0, 1600],
            [1, 250],
          ],
          fall(),
          0.1,
          chance,
        ),
        volume: 0.5,
        room: 0.5,
      },
    ],
  },
  {
    name: 'sword',
    words: asksFor('sword blade slash knife dagger 장검 검을 검이 칼 베기 épée lame couteau'),
    layers: (chance) => {
      // The four partials are not whole multiples of each other, which makes them sound like metal
      // and not like a musical note. They get quieter upwards: 0.3, 0.15, 0.1 and 0.075. The swing
      // is loudest after about 0.1 seconds, shortly before the blade rings at 0.15.
      const steel = between(chance, 1900, 2500);
      return [
        {
          sound: rush(
            0.26,
            [
              [0, 900],
              [0.55, 5200],
              [1, 2600],
            ],
            swell,
            0.45,
            chance,
          ),
          volume: 0.9,
        },
        ...[1, 1.47, 2.09, 2.56].map((ratio, index) => ({
          at: 0.15,
          sound: instruments.celesta(steel * ratio, 0.5),
          volume: 0.3 / (index + 1),
          room: 0.3,
        })),
        {
          at: 0.15,
          sound: hit({ seconds: 0.1, noise: { above: 3500, below: 14_000, fades: 0.012, volume: 1 } }),
          volume: 0.7,
        },
      ];
    },
  },
  {
    name: 'door',
    words: asksFor('door gate. creak hinge chest_open 문이 문을 문_ 삐걱 상자_여는 porte grince'),
    layers: (chance) => {
      const pitch = between(chance, 190, 260);
      // Lives outside the callback, since it has to carry on from one sample to the next.
      let phase = 0;
      // Wood that sticks and slips: short clicks, ever closer together, on the door's own tone.
      const creak = shaped(
        0.95,
        [
          [
            [0, 24],
            [0.5, 52],
            [0.8, 40],
            [1, 75],
          ],
          [
            [0, 0],
            [0.1, 0.7],
            [0.7, 1],
            [1, 0],
          ],
        ],
        ([rate, loudness]) => {
          // Runs from 0 to 1 between two clicks; the wrap back to 0 starts the next one.
          phase = (phase + rate! / RATE) % 1;
          // Seconds since the last click: a phase of 0.5 at 50 clicks a second is 0.01.
          const since = phase / rate!;
          // Every click is a small burst of three tones that fades before the next. At 24 clicks a
          // second it is practically gone by then; at 75 about 8 % is left, so the clicks begin to
          // run together.
          return (
            loudness! *
            Math.exp(-since * 190) *
            (Math.sin(TAU * pitch * 2.1 * since) +
              0.7 * Math.sin(TAU * pitch * 5.3 * since) +
              0.4 * Math.sin(TAU * pitch * 9.7 * since))
          );
        },
      );
      // The door falls shut at 1.02, just after the 0.95 seconds of the creak are over. Whoever
      // makes the creak longer has to move the two later layers.
      return [
        { sound: creak, volume: 0.6, pan: -0.15, room: 0.3 },
        {
          at: 1.02,
          sound: hit({
            seconds: 0.5,
            skin: { from: 135, to: 68, falls: 0.03, fades: 0.1, volume: 1.1 },
            noise: { above: 120, below: 1800, fades: 0.05, volume: 1.1 },
          }),
          room: 0.35,
        },
        { at: 1.1, sound: ring(820, 'marimba', 0.1), volume: 0.25 },
      ];
    },
  },
  {
    name: 'hit',
    words: asksFor('hit. hits. punch impact kick smash damage hurt 타격 주먹 충격 때리 피격 coup choc'),
    // The skin gives the body of the blow and the noise its slap; only the pitch of the skin and
    // the rush differ from one seed to the next.
    layers: (chance) => [
      {
        sound: hit({
          seconds: 0.3,
          skin: { from: between(chance, 190, 250), to: 55, falls: 0.025, fades: 0.07, volume: 1.2 },
          noise: { above: 250, below: 3600, fades: 0.03, volume: 1.5 },
        }),
      },
      {
        sound: rush(
          0.12,
          [
            [0, 2800],
            [1, 700],
          ],
          fall(),
          0.2,
          chance,
        ),
        volume: 0.5,
      },
    ],
  },
  {
    name: 'magic',
    words: asksFor(
      'magic spell cast. casting heal. healing teleport enchant sparkle portal 마법 주문 회복 치유 포탈 텔레포트 magi sort. soin téléport',
    ),
    layers: (chance) => {
      // The sparkles keep to five notes of the scale on this root, so whatever is drawn fits
      // together and with the choir an octave below. They climb an octave after every five: index
      // 10 with interval 7 from a root of 600 gives about 3,600.
      const root = between(chance, 600, 760);
      return [
        {
          sound: rush(
            1.3,
            [
              [0, 900],
              [0.6, 5200],
              [1, 7000],
            ],
            swell,
            0.7,
            chance,
          ),
          volume: 0.3,
          room: 0.6,
        },
        { sound: instruments.choir(root / 2, 0.9), volume: 0.35, room: 0.7 },
        ...times(14, (index) => ({
          at: 0.08 + index * 0.055 + chance() * 0.03,
          sound: ring(
            root * 2 ** ([0, 2, 4, 7, 9][Math.floor(chance() * 5)]! / 12 + Math.floor(index / 5)),
            'celesta',
            0.4,
          ),
          volume: 0.25 + chance() * 0.2,
          pan: chance() * 1.6 - 0.8,
          room: 0.6,
        })),
      ];
    },
  },
  {
    name: 'fire',
    words: asksFor('fire flame burn torch campfire 불꽃 화염 모닥불 타오르 feu flamme brûl'),
    // The rush breathes in and out twice. The crackles draw their own lower limit each, so they
    // differ in their noise as well as in loudness and place, and they start before 2.4 seconds,
    // inside the 2.6 of the rush.
    layers: (chance) => [
      {
        sound: rush(
          2.6,
          [
            [0, 300],
            [0.3, 520],
            [0.6, 340],
            [1, 420],
          ],
          [
            [0, 0],
            [0.12, 1],
            [0.4, 0.7],
            [0.7, 1],
            [1, 0],
          ],
          0.1,
          chance,
        ),
        volume: 0.9,
      },
      ...times(34, () => ({
        at: between(chance, 0.1, 2.4),
        sound: hit({
          seconds: 0.05,
          noise: { above: between(chance, 900, 2600), below: 9000, fades: between(chance, 0.002, 0.009), volume: 1.4 },
        }),
        volume: 0.15 + chance() * 0.5,
        pan: chance() * 1.6 - 0.8,
      })),
    ],
  },
  {
    name: 'water',
    words: asksFor(
      'water splash swim drip bubble rain. rainy river ocean wave. waves 물소리 물방울 첨벙 바다 강물 물에 빗소리 eau. pluie éclabouss bulle vague',
    ),
    layers: (chance) => [
      {
        sound: rush(
          1.1,
          [
            [0, 700],
            [0.1, 2600],
            [1, 900],
          ],
          fall(),
          0.15,
          chance,
        ),
        volume: 0.9,
      },
      ...times(16, () => {
        // Drawn once for each drop because both ends of the glide need it: a drop at 500 rises to
        // 950.
        const pitch = between(chance, 380, 1300);
        return {
          at: between(chance, 0.05, 1.2),
          sound: glide(
            0.09,
            [
              [0, pitch],
              [1, pitch * 1.9],
            ],
            fall(),
          ),
          volume: 0.1 + chance() * 0.28,
          pan: chance() * 1.4 - 0.7,
          room: 0.3,
        };
      }),
    ],
  },
  {
    name: 'roar',
    words: asksFor(
      'roar growl monster dragon beast zombie 포효 괴물 용의 드래곤 몬스터 으르렁 rugi grogn monstre bête',
    ),
    layers: (chance) => {
      // The pitch of the whole roar depends on this number; the curve goes up to 1.7 times of it
      // and ends below where it began.
      const throat = between(chance, 62, 85);
      const pitch: Curve = [
        [0, throat],
        [0.2, throat * 1.7],
        [0.6, throat * 1.45],
        [1, throat * 0.7],
      ];
      // Voice and breath both follow this loudness, so they swell together although they last 1.7
      // and 1.6 seconds.
      const body: Curve = [
        [0, 0],
        [0.15, 1],
        [0.6, 0.8],
        [1, 0],
      ];
      let [phase, flutter, low, band] = [0, 0, 0, 0];
      const voice = shaped(
        1.7,
        [
          pitch,
          body,
          [
            [0, 380],
            [0.25, 900],
            [0.6, 760],
            [1, 300],
          ],
        ],
        ([frequency, loudness, mouth]) => {
          // Noise smoothed until it only drifts slowly around 0. It bends the pitch in the next
          // line, without which the voice would hum like a machine.
          flutter += 0.02 * (chance() * 2 - 1 - flutter);
          phase = (phase + (frequency! * (1 + flutter * 2.5)) / RATE) % 1;
          // A falling sawtooth from 1 to -1, rough like vocal cords, mixed with noise.
          const breath = (1 - 2 * phase) * 0.7 + (chance() * 2 - 1) * 0.5;
          // The same filter as in rush, here shaped like a mouth that opens and closes. It needs
          // no cap because the mouth's curve stays at 900 or less.
          const tuning = 2 * Math.sin((Math.PI * mouth!) / RATE);
          low += tuning * band;
          band += tuning * (breath - low - 0.35 * band);
          return loudness! * (band * 0.8 + low * 0.5);
        },
      );
      return [
        { sound: voice, room: 0.4 },
        {
          sound: rush(
            1.6,
            [
              [0, 300],
              [0.3, 1100],
              [1, 260],
            ],
            body,
            0.4,
            chance,
          ),
          volume: 0.35,
          room: 0.4,
        },
      ];
    },
  },
  {
    name: 'wind',
    words: asksFor('wind. windy whoosh swoosh swing air. gust fly. flying 바람 휙 비행 날아 휘두르 vent. souffle vol.'),
    // Two gusts on opposite sides. Their pitches peak at different moments, 0.45 and 0.55 of the
    // time, so the wind seems to move across.
    layers: (chance) => [
      {
        sound: rush(
          2.2,
          [
            [0, 350],
            [0.45, between(chance, 1100, 1700)],
            [1, 300],
          ],
          swell,
          0.6,
          chance,
        ),
        volume: 0.9,
        pan: -0.3,
      },
      {
        sound: rush(
          2.2,
          [
            [0, 250],
            [0.55, 800],
            [1, 220],
          ],
          swell,
          0.3,
          chance,
        ),
        volume: 0.7,
        pan: 0.3,
      },
    ],
  },
  {
    name: 'alarm',
    words: asksFor('alarm siren warning alert 경보 경고 사이렌 sirène alerte'),
    layers: (chance) => {
      // Drawn once, outside the loop, so that all four calls have the same pitch. Each lasts 0.27
      // seconds of its 0.32, which leaves a short pause.
      const high = between(chance, 780, 920);
      return times(4, (index) => ({
        at: index * 0.32,
        sound: glide(
          0.27,
          [
            [0, high],
            [0.5, high * 1.34],
            [1, high],
          ],
          [
            [0, 0],
            [0.04, 1],
            [0.9, 0.9],
            [1, 0],
          ],
          0.5,
        ),
        volume: 0.6,
        room: 0.25,
      }));
    },
  },
  {
    name: 'engine',
    words: asksFor('engine motor machine vehicle airship car. robot 엔진 기계 자동차 비행선 moteur voiture'),
    layers: (chance) => {
      // Turns a second; the curve below starts slower, speeds up and drops off at the end.
      const turns = between(chance, 26, 36);
      let [phase, dull] = [0, 0];
      const motor = shaped(
        2.4,
        [
          [
            [0, turns * 0.6],
            [0.25, turns],
            [0.8, turns * 1.15],
            [1, turns * 0.8],
          ],
          [
            [0, 0],
            [0.08, 1],
            [0.9, 0.9],
            [1, 0],
          ],
        ],
        ([rate, loudness]) => {
          phase = (phase + rate! / RATE) % 1;
          // Two strokes a turn, the second half a turn later and weaker, which gives the uneven
          // chug.
          const stroke = Math.exp(-phase * 9) + 0.6 * Math.exp(-((phase + 0.5) % 1) * 11);
          // Smoothing takes the edge off the strokes; the random factor from 0.7 to 1.3 roughens
          // them.
          dull += 0.07 * (stroke * (0.7 + chance() * 0.6) - dull);
          // Strokes are always positive and average about 0.17. Taking 0.12 off brings the wave
          // nearer to the zero line before it is amplified.
          return loudness! * (dull - 0.12) * 2.2;
        },
      );
      return [
        { sound: motor },
        {
          sound: rush(
            2.4,
            [
              [0, 300],
              [1, 420],
            ],
            [
              [0, 0],
              [0.2, 1],
              [1, 0],
            ],
            0.3,
            chance,
          ),
          volume: 0.2,
        },
      ];
    },
  },
  {
    name: 'heartbeat',
    words: asksFor('heartbeat heart 심장 두근 cœur coeur'),
    layers: (chance) => {
      // The only draw of this effect, shared by all three beats, so the rhythm is even. With 0.8
      // the thumps start at 0, 0.24, 0.8, 1.04, 1.6 and 1.84.
      const beat = between(chance, 0.75, 0.95);
      const thump = (from: number, volume: number) => ({
        sound: hit({
          seconds: 0.4,
          skin: { from, to: 60, falls: 0.03, fades: 0.07, volume: 1 },
          noise: { above: 100, below: 900, fades: 0.045, volume: 5 },
        }),
        volume,
      });
      return [0, 1, 2].flatMap((index) => [
        { at: index * beat, ...thump(125, 1) },
        { at: index * beat + 0.24, ...thump(105, 0.65) },
      ]);
    },
  },
  {
    name: 'click',
    words: asksForAnything,
    // Must stay the last entry, since its words are meant for prompts that no other effect
    // claimed, and the search stops at the first match.
    layers: (chance) => {
      const pitch = between(chance, 620, 1050);
      return [
        { sound: ring(pitch, 'marimba', 0.08), volume: 0.9 },
        { at: 0.055, sound: ring(pitch * 1.5, 'marimba', 0.1), volume: 0.6 },
        { sound: hit({ seconds: 0.04, noise: { above: 2500, below: 9000, fades: 0.004, volume: 1 } }), volume: 0.3 },
      ];
    },
  },
];

/**
 * The order of the list decides: a prompt that matches both laser and gun becomes a laser. The
 * result is never checked for undefined, which relies on the last entry matching whatever is left.
 */
export const effectOf = (prompt: string): string => effects.find(({ words }) => words.test(prompt))!.name;

/**
 * All that playEffect needs: the name of an entry in effects, and the text from which its
 * variations are drawn.
 */
export interface EffectRecipe {
  kind: 'effect';
  effect: string;
  seed: string;
}

/**
 * Added after the last layer has ended, so that the echo of the room is not cut off.
 */
const ECHO_SECONDS = 0.7;

/**
 * A name that is not in effects rejects the promise, as there is no entry to take layers from.
 */
export async function playEffect({ effect, seed }: EffectRecipe): Promise<Buffer> {
  const layers = effects.find(({ name }) => name === effect)!.layers(random(seed));
  // The layer that ends last counts, not the one that starts last. For the alarm that is 0.96 +
  // 0.27 = 1.23 seconds, which makes 1.93 with the echo.
  const end = Math.max(...layers.map(({ at = 0, sound }) => at + sound.length / RATE));
  const mixer = new Mixer(end + ECHO_SECONDS, false);
  for (const { sound, at = 0, volume = 1, pan = 0, room = 0.15 } of layers) mixer.add(sound, at, { volume, pan, room });
  return encodeWav(await mixer.finish('peaks'));
}
