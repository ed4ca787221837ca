// Instruments: each makes one note, with everything that sounds on after it has been let go.
import { random } from '../drawing/random';
import { RATE } from './wav';

/** `seconds` is how long the note is held. */
type Instrument = (frequency: number, seconds: number) => Float32Array;

const TAU = Math.PI * 2;
/**
 * Phases count in table entries, so a full period is 2048 and a fractional phase falls between two
 * entries.
 */
const TABLE_SIZE = 2048;

/** One period of a tone whose overtones grow weaker by this power; those that a file can't hold are left out. */
function period(frequency: number, slope: number, evenShare: number): Float32Array {
  // The extra entry repeats the start of the period, so a reader that blends entry 2047 with the
  // next one needs no wrap.
  const table = new Float32Array(TABLE_SIZE + 1);
  // Overtones stop at 0.45 of the sample rate, just under the half where they would fold back as
  // false tones. A frequency of RATE / 100 gets 45 of them; low notes stop at 48, and the
  // fundamental is always kept.
  const overtones = Math.max(1, Math.min(48, Math.floor((RATE * 0.45) / frequency)));
  let loudness = 0;
  for (let overtone = 1; overtone <= overtones; overtone++) {
    const volume = overtone ** -slope * (overtone % 2 === 0 ? evenShare : 1);
    // The first overtone has volume 1 and always passes, so the division by the loudness below
    // can't be by zero.
    if (volume < 0.0005) continue;
    loudness += volume * volume;
    for (let index = 0; index <= TABLE_SIZE; index++)
      table[index]! += volume * Math.sin((TAU * overtone * index) / TABLE_SIZE);
  }
  // Dividing by the root of the summed squares gives each table the same average power, whatever
  // its slope.
  for (let index = 0; index <= TABLE_SIZE; index++) table[index]! /= Math.sqrt(loudness);
  return table;
}

interface Sustained {
  /** The power by which overtones fall off at the start of a note, and once it has settled. */
  slopes: [start: number, settled: number];
  /**
   * Seconds for the tone to move from the first slope to the second. It must be above zero, or the
   * first sample becomes 0 / 0.
   */
  settles: number;
  /** How loud every second overtone is: 1 for strings, 0 for a clarinet. */
  evenShare?: number;
  attack: number;
  /** The loudness that is left after the attack, and how long that takes. */
  sustain: number;
  /**
   * A time constant in seconds: after this long, about 37% of the drop to `sustain` is still to
   * come.
   */
  decay: number;
  release: number;
  /** Several players, this far apart in cents. */
  spread?: number;
  /**
   * The depth in cents, since 0.00058 is about one cent as a share of the frequency.
   */
  vibrato?: number;
  breath?: number;
}

function sustained({
  slopes,
  settles,
  evenShare = 1,
  attack,
  sustain,
  decay,
  release,
  spread = 0,
  vibrato = 0,
  breath = 0,
}: Sustained): Instrument {
  return (frequency, seconds) => {
    // Both tables are built anew for each note, because the number of overtones depends on its
    // frequency.
    const [early, late] = slopes.map((slope) => period(frequency, slope, evenShare)) as [Float32Array, Float32Array];
    // The uneven 0.9 makes the outer players beat against the middle one at different rates: a
    // spread of 9 gives -9, 0 and 8.1 cents.
    const players = spread > 0 ? [-spread, 0, spread * 0.9] : [0];
    const steps = players.map((cents) => (frequency * 2 ** (cents / 1200) * TABLE_SIZE) / RATE);
    const chance = random(`${frequency} ${seconds}`);
    // Each player starts at its own point of the period. `chance()` must stay below 1, or the
    // reads would run past the table. The breath noise draws from the same source afterwards.
    const phases = players.map(() => chance() * TABLE_SIZE);
    const sound = new Float32Array(Math.round((seconds + release) * RATE));
    const held = seconds * RATE;
    let air = 0;
    for (let index = 0; index < sound.length; index++) {
      const time = index / RATE;
      const settled = Math.min(1, time / settles);
      // Without vibrato this is 0, which the phase step reads as 1. Otherwise the swing grows over
      // the first half second; a vibrato of 20 ends between about 0.988 and 1.012 times the pitch.
      const bend = vibrato && 1 + vibrato * Math.min(1, time / 0.5) * Math.sin(TAU * 5.2 * time) * 0.00058;
      let value = 0;
      for (let player = 0; player < players.length; player++) {
        const phase = phases[player]!;
        const place = Math.floor(phase);
        const between = phase - place;
        const first = early[place]! + (early[place + 1]! - early[place]!) * between;
        const second = late[place]! + (late[place + 1]! - late[place]!) * between;
        value += first + (second - first) * settled;
        // The remainder keeps the fraction, so the wave goes on without a jump from one period to
        // the next.
        phases[player] = (phase + steps[player]! * (bend || 1)) % TABLE_SIZE;
      }
      if (breath) {
        // The noise moves a quarter of the way to each new random value, which takes the sharpness
        // out of the hiss.
        air += 0.25 * (chance() * 2 - 1 - air);
        value += air * breath;
      }
      // Both branches meet at 1 when the attack ends. With attack 0.06, sustain 0.8 and decay 0.3,
      // the volume at 0.36 seconds is 0.8 + 0.2 * 0.37, about 0.87.
      let volume = time < attack ? time / attack : sustain + (1 - sustain) * Math.exp(-(time - attack) / decay);
      // The release scales the envelope as it runs, so a note let go during its attack doesn't
      // jump. Halfway through, a quarter is left.
      if (index > held) volume *= (1 - (index - held) / (release * RATE)) ** 2;
      // Detuned players add up in power rather than in height, so the root keeps three about as
      // loud as one.
      sound[index] = (value * volume) / Math.sqrt(players.length);
    }
    return sound;
  };
}

interface Struck {
  /** Of each partial: its frequency as a multiple, its loudness, and how long it rings as a share. */
  partials: [ratio: number, volume: number, ring: number][];
  /** How long a note of 440 Hz rings. */
  ring: number;
  /** The noise of the hammer or the finger. */
  knock?: number;
  /** How soon it falls silent once it is let go; it rings on without one. */
  damper?: number;
}

/**
 * Sums fading sine waves, adds a short knock and then shapes the ends. Without a damper, `seconds`
 * has no effect on the result.
 */
function struck({ partials, ring, knock = 0, damper }: Struck): Instrument {
  return (frequency, seconds) => {
    // Higher notes ring for less time: at 880 Hz a ring of 1.1 becomes about 0.83 seconds.
    const rings = ring * (440 / frequency) ** 0.4;
    // Four time constants leave about 2% of a partial with share 1, and five dampers under 1%. A
    // piano note of 440 Hz held for one second takes min(4.4, 1 + 0.6) = 1.6 seconds.
    const length = damper === undefined ? rings * 4 : Math.min(rings * 4, seconds + damper * 5);
    const sound = new Float32Array(Math.round(length * RATE));
    for (const [ratio, volume, share] of partials) {
      const step = (TAU * frequency * ratio) / RATE;
      // A step of pi is half the sample rate; partials near or above it would sound at a wrong
      // pitch.
      if (step > Math.PI * 0.9) continue;
      // A rotating pointer is cheaper than a sine for every sample.
      const [turnX, turnY] = [Math.cos(step), Math.sin(step)];
      const fade = Math.exp(-1 / (rings * share * RATE));
      // The pointer starts with y at 0, so the partial enters without a click.
      let [x, y] = [volume, 0];
      for (let index = 0; index < sound.length; index++) {
        sound[index]! += y;
        // Both new values need the old x and y, so they must be assigned together.
        [x, y] = [(x * turnX - y * turnY) * fade, (x * turnY + y * turnX) * fade];
        // The pointer only shrinks, so nothing later in this partial can be louder than this sum.
        if (Math.abs(x) + Math.abs(y) < 0.0002) break;
      }
    }
    const chance = random(`${frequency}`);
    let soft = 0;
    // The knock lasts 30 ms at most and fades with a time constant of 5 ms; a shorter sound cuts
    // it off.
    for (let index = 0; index < Math.min(sound.length, RATE * 0.03); index++) {
      soft += 0.35 * (chance() * 2 - 1 - soft);
      sound[index]! += soft * knock * Math.exp(-index / (RATE * 0.005));
    }
    const held = seconds * RATE;
    const end = sound.length;
    // This runs last so that the ramps cover the knock as well: 40 samples in and 400 out, which
    // hides the cut where partials still ring.
    for (let index = 0; index < end; index++) {
      if (index < 40) sound[index]! *= index / 40;
      if (damper !== undefined && index > held) sound[index]! *= Math.exp(-(index - held) / (damper * RATE));
      if (end - index < 400) sound[index]! *= (end - index) / 400;
    }
    return sound;
  };
}

/**
 * A second slope below the first brightens a note as it settles, as in `brass`; one above it dulls
 * the note, as in `flute`. No samples are computed until an entry is called.
 */
export const instruments = {
  strings: sustained({
    slopes: [1.7, 1.35],
    settles: 0.5,
    attack: 0.28,
    sustain: 0.9,
    decay: 1,
    release: 0.7,
    spread: 9,
    vibrato: 9,
  }),
  choir: sustained({
    slopes: [2.6, 2.1],
    settles: 0.6,
    evenShare: 0.8,
    attack: 0.4,
    sustain: 0.95,
    decay: 1,
    release: 0.9,
    spread: 12,
    vibrato: 16,
    breath: 0.25,
  }),
  warmPad: sustained({
    slopes: [1.9, 2.5],
    settles: 2,
    attack: 0.5,
    sustain: 0.85,
    decay: 2,
    release: 1.2,
    spread: 11,
  }),
  flute: sustained({
    slopes: [2.3, 2.9],
    settles: 0.12,
    attack: 0.07,
    sustain: 0.85,
    decay: 0.4,
    release: 0.16,
    vibrato: 16,
    breath: 0.35,
  }),
  clarinet: sustained({
    slopes: [1.5, 1.9],
    settles: 0.1,
    evenShare: 0.12,
    attack: 0.05,
    sustain: 0.85,
    decay: 0.5,
    release: 0.12,
    vibrato: 7,
  }),
  violin: sustained({
    slopes: [1.2, 1.45],
    settles: 0.2,
    attack: 0.1,
    sustain: 0.9,
    decay: 0.6,
    release: 0.22,
    vibrato: 20,
    breath: 0.06,
  }),
  brass: sustained({
    slopes: [2.4, 1.15],
    settles: 0.12,
    attack: 0.06,
    sustain: 0.8,
    decay: 0.3,
    release: 0.18,
    spread: 6,
    vibrato: 6,
  }),
  chip: sustained({
    slopes: [1, 1],
    settles: 1,
    evenShare: 0,
    attack: 0.004,
    sustain: 0.55,
    decay: 0.12,
    release: 0.05,
    vibrato: 10,
  }),
  chipPulse: sustained({
    slopes: [0.9, 1.1],
    settles: 0.2,
    evenShare: 0.7,
    attack: 0.004,
    sustain: 0.45,
    decay: 0.1,
    release: 0.04,
  }),
  synthBass: sustained({ slopes: [1, 1.9], settles: 0.16, attack: 0.005, sustain: 0.6, decay: 0.18, release: 0.07 }),
  softBass: sustained({ slopes: [2, 3], settles: 0.3, attack: 0.012, sustain: 0.6, decay: 0.5, release: 0.12 }),
  lowStrings: sustained({
    slopes: [1.1, 1.6],
    settles: 0.12,
    attack: 0.03,
    sustain: 0.5,
    decay: 0.16,
    release: 0.12,
    spread: 7,
  }),
  piano: struck({
    partials: [
      [1, 1, 1],
      [2.001, 0.5, 0.75],
      [3.004, 0.26, 0.55],
      [4.01, 0.16, 0.42],
      [5.02, 0.09, 0.32],
      [6.04, 0.05, 0.24],
      [1.002, 0.4, 1.2],
    ],
    ring: 1.1,
    knock: 0.5,
    damper: 0.12,
  }),
  harp: struck({
    partials: [
      [1, 1, 1],
      [2, 0.42, 0.6],
      [3, 0.2, 0.4],
      [4, 0.1, 0.3],
      [5, 0.05, 0.22],
    ],
    ring: 0.75,
    knock: 0.3,
  }),
  guitar: struck({
    partials: [
      [1, 0.9, 1],
      [2, 0.7, 0.75],
      [3, 0.42, 0.55],
      [4, 0.3, 0.4],
      [5, 0.18, 0.3],
      [6, 0.1, 0.24],
      [7, 0.07, 0.2],
    ],
    ring: 0.55,
    knock: 0.6,
    damper: 0.25,
  }),
  marimba: struck({
    partials: [
      [1, 1, 1],
      [3.93, 0.25, 0.25],
      [9.2, 0.08, 0.1],
    ],
    ring: 0.28,
    knock: 0.45,
  }),
  celesta: struck({
    partials: [
      [1, 1, 1],
      [3.01, 0.22, 0.5],
      [5.4, 0.1, 0.25],
      [2, 0.12, 0.7],
    ],
    ring: 0.9,
    knock: 0.12,
  }),
  musicBox: struck({
    partials: [
      [1, 1, 1],
      [2.02, 0.16, 0.6],
      [5.8, 0.18, 0.2],
      [8.9, 0.07, 0.12],
    ],
    ring: 0.6,
    knock: 0.2,
  }),
} satisfies Record<string, Instrument>;
/**
 * `satisfies` checks the entries without widening their keys, so a new instrument joins this union
 * by itself.
 */
export type InstrumentName = keyof typeof instruments;
