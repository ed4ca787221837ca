// Background music of any length: an opening, as much of the middle as fits, and an ending that fades.
import { readFileSync } from 'node:fs';
import { artFile } from '../generation/art';

/** A recording has six parts: the opening, four that may follow each other in any order, and the ending. */
const MIDDLE_PARTS = 4;
const PART_SECONDS = 10;
/** 417 frames of MP3, of which none needs another. */
const PART_BYTES = 417 * 384;

export interface MusicRecipe {
  kind: 'music';
  /** Below `service/art`. */
  file: string;
  seconds: number;
  /** The part of the middle with which it begins. */
  first: number;
}

export function playMusic({ file, seconds, first }: MusicRecipe): Buffer {
  const recording = readFileSync(artFile(file));
  const part = (index: number) => recording.subarray(index * PART_BYTES, (index + 1) * PART_BYTES);
  const middle = Array.from({ length: Math.round(seconds / PART_SECONDS) - 2 }, (_, index) =>
    part(1 + ((first + index) % MIDDLE_PARTS)),
  );
  return Buffer.concat([part(0), ...middle, part(MIDDLE_PARTS + 1)]);
}
