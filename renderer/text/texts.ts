// The texts that have been loaded. The build makes a file of every room's texts in every language (compile/), and the
// page loads the rooms that somebody has opened, in the language that they are shown in.
import { type CatalogTree, mergeTexts, type RoomTexts } from './catalogTree';
import { textLoaders } from './compile/textLoaders';
import { getCurrentLanguage, type UiLanguage } from './language';
import type { TextRoom } from './rooms';

interface LanguageTexts {
  readonly language: UiLanguage;
  readonly keyed: CatalogTree;
  readonly ui: Map<string, string>;
  readonly source: Map<string, string>;
  readonly rooms: Map<TextRoom, Promise<void>>;
}

const noTexts = (language: UiLanguage): LanguageTexts => ({
  language,
  keyed: {},
  ui: new Map(),
  source: new Map(),
  rooms: new Map(),
});

const texts: Readonly<Record<UiLanguage, LanguageTexts>> = {
  en: noTexts('en'),
  ko: noTexts('ko'),
  'fr-FR': noTexts('fr-FR'),
  'fr-CA': noTexts('fr-CA'),
};

/** The texts of a language; an unknown one reads English. */
export function textsIn(language: string): LanguageTexts {
  if (language === 'fr-CA') return texts['fr-CA'];
  if (language.startsWith('fr')) return texts['fr-FR'];
  return language.startsWith('ko') ? texts.ko : texts.en;
}

function addTexts(language: UiLanguage, { keyed, ui, source }: RoomTexts): void {
  const known = texts[language];
  mergeTexts(known.keyed, keyed);
  for (const [written, shown] of Object.entries(ui)) known.ui.set(written, shown);
  for (const [written, shown] of Object.entries(source)) known.source.set(written, shown);
}

const openedRooms = new Set<TextRoom>(['application']);

function loadRoom(room: TextRoom, language: UiLanguage): Promise<void> {
  const { rooms } = texts[language];
  const known = rooms.get(room);
  if (known) return known;
  const request = textLoaders[room][language]().then(({ default: loaded }) => addTexts(language, loaded));
  rooms.set(room, request);
  // A failed load isn't cached: the next caller tries again.
  request.catch(() => rooms.delete(room));
  return request;
}

/** Loads the texts of every room that is open, and of those that open meanwhile. */
export async function loadLanguage(language: UiLanguage): Promise<void> {
  let count: number;
  do {
    count = openedRooms.size;
    await Promise.all([...openedRooms].map((room) => loadRoom(room, language)));
  } while (openedRooms.size > count);
}

/** A room's own texts, awaited by its main file before anything of it is drawn; see `rooms.ts`. */
export async function loadTexts(...rooms: readonly TextRoom[]): Promise<void> {
  for (const room of rooms) openedRooms.add(room);
  let language: UiLanguage;
  do {
    language = getCurrentLanguage();
    await loadLanguage(language);
  } while (language !== getCurrentLanguage());
}
