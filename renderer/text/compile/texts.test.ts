/*
 * Holds the rows of the catalogue and the literals to the rules that lookups by key, by English
 * text and by Korean text rely on. The checks on rows collect the offenders and compare them with
 * an empty list, so a failure prints the rows themselves. One test goes through the real
 * translators and switches the language for it.
 */
import { describe, expect, it } from 'vitest';
import { findText } from '../catalogTree';
import { translateLabel } from '../labels';
import { UI_LANGUAGES } from '../language';
import { switchUiLanguage } from '../runtime';
import { textsIn } from '../texts';
import { translateKey } from '../translateKey';
import { englishLiterals, keyedTexts, koreanLiterals, sharedRows } from './allTexts';
import { frCaOverrides } from './frCaOverrides';
import { frenchDictionary } from './french';

const keyed = [...keyedTexts];
const literals = [...englishLiterals, ...koreanLiterals];
/**
 * Sorted and without repeats, so a language may change the order of its placeholders or use one
 * twice.
 */
const placeholders = (text: string) => [...new Set(text.match(/\{\{\w+\}\}/g))].sort().join();

describe('texts', () => {
  it('are complete, with the same placeholders in every language', () => {
    const faulty = keyed.filter(([, [en, ko, fr]]) => {
      const names = placeholders(en);
      return !en || !ko || !fr || placeholders(ko) !== names || placeholders(fr) !== names;
    });
    expect(faulty).toEqual([]);
  });

  it('have one French text for each English one', () => {
    const rows = [...keyed.map(([, row]) => row), ...literals];
    // A row may leave out its French. The next check still wants its English text in the
    // dictionary.
    expect(rows.filter(([en, , fr]) => fr !== undefined && fr !== frenchDictionary.get(en))).toEqual([]);
    expect(rows.filter(([en]) => !frenchDictionary.has(en))).toEqual([]);
    expect([...frCaOverrides.keys()].filter((en) => !frenchDictionary.has(en))).toEqual([]);
  });

  it('have one English text for each Korean one that screens write', () => {
    const english = new Map<string, string>();
    const ambiguous = [...sharedRows, ...koreanLiterals].filter(([en, ko]) => {
      // The first row with a Korean text is compared with itself, each later one with the row
      // before it that has the same Korean.
      const known = english.get(ko) ?? en;
      english.set(ko, en);
      return known !== en;
    });
    expect(ambiguous).toEqual([]);
  });

  it('hold a name as it was typed, in every language', async () => {
    // Markup, a replacement pattern, a placeholder, a nested key and an entity: each would change
    // if the name were interpreted.
    const name = '<strong>x</strong> $& {{name}} $t(common.close) &amp;';
    const withName = keyed.flatMap(([key, [en]]) => (en.includes('{{name}}') ? [key] : []));
    for (const language of UI_LANGUAGES) {
      await switchUiLanguage(language);
      for (const key of withName) {
        // Joined by hand, because `replace` would expand the `$&` in the name.
        const sentence = findText(textsIn(language).keyed, key)?.split('{{name}}').join(name);
        expect([translateKey(key, language, { name }), translateLabel(key, { name })]).toEqual([sentence, sentence]);
      }
    }
    await switchUiLanguage('en');
  });

  it('keep to the French rules of punctuation', () => {
    // "Quoi?" is faulty and "Quoi ?" is not; "10:30" passes because no space follows the colon.
    const faulty = [...frenchDictionary.values()].filter((text) =>
      /'|\.\.\.|[\u00a0\u202f]|[^\s][?!;](?=\s|$)|[^\s"]:(?=\s|$)/.test(text),
    );
    expect(faulty).toEqual([]);
  });
});
