// What a prompt says about the game that somebody has in mind.
import type { Language } from '../../language';
import { capitalised } from '../fillText';
import { findPhrases } from './phrases';
import { type GenreKey, type Kind, type ThemeKey, type Words, wordsOf } from './words/words';

const LONGEST_PREMISE = 280;
const LONGEST_TITLE = 40;
const MOST_MOTIFS = 3;
const MOST_LISTS = 2;

export interface Idea {
  language: Language;
  prompt: string;
  title: string;
  /** The prompt as the document's first sentence. */
  premise: string;
  genre: GenreKey;
  theme: ThemeKey;
  /** What the prompt speaks of, in its own words. */
  motifs: string[];
  /** What the document lists in tables, most important first. */
  lists: { word: string; kind: Kind }[];
  references: string[];
}

const namedGame = {
  en: /\b(?:called|named|titled)\s+["“']?(\p{Lu}[^"”'.,;\n]{1,40}?)(?=["”'.,;\n]|\s+(?:where|about|in|with|set)\b|$)/u,
  ko: /(?:이름은|제목은)\s*["“'「]?([^"”'」.,\n]{1,30}?)["”'」]?(?=\s*(?:이야|이고|입니다|예요|이에요|[.,\n]|$))/u,
  fr: /(?:appelée?|nommée?|intitulée?)\s+["“«']?\s*(\p{Lu}[^"”»'.,;\n]{1,40}?)\s*(?=["”»'.,;\n]|\s+(?:où|dans|avec|sur)\s|$)/u,
};

/** What people write before they come to the game itself. */
const opening = {
  en: /^(?:(?:hi|hello|hey|ok|please)\b[,!. ]*)*(?:(?:i(?:'d| would) like|i want|i need|can you|could you|let's|help me)\s+)?(?:to\s+)?(?:(?:make|create|design|plan|write|build|develop|have)\s+)?(?:me\s+|us\s+)?(?:an?\s+(?:design|plan|document|design document)\s+for\s+)?/i,
  ko: /^(?:안녕하세요|안녕)[,.! ]*/,
  fr: /^(?:(?:bonjour|salut)[,!. ]*)?(?:(?:je (?:veux|voudrais)|j['’]aimerais|aide-moi à|peux-tu)\s+)?(?:(?:faire|fais|créer|crée|concevoir|conçois|imaginer|imagine)(?:-moi)?\s+)?/i,
};
const koreanClosing =
  /\s*(?:을|를)?\s*(?:만들어\s*(?:줘|주세요|줄래)|만들고\s*싶(?:어요?|습니다|다)|기획해\s*(?:줘|주세요))[.!?]*$/;

/** What sentences are about that speak to the agent and not of a game, as "Make me a design document." does. */
const toAgent = {
  en: /\b(?:documents?|doc|gdd|design|plan|questions?|(?:write|draft|make|do|start) (?:it|one|now)|go (?:ahead|on))\b/i,
  ko: /문서|기획|질문|(?:써|만들어|시작해)\s?(?:줘|주세요)/,
  fr: /\b(?:documents?|gdd|game design|plan|questions?|rédige|commence|fais-le|vas-y)\b/i,
};

function withoutRequests(prompt: string, language: Language): string {
  return prompt
    .split(/(?<=[.!?…])\s+|\s*\n\s*/)
    .filter((sentence) => !toAgent[language].test(sentence) || findPhrases(sentence, language).length > 0)
    .join('\n')
    .trim();
}

const signsIn = (text: string, signs: RegExp) => [...text.matchAll(new RegExp(signs, 'giu'))].length;

/** The key whose signs the text shows most often; the first of equals. */
function strongest<Key extends string>(text: string, entries: Record<Key, { signs: RegExp }>): Key | undefined {
  const keys = Object.keys(entries) as Key[];
  const counts = keys.map((key) => signsIn(text, entries[key].signs));
  const most = Math.max(...counts);
  return most > 0 ? keys[counts.indexOf(most)] : undefined;
}

function kindOf(phrase: string, words: Words): Kind | undefined {
  const noun = words.singular(phrase.split(' ').at(-1)!);
  return (Object.keys(words.kinds) as Kind[]).find((kind) => words.kinds[kind].signs.test(noun));
}

function premiseOf(prompt: string, language: Language): string {
  const sentences = prompt.replace(/(?<![.!?…,;:])\n/g, '. ');
  const text = sentences.replace(/\s+/g, ' ').trim().replace(opening[language], '').replace(koreanClosing, '');
  const short = text.length <= LONGEST_PREMISE ? text : `${text.slice(0, LONGEST_PREMISE).replace(/\s+\S*$/, '')} …`;
  return capitalised(/[.!?…]$/.test(short) ? short : `${short}.`);
}

const inTitle = (phrase: string, language: Language) =>
  language === 'en' ? phrase.split(' ').map(capitalised).join(' ') : capitalised(phrase);

/** Nothing when the text doesn't speak of a game, as in "hello". */
export function readIdea(
  said: string,
  language: Language,
  projectName?: string,
  references: string[] = [],
): Idea | undefined {
  const prompt = withoutRequests(said, language);
  const words = wordsOf(language);
  const premise = premiseOf(prompt, language);
  const named = namedGame[language].exec(prompt)?.[1]?.trim();
  const phrases = findPhrases(named ? prompt.replace(named, '.') : prompt, language);
  const genre = strongest(prompt, words.genres);
  if (phrases.length === 0 && genre === undefined) return undefined;

  const chosen = genre ?? 'voyage';
  // Only what there are several of can be listed: a game in one city has no list of cities.
  const lists = phrases.flatMap((word) => {
    const kind = words.plural(word) === word ? kindOf(word, words) : undefined;
    return kind ? [{ word, kind }] : [];
  });
  const theme = strongest(prompt, words.themes) ?? 'plain';
  const { lists: word = words.themes[theme].places, kind } = words.genres[chosen];
  // "Night bakery" says more than "ghosts" does.
  const telling = phrases.find((phrase) => phrase.includes(' ')) ?? phrases[0];
  return {
    language,
    prompt,
    title:
      named ??
      projectName ??
      (telling ? inTitle(telling, language) : premise.slice(0, LONGEST_TITLE).replace(/[.!?]$/, '')),
    premise,
    genre: chosen,
    theme,
    motifs: phrases.slice(0, MOST_MOTIFS),
    lists: lists.length > 0 ? lists.slice(0, MOST_LISTS) : [{ word, kind }],
    references,
  };
}
