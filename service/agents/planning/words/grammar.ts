// How each language builds its words.
import type { Language } from '../../../language';

export interface Grammar {
  /** A bold beginning and what explains it. */
  labelled(lead: string, text: string): string;
  /** The name of something: an epithet and a noun. */
  name(epithet: string, noun: string): string;
  singular(word: string): string;
  plural(word: string): string;
}

function englishSingular(word: string): string {
  // Without this guard the last replacement would cut "boss" to "bos" and "virus" to "viru".
  if (/(ss|us)$/i.test(word)) return word;
  if (/(zomb|cook|mov|pix|gen)ies$/i.test(word)) return word.slice(0, -1);
  // The replacements run in order on one another's result: "cities" becomes "city", "boxes"
  // becomes "box", and four-letter "pies" skips the first and only loses its "s".
  return word
    .replace(/ies$/i, (ending) => (word.length > 4 ? 'y' : ending))
    .replace(/(ss|sh|ch|x|ro)es$/i, '$1')
    .replace(/s$/i, '');
}

function englishPlural(word: string): string {
  // A single final "s" counts as a plural already, so "islands" stays, while "boss" goes on to
  // become "bosses".
  if (/[^s]s$/i.test(word)) return word;
  if (/[^aeiou]y$/i.test(word)) return word.replace(/y$/i, 'ies');
  return /(s|sh|ch|x)$/i.test(word) ? `${word}es` : `${word}s`;
}

function frenchPlural(word: string): string {
  if (/[sxz]$/i.test(word)) return word;
  if (/al$/i.test(word)) return word.replace(/al$/i, 'aux');
  return /(eau|eu)$/i.test(word) ? `${word}x` : `${word}s`;
}

export const grammars: Record<Language, Grammar> = {
  en: {
    labelled: (lead, text) => `**${lead}**: ${text}`,
    name: (epithet, noun) => `${epithet} ${noun}`,
    singular: englishSingular,
    plural: englishPlural,
  },
  ko: {
    labelled: (lead, text) => `**${lead}**: ${text}`,
    name: (epithet, noun) => `${epithet} ${noun}`,
    singular: (word) => word,
    plural: (word) => word,
  },
  fr: {
    labelled: (lead, text) => `**${lead}** : ${text}`,
    name: (epithet, noun) => `${noun} ${epithet}`,
    // "bateaux" loses its "x" in the first replacement, and "bateau" then has no ending left to
    // strip. Words such as "héros" stay whole.
    singular: (word) => (/(ss|us|os)$/i.test(word) ? word : word.replace(/eaux$/i, 'eau').replace(/[sx]$/i, '')),
    plural: frenchPlural,
  },
};
