import { inflateSync } from 'node:zlib';
import { expect, it } from 'vitest';
import { encodeApng, encodePng } from './png';

const bitmap = { width: 1, height: 2, pixels: Uint8Array.from([10, 20, 30, 255, 11, 18, 30, 0]) };

function chunks(file: Buffer): { type: string; data: Buffer }[] {
  const found = [];
  for (let offset = 8; offset < file.length; ) {
    const length = file.readUInt32BE(offset);
    found.push({
      type: file.toString('latin1', offset + 4, offset + 8),
      data: file.subarray(offset + 8, offset + 8 + length),
    });
    offset += length + 12;
  }
  return found;
}

it('writes each row as its difference to the row above', () => {
  const data = chunks(encodePng(bitmap)).find(({ type }) => type === 'IDAT')!.data;
  expect([...inflateSync(data)]).toEqual([2, 10, 20, 30, 255, 2, 1, 254, 0, 1]);
});

it('numbers the frames of an animation without a gap', () => {
  const found = chunks(encodeApng([bitmap, bitmap], [100, 80]));
  expect(found.map(({ type }) => type)).toEqual(['IHDR', 'acTL', 'fcTL', 'IDAT', 'fcTL', 'fdAT', 'IEND']);
  const numbered = found.filter(({ type }) => type === 'fcTL' || type === 'fdAT');
  expect(numbered.map(({ data }) => data.readUInt32BE(0))).toEqual([0, 1, 2]);
});
