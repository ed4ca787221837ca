// The texts of a room in one language, as the page loads them. The build writes each into a file of its own and puts
// their addresses here (scripts/textsPlugin.mjs); unit tests take them as they are.
import type { RoomTexts } from '../catalogTree';
import { UI_LANGUAGES, type UiLanguage } from '../language';
import { type TextRoom, textRooms } from '../rooms';
import { compileTexts } from './compileTexts';

type TextLoaders = Readonly<Record<TextRoom, Readonly<Record<UiLanguage, () => Promise<{ default: RoomTexts }>>>>>;

const mapKeys = <Key extends string, Value>(keys: readonly Key[], read: (key: Key) => Value) =>
  Object.fromEntries(keys.map((key) => [key, read(key)])) as Record<Key, Value>;

export const textLoaders: TextLoaders = mapKeys(Object.keys(textRooms) as TextRoom[], (room) =>
  mapKeys(UI_LANGUAGES, (language) => async () => ({ default: compileTexts(room, language) })),
);
