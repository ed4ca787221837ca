// A quiet plucked melody over slow chords, written as a WAV file.
import { random } from './random';

const RATE = 22_050;
const NOTE_SECONDS = 0.25;
const PENTATONIC = [0, 2, 4, 7, 9, 12, 14, 16];
const CHORD_ROOTS = [0, -3, 5, -5];

export function playMusic(name: string, seconds: number): Buffer {
  const next = random(name);
  // One of twelve semitones from 220 Hz up to about 415 Hz.
  const key = 220 * 2 ** (Math.floor(next() * 12) / 12);
  const samples = new Float32Array(Math.round(RATE * seconds));

  // Adds to what is already there, so overlapping notes mix. A note that would outlast the piece
  // is cut off at its end.
  const play = (semitones: number, start: number, length: number, volume: number) => {
    const frequency = key * 2 ** (semitones / 12);
    const begin = Math.round(start * RATE);
    const end = Math.min(samples.length, begin + Math.round(length * RATE));
    for (let index = begin; index < end; index++) {
      const time = (index - begin) / RATE;
      const phase = time * frequency * Math.PI * 2;
      // Rises within 5 milliseconds, which avoids a click, then fades to about 2 percent by the
      // end of the note.
      const envelope = Math.min(1, time * 200) * Math.exp((-4 * time) / length);
      samples[index]! += volume * envelope * (Math.sin(phase) + 0.4 * Math.sin(phase * 2) + 0.1 * Math.sin(phase * 3));
    }
  };

  for (let note = 0; note * NOTE_SECONDS < seconds; note++) {
    const root = CHORD_ROOTS[Math.floor(note / 8) % CHORD_ROOTS.length]!;
    const start = note * NOTE_SECONDS;
    // A chord starts every 8 notes, or 2 seconds, and lasts 2.25, so it overlaps the next one.
    if (note % 8 === 0) for (const interval of [-12, -5, 0]) play(root + interval, start, NOTE_SECONDS * 9, 0.1);
    if (next() < 0.7) play(PENTATONIC[Math.floor(next() * PENTATONIC.length)]!, start, NOTE_SECONDS * 4, 0.2);
  }
  return wav(samples);
}

function wav(samples: Float32Array): Buffer {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0);
  // The RIFF size leaves out the first 8 bytes of the file.
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // PCM
  file.writeUInt16LE(1, 22); // mono
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  for (const [index, sample] of samples.entries()) {
    // Mixed notes can exceed the range, and writeInt16LE throws on values that don't fit, hence
    // the limit before scaling.
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * 32_767), 44 + index * 2);
  }
  return file;
}
