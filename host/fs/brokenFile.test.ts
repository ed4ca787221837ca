import { mkdtempSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { assertWhole } from './brokenFile';

const uint = (value: number) => Buffer.from(new Uint32Array([value]).buffer);
const model = Buffer.concat([Buffer.from('glTF'), uint(2), uint(40), Buffer.alloc(28)]);
const webp = Buffer.concat([Buffer.from('RIFF'), uint(44), Buffer.from('WEBP'), Buffer.alloc(40)]);
const streamed = Buffer.concat([Buffer.from('RIFF'), uint(0xffffffff), Buffer.from('WAVE'), Buffer.alloc(8)]);
const picture = await sharp({ create: { width: 40, height: 40, channels: 3, background: 'red' } })
  .png()
  .toBuffer();

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-broken-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

const half = (bytes: Buffer) => bytes.subarray(0, Math.ceil(bytes.length / 2));

it.each([
  ['a model', 'a.glb', model, true],
  ['half a model', 'a.glb', half(model), false],
  ['the beginning of one', 'a.glb', model.subarray(0, 6), false],
  ['a text in place of one', 'a.glb', Buffer.from('No model today.'), false],
  ['a picture', 'a.png', picture, true],
  ['half a picture', 'a.png', half(picture), false],
  ['a picture whose end is missing', 'a.png', picture.subarray(0, -12), false],
  ['a picture with another ending', 'a.png', webp, true],
  ['half of that', 'a.png', half(webp), false],
  ['a sound that states no length', 'a.wav', streamed, true],
  ['a text', 'a.js', Buffer.from('play()'), true],
])('knows %s', async (_what, name, bytes, isWhole) => {
  const file = await open(join(folder, 'partial'), 'w+');
  try {
    await file.appendFile(bytes);
    const told = await assertWhole(file, bytes.length, name).then(
      () => true,
      () => false,
    );
    expect(told).toBe(isWhole);
  } finally {
    await file.close();
  }
});
