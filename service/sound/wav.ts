// Writes sound as a WAV file with 16 bits a sample.

export const RATE = 44_100;

/** One array of samples from -1 to 1 for each speaker. */
export function encodeWav(channels: Float32Array[], rate = RATE): Buffer {
  const [first] = channels;
  if (!first) throw new Error('A sound needs a channel.');
  const frameBytes = channels.length * 2;
  const file = Buffer.alloc(44 + first.length * frameBytes);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // PCM
  file.writeUInt16LE(channels.length, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate * frameBytes, 28);
  file.writeUInt16LE(frameBytes, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(first.length * frameBytes, 40);
  const samples = new Int16Array(file.buffer, file.byteOffset + 44, first.length * channels.length);
  for (const [channel, values] of channels.entries()) {
    for (let index = 0; index < values.length; index++) {
      const value = Math.max(-1, Math.min(1, values[index]!));
      samples[index * channels.length + channel] = Math.round(value * 32_767);
    }
  }
  return file;
}
