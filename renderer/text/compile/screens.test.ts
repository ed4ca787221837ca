// @vitest-environment node
import { describe, expect, it } from 'vitest';
import type { FeatureLiterals } from '../literals/rows';
import { type TextRoom, textRooms } from '../rooms';
import { findSourcePattern } from '../sourcePatterns';
import { keyedTexts, sharedRows } from './allTexts';
import { keyedRows } from './rowTrees';

/**
 * Object.keys keeps the order of textRooms, and the filters over this list keep it too, so the
 * same set of rooms always joins to the same string in `load`.
 */
const allRooms = Object.keys(textRooms) as TextRoom[];

/**
 * Matches an opening parenthesis and a quoted first argument: group 1 holds a single-quoted text,
 * group 2 a double-quoted one, and a backslash takes the next character with it. Template strings
 * and variables don't match.
 */
const STRING = String.raw`\(\s*(?:'((?:\\.|[^'\\])*)'|"((?:\\.|[^"\\])*)")`;

/** The texts that a source file hands to the functions with these names. */
function textsPassedTo(source: string, names: readonly string[]): string[] {
  // Without names the alternation would be empty and match a quoted text after a bare parenthesis.
  if (names.length === 0) return [];
  // The lookbehind wants a whole name, so `i18n.t('not.ours')` and a function whose name merely
  // ends in `t` are passed over.
  const calls = source.matchAll(new RegExp(String.raw`(?<![\w$.])(?:${names.join('|')})${STRING}`, 'g'));
  return [...calls].map(([, single, double]) => (single ?? double ?? '').replace(/\\(.)/g, '$1'));
}

/** The names that a source file gives to the translator of a hook. */
const boundTo = (source: string, hook: string) =>
  [...source.matchAll(new RegExp(String.raw`const (\w+) = (?:${hook})\(\)`, 'g'))].flatMap(([, name]) => name ?? []);

const isKorean = (text: string) => /[가-힣]/.test(text);

/** The texts that a source file shows and that these rooms don't have. */
function missingTexts(source: string, rooms: readonly TextRoom[]): string[] {
  const uiTexts = [
    ...textsPassedTo(source, ['translateUiText', ...boundTo(source, 'useUiText')]),
    ...[...source.matchAll(/<UiText\s+source="([^"]*)"/g)].flatMap(([, text]) => text ?? []),
  ];
  const uiNames = new Set(boundTo(source, 'useUiText'));
  // A file may write `const t = useUiText()`. Its `t` then takes English texts, which would be
  // wrongly judged as keys.
  const translators = ['t', 'translateKey', 'translateLabel'].filter((name) => !uiNames.has(name));
  const passed = textsPassedTo(source, translators);
  // A key needs at least one dot. Quoted strings elsewhere in the file count only when some room
  // has them as a key, since a dotted string may be anything.
  const keys = [
    ...passed.filter((text) => /^\w+(\.\w+)+$/.test(text)),
    ...[...source.matchAll(/<RichText\s+textKey="([^"]*)"/g)].flatMap(([, key]) => key ?? []),
    // Tables hold keys as well.
    ...[...source.matchAll(/'(\w+(?:\.\w+)+)'/g)].flatMap(([, text = '']) => (keyedTexts.has(text) ? text : [])),
  ];
  const sourceTexts = [
    ...textsPassedTo(source, [
      'translateSourceText',
      ...boundTo(source, 'useSourceText|usePublicText|useProductionText'),
    ]),
    ...[...source.matchAll(/<PublicText\s+value="([^"]*)"/g)].flatMap(([, text]) => text ?? []),
    ...passed.filter(isKorean),
  ];

  const known = new Set(rooms.flatMap((room) => [...keyedRows(textRooms[room].keyed)].map(([key]) => key)));
  const literals = rooms.flatMap((room): readonly FeatureLiterals[] => textRooms[room].literals);
  // Both wordings of an English row count, so a screen may hand over the English or the Korean
  // one.
  const inEnglish = new Set(
    literals.flatMap(({ english = [] }) => [...english.map(([en]) => en), ...english.map(([, ko]) => ko)]),
  );
  // The shared rows are added whatever the rooms are; the literals come only from the rooms given.
  const inKorean = new Set([...sharedRows, ...literals.flatMap(({ korean = [] }) => korean)].map(([, ko]) => ko));
  const isInKorean = (text: string) => inKorean.has(text) || (isKorean(text) && findSourcePattern(text) !== undefined);
  // A key with plural forms may have no row of its own, so its `_other` form is enough. The set
  // names a text once per file, however often it is shown.
  return [
    ...new Set([
      ...keys.filter((key) => !known.has(key) && !known.has(`${key}_other`)),
      ...uiTexts.filter((text) => !inEnglish.has(text) && !isInKorean(text)),
      ...sourceTexts.filter((text) => !isInKorean(text)),
    ]),
  ];
}

/**
 * Lets URL work out the dots: 'renderer/text/compile/' with '../../boot/main.tsx' gives
 * 'renderer/boot/main.tsx'. A base without a slash at its end counts as a file, whose last part is
 * replaced.
 */
const resolvePath = (from: string, path: string) => new URL(path, `file:///${from}`).pathname.slice(1);

const sources = new Map(
  Object.entries(
    import.meta.glob<string>(['../../**/*.{ts,tsx}', '!../../**/*.test.*', '!../../text/*/**'], {
      query: '?raw',
      import: 'default',
      eager: true,
    }),
  ).map(([file, source]) => [resolvePath('renderer/text/compile/', file), source]),
);

/**
 * Type imports are skipped because they load nothing at run time, and only paths that start with a
 * dot are followed.
 */
const STATIC_IMPORT = /^\s*(?:import|export)\s+(?!type\s)(?:[^'";]*?\sfrom\s*)?['"](\.[^'"]+)['"]/gm;
const LATER_IMPORT = /\bimport\(\s*['"](\.[^'"]+)['"]\s*\)/g;

function importsOf(file: string, statement: RegExp): string[] {
  return [...(sources.get(file) ?? '').matchAll(statement)].flatMap(([, specifier = '']) => {
    const base = resolvePath(file, specifier);
    // An import that isn't among the sources, such as a style sheet, gives an empty list, which
    // flatMap drops.
    return ['.ts', '.tsx', '/index.ts'].map((ending) => base + ending).find((path) => sources.has(path)) ?? [];
  });
}

/** Follows the page as it loads: a file may show the texts of the rooms that were loaded with it or before it. */
function textsShownTooEarly(entry: string): string[] {
  const faults = new Set<string>();
  const visited = new Set<string>();
  const load = (start: string, before: readonly TextRoom[]) => {
    // The rooms belong to the mark, because a file reached again with other rooms has to be judged
    // again. The mark also ends circles of later imports.
    const visit = `${start} ${before.join()}`;
    if (visited.has(visit)) return;
    visited.add(visit);

    const files = new Set([start]);
    // A set that grows during its own loop also hands out the new entries, so this reaches all
    // static imports, and circles end because a file is added once.
    for (const file of files) for (const next of importsOf(file, STATIC_IMPORT)) files.add(next);
    const own = [...files].flatMap((file) =>
      [...(sources.get(file) ?? '').matchAll(/^await loadTexts\(([^)]*)\)/gm)].flatMap(([, names = '']) =>
        allRooms.filter((room) => names.includes(`'${room}'`)),
      ),
    );
    // Rooms loaded by one of these files count for all of them. With 'application' before and
    // `loadTexts('sprite', 'media')` in one file, all are checked against three rooms, and so is
    // what they import later.
    const rooms = allRooms.filter((room) => before.includes(room) || own.includes(room));
    for (const file of files) {
      for (const text of missingTexts(sources.get(file) ?? '', rooms)) faults.add(`${file}: ${text}`);
      for (const later of importsOf(file, LATER_IMPORT)) load(later, rooms);
    }
  };
  load(entry, ['application']);
  return [...faults];
}

describe('screens', () => {
  it('use only keys and texts that have a row', () => {
    const missing = [...sources].flatMap(([file, source]) =>
      missingTexts(source, allRooms).map((text) => `${file}: ${text}`),
    );
    expect(missing).toEqual([]);
  });

  it('show only texts of the rooms that they load', () => {
    expect(textsShownTooEarly('renderer/boot/main.tsx')).toEqual([]);
  });

  it('are searched for every way to show a text', () => {
    const source = `
      const ui = useUiText();
      const say = useSourceText();
      t('common.close'); t('common.nothing', { name }); translateKey("quantity.item", language); i18n.t('not.ours');
      ui('Hide chat'); ui('It\\'s nowhere'); say('새 글'); say(
        '없는 글',
      ); t('없는 말'); <UiText source="Nowhere" />; <RichText textKey="actions.nothing" values={values} />;
      const TABLE = [{ labelKey: 'code.explorer' }, 'code.godot'];
    `;
    const nowhere = ['common.nothing', 'actions.nothing', "It's nowhere", 'Nowhere', '없는 글', '없는 말'];
    expect(missingTexts(source, allRooms)).toEqual(nowhere);
    // With one room, a key and a text of other rooms are missing too. The order is that of
    // `missingTexts`: keys first, then interface texts, then Korean ones.
    expect(missingTexts(source, ['application'])).toEqual([
      'common.nothing',
      'actions.nothing',
      'code.explorer',
      'Hide chat',
      ...nowhere.slice(2),
    ]);
  });
});
