/**
 * Packs samples into the bytes of a WAV file: a header with rate and lengths, then the sound as
 * whole numbers.
 */
const HEADER_BYTES = 44;

/** A WAV file with one channel of 16 bits; `samples` go from -1 to 1. */
export function encodeWav(samples: Float32Array, rate: number): Buffer {
  const file = Buffer.alloc(HEADER_BYTES + samples.length * 2);
  file.write('RIFF', 0);
  // RIFF doesn't count its own first 8 bytes.
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // PCM
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  // The offset must be even for an Int16Array.
  new Int16Array(file.buffer, file.byteOffset + HEADER_BYTES, samples.length).set(
    samples.map((sample) => Math.round(sample * 32_767)),
  );
  return file;
}
