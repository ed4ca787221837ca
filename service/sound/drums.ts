// Drums. Each hit is made once and played many times.
import { random } from '../drawing/random';
import { RATE } from './wav';

const TAU = Math.PI * 2;

/**
 * Skin and noise are each optional and simply add up; a hat is noise alone. Falls and fades are
 * the seconds in which a value drops to about 37 %, not the time until silence.
 */
interface Drum {
  seconds: number;
  /** The skin: where its tone begins, where it ends, how fast it falls and fades. */
  skin?: { from: number; to: number; falls: number; fades: number; volume: number };
  /** Noise between two frequencies. */
  noise?: { above: number; below: number; fades: number; volume: number; attack?: number };
}

export function hit({ seconds, skin, noise }: Drum): Float32Array {
  const sound = new Float32Array(Math.round(seconds * RATE));
  if (skin) {
    // The phase is summed up sample by sample because the frequency keeps changing. A kick goes
    // from 170 towards 48 and is at about 93 after 0.025 seconds.
    let phase = 0;
    for (let index = 0; index < sound.length; index++) {
      const time = index / RATE;
      phase += (TAU * (skin.to + (skin.from - skin.to) * Math.exp(-time / skin.falls))) / RATE;
      sound[index]! += skin.volume * Math.sin(phase) * Math.exp(-time / skin.fades);
    }
  }
  if (noise) {
    // Hits that share these three numbers share their seed, even if their fades differ.
    const chance = random(`${noise.above} ${noise.below} ${seconds}`);
    // Mind the crossing: low is made from noise.below and high from noise.above. Both become
    // filter coefficients between 0 and 1.
    const [low, high] = [noise.below, noise.above].map((cutoff) => 1 - Math.exp((-TAU * cutoff) / RATE)) as [
      number,
      number,
    ];
    // Two smoothings take away what lies over `below`; subtracting the rumble takes away what lies
    // under `above`.
    let [smooth, smoother, rumble] = [0, 0, 0];
    for (let index = 0; index < sound.length; index++) {
      const time = index / RATE;
      smooth += low * (chance() * 2 - 1 - smooth);
      smoother += low * (smooth - smoother);
      rumble += high * (smoother - rumble);
      const rises = noise.attack ? Math.min(1, time / noise.attack) : 1;
      sound[index]! += noise.volume * (smoother - rumble) * rises * Math.exp(-time / noise.fades);
    }
  }
  const end = sound.length;
  // The last 300 samples go down in a straight line, since a sound cut off at full swing would
  // click.
  for (let index = Math.max(0, end - 300); index < end; index++) sound[index]! *= (end - index) / 300;
  return sound;
}

const definitions = {
  kick: {
    seconds: 0.4,
    skin: { from: 170, to: 48, falls: 0.025, fades: 0.13, volume: 1 },
    noise: { above: 800, below: 6000, fades: 0.004, volume: 0.5 },
  },
  snare: {
    seconds: 0.3,
    skin: { from: 260, to: 185, falls: 0.02, fades: 0.06, volume: 0.5 },
    noise: { above: 900, below: 9000, fades: 0.085, volume: 1.1 },
  },
  rim: {
    seconds: 0.1,
    skin: { from: 900, to: 820, falls: 0.01, fades: 0.012, volume: 0.6 },
    noise: { above: 1500, below: 7000, fades: 0.006, volume: 0.7 },
  },
  hat: { seconds: 0.12, noise: { above: 6500, below: 16_000, fades: 0.022, volume: 1.3 } },
  openHat: { seconds: 0.4, noise: { above: 6000, below: 16_000, fades: 0.11, volume: 1.1 } },
  shaker: { seconds: 0.16, noise: { above: 4500, below: 12_000, fades: 0.035, volume: 1, attack: 0.02 } },
  tom: {
    seconds: 0.6,
    skin: { from: 150, to: 92, falls: 0.06, fades: 0.18, volume: 0.9 },
    noise: { above: 200, below: 2500, fades: 0.02, volume: 0.5 },
  },
  taiko: {
    seconds: 1.4,
    skin: { from: 110, to: 58, falls: 0.05, fades: 0.34, volume: 1 },
    noise: { above: 90, below: 1400, fades: 0.06, volume: 1.2 },
  },
  cymbal: { seconds: 2.6, noise: { above: 3500, below: 15_000, fades: 0.7, volume: 0.9 } },
  chipNoise: { seconds: 0.12, noise: { above: 1500, below: 15_000, fades: 0.035, volume: 0.9 } },
} satisfies Record<string, Drum>;
export type DrumName = keyof typeof definitions;

const made = new Map<DrumName, Float32Array>();

/**
 * Callers all get the same array for a name, so they must not write into it.
 */
export function drum(name: DrumName): Float32Array {
  const sound = made.get(name) ?? hit(definitions[name]);
  made.set(name, sound);
  return sound;
}
