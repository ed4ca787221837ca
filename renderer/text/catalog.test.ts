/*
 * Checks the interface texts and their use in the source. The first suite flattens the catalog
 * into dotted keys, joins the literal rows to it where needed, and tests completeness, consistency
 * and literal insertion of names. The second scans raw source for texts handed to translators and
 * reports those that no row or pattern covers. Its scanner works on regular expressions alone, so
 * a sample with known gaps tests the scanner itself.
 */
import { describe, expect, it } from 'vitest';
import { catalogRows } from './catalog';
import type { TextRow, TextRows } from './catalog/rows';
import { catalogs, enCatalog, koCatalog } from './catalogs';
import { findText, isTextRow } from './catalogTree';
import { frCaOverrides } from './frCaOverrides';
import { frenchDictionary } from './french';
import { translateLabel } from './labels';
import { UI_LANGUAGES } from './language';
import { englishLiterals, koreanLiterals, sharedWithCatalog } from './literals';
import { switchUiLanguage } from './runtime';
import { findSourcePattern } from './sourcePatterns';
import { translateKey } from './translateKey';

/**
 * Recurses until isTextRow recognises a row, adding each group name and a dot to the prefix: the
 * row move in the group actions comes out as actions.move.
 */
function keyedTexts(rows: TextRows, prefix = ''): [string, TextRow][] {
  return Object.entries(rows).flatMap(([key, entry]) =>
    isTextRow(entry) ? [[prefix + key, entry]] : keyedTexts(entry, `${prefix}${key}.`),
  );
}

const keyed = keyedTexts(catalogRows);
const literals = [...englishLiterals, ...koreanLiterals];
/**
 * Reduces a text to its distinct placeholders in sorted order, so translations may reorder or
 * repeat them. The rowMeta text of importProject gives {{channels}},{{folders}}; a text without
 * any gives an empty string, since a null match makes an empty Set.
 */
const placeholders = (text: string) => [...new Set(text.match(/\{\{\w+\}\}/g))].sort().join();

describe('texts', () => {
  it('are complete, with the same placeholders in every language', () => {
    // Whole entries are kept, so a failure prints the key beside its three texts. An empty text
    // counts as missing.
    const faulty = keyed.filter(([, [en, ko, fr]]) => {
      const names = placeholders(en);
      return !en || !ko || !fr || placeholders(ko) !== names || placeholders(fr) !== names;
    });
    expect(faulty).toEqual([]);
  });

  it('have one French text for each English one', () => {
    const rows = [...keyed.map(([, row]) => row), ...literals];
    // Two rows with the same English but different French cannot both equal the single dictionary
    // entry, so one of them shows up here. Rows without French are passed over, but the next check
    // still wants their English in the dictionary.
    expect(rows.filter(([en, , fr]) => fr !== undefined && fr !== frenchDictionary().get(en))).toEqual([]);
    expect(rows.filter(([en]) => !frenchDictionary().has(en))).toEqual([]);
    expect([...frCaOverrides.keys()].filter((en) => !frenchDictionary().has(en))).toEqual([]);
  });

  it('have one English text for each Korean one that screens write', () => {
    const shared = sharedWithCatalog.map((key) => [findText(enCatalog, key), findText(koCatalog, key)]);
    const english = new Map<string | undefined, string | undefined>();
    // The filter fills the map as it goes: the first row with a Korean text passes, and a later
    // one fails if its English differs. With Done and then Completed for 완료, the second is
    // reported. A shared key without Korean text fails too.
    const ambiguous = [...shared, ...koreanLiterals].filter(([en, ko]) => {
      const known = english.get(ko) ?? en;
      english.set(ko, en);
      return ko === undefined || known !== en;
    });
    expect(ambiguous).toEqual([]);
  });

  it('hold a name as it was typed, in every language', async () => {
    // Mixes tags, a replacement pattern, a placeholder, a nested translation call and an entity,
    // each of which a careless insertion would interpret or escape.
    const name = '<strong>x</strong> $& {{name}} $t(common.close) &amp;';
    const withName = keyed.flatMap(([key, [en]]) => (en.includes('{{name}}') ? [key] : []));
    for (const language of UI_LANGUAGES) {
      // translateLabel takes no language argument, so the switch must finish before the
      // comparisons, and the languages run one after another.
      await switchUiLanguage(language);
      for (const key of withName) {
        // Split and join insert the name literally, whereas a string replacement would expand $&
        // in it.
        const sentence = findText(catalogs[language], key)?.split('{{name}}').join(name);
        expect([translateKey(key, language, { name }), translateLabel(key, { name })]).toEqual([sentence, sentence]);
      }
    }
    // The language is shared state and would otherwise stay on the last one tested.
    await switchUiLanguage('en');
  });

  it('keep to the French rules of punctuation', () => {
    // Rejects straight apostrophes, three dots, no-break spaces, and ? ! ; or : without a space
    // before them at the end of a word. A colon inside 10:30 passes because no space follows it.
    const faulty = [...frenchDictionary().values()].filter((text) =>
      /'|\.\.\.|[\u00a0\u202f]|[^\s][?!;](?=\s|$)|[^\s"]:(?=\s|$)/.test(text),
    );
    expect(faulty).toEqual([]);
  });
});

/**
 * Matches an opening bracket and a quoted first argument, even on the next line. Group 1 holds a
 * single-quoted text, group 2 a double-quoted one; template literals and variables do not match.
 */
const STRING = String.raw`\(\s*(?:'((?:\\.|[^'\\])*)'|"((?:\\.|[^"\\])*)")`;

/** The texts that a source file hands to the functions with these names. */
function textsPassedTo(source: string, names: readonly string[]): string[] {
  // An empty alternation would match bracketed strings that belong to no function call.
  if (names.length === 0) return [];
  // The lookbehind skips methods and longer names, so i18n.t('not.ours') is not taken for a call
  // of t.
  const calls = source.matchAll(new RegExp(String.raw`(?<![\w$.])(?:${names.join('|')})${STRING}`, 'g'));
  return [...calls].map(([, single, double]) => (single ?? double ?? '').replace(/\\(.)/g, '$1'));
}

/** The names that a source file gives to the translator of a hook. */
const boundTo = (source: string, hook: string) =>
  [...source.matchAll(new RegExp(String.raw`const (\w+) = (?:${hook})\(\)`, 'g'))].flatMap(([, name]) => name ?? []);

/**
 * One Hangul syllable is enough, so a mixed text such as UI 패널 counts as Korean.
 */
const isKorean = (text: string) => /[가-힣]/.test(text);

/**
 * Sorts the texts of one source into UI texts, keys and Korean source texts, because each kind is
 * looked up in a different place.
 */
function untranslatedTexts(source: string): string[] {
  const uiTexts = [
    ...textsPassedTo(source, ['translateUiText', ...boundTo(source, 'useUiText')]),
    ...[...source.matchAll(/<UiText\s+source="([^"]*)"/g)].flatMap(([, text]) => text ?? []),
  ];
  const uiNames = new Set(boundTo(source, 'useUiText'));
  // A file may bind t to useUiText; its arguments are then UI texts and must not be judged as
  // keys.
  const translators = ['t', 'translateKey', 'translateLabel'].filter((name) => !uiNames.has(name));
  const passed = textsPassedTo(source, translators);
  // Only dotted words passed to a translator count as keys, while every textKey of RichText is
  // checked whatever its form.
  const keys = [
    ...passed.filter((text) => /^\w+(\.\w+)+$/.test(text)),
    ...[...source.matchAll(/<RichText\s+textKey="([^"]*)"/g)].flatMap(([, key]) => key ?? []),
  ];
  const sourceTexts = [
    ...textsPassedTo(source, [
      'translateSourceText',
      ...boundTo(source, 'useSourceText|usePublicText|useProductionText'),
    ]),
    ...[...source.matchAll(/<PublicText\s+value="([^"]*)"/g)].flatMap(([, text]) => text ?? []),
    ...passed.filter(isKorean),
  ];

  // A plural key has rows only under its suffixed names: home.projectCount is found through
  // home.projectCount_other.
  const hasKey = (key: string) => findText(enCatalog, key) ?? findText(enCatalog, `${key}_other`);
  const hasUiText = (text: string) => englishLiterals.some(([en, ko]) => en === text || ko === text);
  const hasSourceText = (text: string) =>
    koreanLiterals.some(([, ko]) => ko === text) ||
    sharedWithCatalog.some((key) => findText(koCatalog, key) === text) ||
    findSourcePattern(text);
  // Keys come first, then UI texts, then source texts; the scanner's own test relies on this
  // order.
  return [
    ...keys.filter((key) => !hasKey(key)),
    ...uiTexts.filter((text) => !hasUiText(text)),
    ...sourceTexts.filter((text) => !hasSourceText(text)),
  ];
}

describe('screens', () => {
  // Loads the sources as plain strings without running them. Test files are left out because they
  // may name missing texts on purpose, as the sample below does.
  const sources = import.meta.glob<string>(['../**/*.{ts,tsx}', '!../**/*.test.*'], {
    query: '?raw',
    import: 'default',
    eager: true,
  });

  it('use only keys and texts that have a row', () => {
    const missing = Object.entries(sources).flatMap(([file, source]) =>
      untranslatedTexts(source).map((text) => `${file}: ${text}`),
    );
    expect(missing).toEqual([]);
  });

  it('are searched for every way to show a text', () => {
    // A scanner that found nothing would let the test above pass, so this sample mixes known and
    // unknown texts. The doubled backslash leaves one in the sample, which gives the escaped quote
    // to undo.
    const source = `
      const ui = useUiText();
      const say = useSourceText();
      t('common.close'); t('common.nothing', { name }); translateKey("quantity.item", language); i18n.t('not.ours');
      ui('Hide chat'); ui('It\\'s nowhere'); say('새 글'); say(
        '없는 글',
      ); t('없는 말'); <UiText source="Nowhere" />; <RichText textKey="actions.nothing" values={values} />;
    `;
    expect(untranslatedTexts(source)).toEqual([
      'common.nothing',
      'actions.nothing',
      "It's nowhere",
      'Nowhere',
      '없는 글',
      '없는 말',
    ]);
  });
});
