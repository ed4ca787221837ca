// The texts of all rooms together.
import type { TextRow } from '../catalog/rows';
import type { FeatureLiterals } from '../literals/rows';
import { sharedWithCatalog } from '../literals/sharedWithCatalog';
import { textRooms } from '../rooms';
import { keyedRows } from './rowTrees';

const rooms = Object.values(textRooms);
const literals = rooms.flatMap((room): readonly FeatureLiterals[] => room.literals);

/** By their keys. */
export const keyedTexts: ReadonlyMap<string, TextRow> = new Map(rooms.flatMap(({ keyed }) => [...keyedRows(keyed)]));

/** Texts that screens write in English. Where two of them share a Korean text, the later one answers for it. */
export const englishLiterals = literals.flatMap(({ english = [] }) => english);

/** Texts that screens write in Korean. */
export const koreanLiterals = literals.flatMap(({ korean = [] }) => korean);

/** Texts that have a key and are written in Korean as well. */
export const sharedRows = sharedWithCatalog.map((key) => {
  const row = keyedTexts.get(key);
  if (!row) throw new Error(`No text has the key ${key}`);
  return row;
});
