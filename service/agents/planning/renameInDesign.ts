// Gives something in a document another name, wherever it stands.
import type { Language } from '../../language';
import { bothForms, capitalised, withParticles } from '../fillText';
import { type Design, mapTexts } from './design';
import { wordsOf } from './words/words';

/** In English, "ghost" becomes "lodger" where "ghosts" becomes "lodgers". */
function pairsOf(from: string, to: string, language: Language): [string, string][] {
  const { singular, plural } = wordsOf(language);
  const pairs: [string, string][] = [
    [from, to],
    [plural(from), plural(to)],
    [singular(from), singular(to)],
  ];
  const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();
  return pairs.filter(([one], index) => pairs.findIndex(([other]) => isSame(one, other)) === index);
}

/** Whole words; in Korean with the particle that follows, which hangs on the word before it. */
function occurrences(name: string, language: Language): RegExp {
  const literal = name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const end =
    language === 'ko'
      ? '(을|를|이|가|은|는|과|와|으로|로)?(?=\\P{L}|$|입니다|들|마다|에|의|도|만|까지|부터)'
      : '()(?!\\p{L})';
  return new RegExp(`(?<!\\p{L})${literal}${end}`, 'giu');
}

/** null when the name stands nowhere. */
export function renameInDesign(design: Design, from: string, to: string, language: Language): Design | null {
  let found = false;
  const rename = (text: string, [one, other]: [string, string]) =>
    text.replace(occurrences(one, language), (known: string, particle: string) => {
      found = true;
      const name = known === capitalised(known) ? capitalised(other) : other;
      return particle ? withParticles(name + bothForms(particle)) : name;
    });
  const renamed = mapTexts(design, (text) => pairsOf(from, to, language).reduce(rename, text));
  return found ? renamed : null;
}
