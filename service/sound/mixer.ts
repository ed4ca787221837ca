// Brings sounds together in a room with an echo, at an even loudness.
import { setImmediate as nextTurn } from 'node:timers/promises';
import { RATE } from './wav';

interface Placing {
  volume: number;
  /** -1 is left, 1 is right. */
  pan?: number;
  /** How much of it the room gives back. */
  room?: number;
}

/** The lengths of the room's echoes in samples, none a multiple of another. */
const ECHOES = [1116, 1188, 1277, 1356, 1422, 1557];
const DIFFUSERS = [556, 441, 341];
const WIDTH = 23;
/** Music is as loud as other music; an effect goes as high as it can. */
const LOUDNESS = 0.16;
const HIGHEST = 0.9;
/** So long does a loop's end sound into its beginning. */
const LOOP_TAIL = 4 * RATE;
const SAMPLES_A_TURN = RATE * 4;

export class Mixer {
  private readonly left: Float32Array;
  private readonly right: Float32Array;
  private readonly wet: Float32Array;

  /** What sounds on after the end of a loop is heard at its beginning. */
  constructor(
    seconds: number,
    private readonly isLoop: boolean,
  ) {
    const length = Math.round(seconds * RATE);
    [this.left, this.right, this.wet] = [new Float32Array(length), new Float32Array(length), new Float32Array(length)];
  }

  add(sound: Float32Array, at: number, { volume, pan = 0, room = 0.2 }: Placing): void {
    const { length } = this.left;
    const toLeft = volume * Math.cos(((pan + 1) * Math.PI) / 4);
    const toRight = volume * Math.sin(((pan + 1) * Math.PI) / 4);
    let place = Math.round(at * RATE);
    for (let index = 0; index < sound.length; index++, place++) {
      if (place >= length) {
        if (!this.isLoop) break;
        place -= length;
      }
      if (place < 0) continue;
      const value = sound[index]!;
      this.left[place]! += value * toLeft;
      this.right[place]! += value * toRight;
      this.wet[place]! += value * volume * room;
    }
  }

  /** The left and the right channel. Other work gets its turns meanwhile. */
  async finish(even: 'loudness' | 'peaks'): Promise<Float32Array[]> {
    const channels = [this.left, this.right];
    for (const [side, channel] of channels.entries()) await this.addRoom(channel, side * WIDTH);
    for (const channel of channels) polish(channel, even === 'loudness' ? 0.9 : 0);
    let [power, highest] = [0, 0];
    for (const channel of channels) {
      for (const value of channel) {
        power += value * value;
        highest = Math.max(highest, Math.abs(value));
      }
    }
    const loudness = Math.sqrt(power / (channels.length * this.left.length));
    const gain = even === 'loudness' ? LOUDNESS / (loudness || 1) : HIGHEST / (highest || 1);
    for (const channel of channels) {
      for (let index = 0; index < channel.length; index++) {
        const value = channel[index]! * gain;
        channel[index] = even === 'loudness' ? soften(value) : value;
      }
      await nextTurn();
    }
    return channels;
  }

  private async addRoom(channel: Float32Array, wider: number): Promise<void> {
    const echoes = ECHOES.map((length) => ({ kept: new Float32Array(length + wider), place: 0, dull: 0 }));
    const diffusers = DIFFUSERS.map((length) => ({ kept: new Float32Array(length + wider), place: 0 }));
    const { length } = channel;
    const start = this.isLoop ? -Math.min(length, LOOP_TAIL) : 0;
    for (let index = start; index < length; index++) {
      const heard = this.wet[index < 0 ? index + length : index]!;
      let value = 0;
      for (const echo of echoes) {
        const back = echo.kept[echo.place]!;
        echo.dull = back * 0.72 + echo.dull * 0.28;
        echo.kept[echo.place] = heard + echo.dull * 0.83;
        echo.place = echo.place + 1 === echo.kept.length ? 0 : echo.place + 1;
        value += back;
      }
      value /= ECHOES.length;
      for (const diffuser of diffusers) {
        const back = diffuser.kept[diffuser.place]!;
        diffuser.kept[diffuser.place] = value + back * 0.5;
        diffuser.place = diffuser.place + 1 === diffuser.kept.length ? 0 : diffuser.place + 1;
        value = back - value;
      }
      if (index >= 0) channel[index]! += value;
      if (index % SAMPLES_A_TURN === 0) await nextTurn();
    }
  }
}

/** Peaks bend instead of breaking. */
const soften = (value: number): number => {
  const size = Math.abs(value);
  return size < 0.6 ? value : Math.sign(value) * (0.6 + 0.38 * Math.tanh((size - 0.6) / 0.38));
};

/** Takes away what can't be heard below the lowest notes, and lifts everything above about 2500 Hz. */
function polish(channel: Float32Array, lift: number): void {
  let [rumble, low] = [0, 0];
  for (let index = 0; index < channel.length; index++) {
    rumble += 0.003 * (channel[index]! - rumble);
    const value = channel[index]! - rumble;
    low += 0.3 * (value - low);
    channel[index] = value + lift * (value - low);
  }
}
