// French is derived from the English text that the interface would show.
import type { CatalogTree } from '../catalogTree';
import { englishLiterals, keyedTexts, koreanLiterals } from './allTexts';
import { frCaOverrides } from './frCaOverrides';

/** The French text of every English text of the interface. */
export const frenchDictionary: ReadonlyMap<string, string> = new Map(
  [...englishLiterals, ...koreanLiterals, ...keyedTexts.values()].flatMap(([en, , fr]) =>
    fr === undefined ? [] : [[en, fr] as const],
  ),
);

const canadianWordingRules: readonly (readonly [RegExp, string])[] = [
  [/adresse e-mail/g, 'adresse courriel'],
  [/Adresse e-mail/g, 'Adresse courriel'],
  [/E-mail/g, 'Courriel'],
  [/e-mail/g, 'courriel'],
  [/Newsletter/g, 'Infolettre'],
  [/newsletter/g, 'infolettre'],
  [/ (?=[!?;])/g, ''],
];

/** The French of an English interface text; fails for a text that has none. */
export function translateToFrench(text: string, language = 'fr-FR'): string {
  const french = frenchDictionary.get(text);
  if (french === undefined) throw new Error(`Missing French translation: ${text}`);
  if (language !== 'fr-CA') return french;
  return canadianWordingRules.reduce(
    (result, [pattern, replacement]) => result.replace(pattern, replacement),
    frCaOverrides.get(text) ?? french,
  );
}

/** Keyed texts whose English has another French elsewhere: a job is "annulé", a subscription isn't. */
const frenchByKey: ReadonlyMap<string, string> = new Map([['account.planCanceled', 'Résilié']]);

/** The same tree in French. French has a plural form for millions, which reads like `_other` here. */
export function deriveFrenchCatalog(tree: CatalogTree, language: string, group = ''): CatalogTree {
  const entries = Object.entries(tree).flatMap(([key, value]): [string, CatalogTree[string]][] => {
    const french =
      typeof value === 'string'
        ? (frenchByKey.get(group + key) ?? translateToFrench(value, language))
        : deriveFrenchCatalog(value, language, `${group}${key}.`);
    return key.endsWith('_other')
      ? [
          [key, french],
          [key.replace(/_other$/, '_many'), french],
        ]
      : [[key, french]];
  });
  return Object.fromEntries(entries);
}
