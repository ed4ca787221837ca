// Rows hold a text in every language side by side, as people write them. The page loads what this makes of them: for each
// room and language a file that holds only what that language needs.
import type { RoomTexts } from '../catalogTree';
import type { UiLanguage } from '../language';
import type { FeatureLiterals } from '../literals/rows';
import { type TextRoom, textRooms } from '../rooms';
import { englishLiterals, sharedRows } from './allTexts';
import { deriveFrenchCatalog, translateToFrench } from './french';
import { pickColumn } from './rowTrees';

const englishByKorean: ReadonlyMap<string, string> = new Map(englishLiterals.map(([en, ko]) => [ko, en]));

type Entry = readonly [written: string, shown: string];

/** A text without an entry is shown as it was written. */
const isChanged = ([written, shown]: Entry) => written !== shown;

export function compileTexts(room: TextRoom, language: UiLanguage): RoomTexts {
  const { keyed } = textRooms[room];
  const literals: readonly FeatureLiterals[] = textRooms[room].literals;
  const writtenInEnglish = literals.flatMap(({ english = [] }) => english);
  const writtenInKorean = [
    // Any screen may show them.
    ...(room === 'application' ? sharedRows : []),
    ...literals.flatMap(({ korean = [] }) => korean),
  ];
  if (language === 'ko') {
    return {
      keyed: pickColumn(keyed, 1),
      ui: Object.fromEntries(writtenInEnglish.map(([en, ko]) => [en, ko])),
      source: {},
    };
  }

  const english = pickColumn(keyed, 0);
  const inLanguage = (text: string) => (language === 'en' ? text : translateToFrench(text, language));
  return {
    keyed: language === 'en' ? english : deriveFrenchCatalog(english, language),
    ui: Object.fromEntries(
      writtenInEnglish
        .flatMap(([en, ko]): string[] => [ko, en])
        .map((text): Entry => [text, inLanguage(englishByKorean.get(text) ?? text)])
        .filter(isChanged),
    ),
    source: Object.fromEntries(writtenInKorean.map(([en, ko]) => [ko, inLanguage(en)])),
  };
}
