// How a text sounds, as a row of phonemes. Korean and kana are read as they are written; Latin letters by the commonest
// rules of English.

/** " " is the gap between two words, "," and "." are pauses, "?" is one after a question. */
export type Phoneme = string;

/**
 * The double space leaves an empty entry at index 11, for the silent first letter ㅇ. spellSyllable
 * picks by number, so the 19 entries must keep Unicode's order.
 */
const KOREAN_FIRST = 'g k n d t r m b p s s  j ch ch k t p h'.split(' ');
/**
 * Split at "|", since one vowel may be two phonemes with a space between them.
 */
const KOREAN_VOWELS = 'a|æ|y a|y æ|ə|e|y ə|y e|o|w a|w æ|w e|y o|u|w ə|w e|w i|y u|ɯ|ɯ i|i'.split('|');
/**
 * The leading space makes entry 0 empty, for a syllable that ends in its vowel.
 */
const KOREAN_LAST = ' k k k n n n t l k m l l l p l m p p t t ng t t k t p t'.split(' ');

/** From ぁ on; katakana lie in the same order. */
const KANA =
  'a a i i u u e e o o ka ga ki gi ku gu ke ge ko go sa za shi ji su zu se ze so zo ta da chi ji , tsu zu te de to do na ni nu ne no ha ba pa hi bi pi fu bu pu he be pe ho bo po ma mi mu me mo ya ya yu yu yo yo ra ri ru re ro wa wa i e o n'.split(
    ' ',
  );
/** Characters that only a dictionary could read still take their time. */
const UNREAD = ['ka', 'shi', 'to', 'mei', 'sen', 'kou', 'ri', 'sai'];

/**
 * The English ones are spelt for the rules of spellLatin: "wun" comes out as "w ʌ n", just what
 * KNOWN has for "one".
 */
const DIGITS = {
  en: ['zero', 'wun', 'too', 'three', 'for', 'faiv', 'siks', 'seven', 'eit', 'nain'],
  ko: ['영', '일', '이', '삼', '사', '오', '육', '칠', '팔', '구'],
};

/** The longest spelling that fits is read. */
const ENGLISH: [spelling: string, phonemes: string][] = [
  ['tion', 'sh ə n'],
  ['ough', 'o'],
  ['eigh', 'e i'],
  ['augh', 'o'],
  ['igh', 'a i'],
  ['dge', 'j'],
  ['tch', 'ch'],
  ['ear', 'i r'],
  ['eer', 'i r'],
  ['air', 'e r'],
  ['are', 'e r'],
  ['our', 'a u r'],
  ['th', 'th'],
  ['sh', 'sh'],
  ['ch', 'ch'],
  ['ph', 'f'],
  ['ck', 'k'],
  ['ng', 'ng'],
  ['qu', 'k w'],
  ['wh', 'w'],
  ['kn', 'n'],
  ['wr', 'r'],
  ['ee', 'i'],
  ['ea', 'i'],
  ['ie', 'i'],
  ['oo', 'u'],
  ['ou', 'a u'],
  ['ow', 'o u'],
  ['oi', 'o i'],
  ['oy', 'o i'],
  ['ai', 'e i'],
  ['ay', 'e i'],
  ['ei', 'e i'],
  ['ey', 'i'],
  ['au', 'o'],
  ['aw', 'o'],
  ['oa', 'o u'],
  ['ue', 'u'],
  ['ew', 'y u'],
  ['er', 'ə r'],
  ['ir', 'ə r'],
  ['ur', 'ə r'],
  ['ar', 'a r'],
  ['or', 'o r'],
  ['ce', 's ə'],
  ['ci', 's i'],
  ['cy', 's i'],
  ['ll', 'l'],
  ['ss', 's'],
  ['tt', 't'],
  ['pp', 'p'],
  ['rr', 'r'],
  ['nn', 'n'],
  ['mm', 'm'],
  ['dd', 'd'],
  ['ff', 'f'],
  ['gg', 'g'],
  ['bb', 'b'],
  ['zz', 'z'],
  ['cc', 'k'],
  ['a', 'æ'],
  ['b', 'b'],
  ['c', 'k'],
  ['d', 'd'],
  ['e', 'e'],
  ['f', 'f'],
  ['g', 'g'],
  ['h', 'h'],
  ['i', 'ɪ'],
  ['j', 'j'],
  ['k', 'k'],
  ['l', 'l'],
  ['m', 'm'],
  ['n', 'n'],
  ['o', 'o'],
  ['p', 'p'],
  ['q', 'k'],
  ['r', 'r'],
  ['s', 's'],
  ['t', 't'],
  ['u', 'ʌ'],
  ['v', 'v'],
  ['w', 'w'],
  ['x', 'k s'],
  ['y', 'y'],
  ['z', 'z'],
];
/** A silent "e" makes the vowel before it long. */
const LONG: Record<string, string> = { a: 'e i', e: 'i', i: 'a i', o: 'o u', u: 'u', y: 'a i' };

/** The commonest words keep no rule. */
const KNOWN: Record<string, string> = {
  the: 'th ə',
  a: 'ə',
  i: 'a i',
  is: 'ɪ z',
  of: 'ʌ v',
  to: 't u',
  do: 'd u',
  who: 'h u',
  you: 'y u',
  are: 'a r',
  was: 'w o z',
  have: 'h æ v',
  one: 'w ʌ n',
  there: 'th e r',
  were: 'w ə r',
  what: 'w o t',
  some: 's ʌ m',
  come: 'k ʌ m',
};

function spellLatin(word: string): string {
  const known = KNOWN[word];
  if (known) return known;
  // One or two consonants may stand before the silent "e": "cakes" splits into "c", "a", "k" and
  // "s" and gives "k e i k s".
  const long = /^(.*?)([aeiouy])([^aeiouy]{1,2})e(s?)$/.exec(word);
  if (long && word.length > 3) return [spell(long[1]!), LONG[long[2]!], spell(long[3]! + long[4]!)].join(' ');
  // "happy" ends in "i", but a word of up to three letters, such as "sky", in "a i".
  if (/[^aeiou]y$/.test(word)) return `${spell(word.slice(0, -1))} ${word.length > 3 ? 'i' : 'a i'}`;
  // "candle" has too many consonants for the rule above and just loses its "e"; "he" is read as if
  // it were "hi".
  return spell(word.length > 2 ? word.replace(/([^aeiou])e$/, '$1') : word.replace(/e$/, 'i'));
}

function spell(letters: string): string {
  const found: string[] = [];
  for (let rest = letters; rest !== ''; ) {
    // ENGLISH is sorted from long to short, so the first match is the longest: "night" is "n",
    // "igh", "t". A letter without an entry is passed over in silence, which keeps the loop
    // moving.
    const [spelling, phonemes] = ENGLISH.find(([spelling]) => rest.startsWith(spelling)) ?? [rest[0]!, ''];
    found.push(phonemes);
    rest = rest.slice(spelling.length);
  }
  return found.join(' ');
}

/**
 * Unicode numbers Korean syllables by first letter, vowel and last letter, with 21 × 28 = 588 for
 * each first letter. 한 is at place 10588: 18 is "h", vowel 0 is "a", last 4 is "n".
 */
function spellSyllable(character: string): string {
  const code = character.codePointAt(0)!;
  if (code >= 0xac00 && code <= 0xd7a3) {
    const place = code - 0xac00;
    return [
      KOREAN_FIRST[Math.floor(place / 588)],
      KOREAN_VOWELS[Math.floor((place % 588) / 28)],
      KOREAN_LAST[place % 28],
    ].join(' ');
  }
  // A Chinese character lands far beyond the end of KANA and takes a syllable from UNREAD by its
  // code, the same one each time. The "," in KANA stands for っ: being non-empty it doesn't fall
  // through to UNREAD, and spellRomaji then drops it.
  const kana = code >= 0x30a1 && code <= 0x30f3 ? code - 0x30a1 : code - 0x3041;
  const romaji = (kana >= 0 && KANA[kana]) || UNREAD[code % UNREAD.length]!;
  return spellRomaji(romaji);
}

const spellRomaji = (syllable: string): string =>
  (syllable.match(/sh|ch|ts|[a-z]/g) ?? []).map((letter) => (letter === 'ts' ? 't s' : letter)).join(' ');

/**
 * One Korean syllable anywhere makes all digits Korean. Each digit is read by itself, between
 * spaces, so "12" is "one two".
 */
export function phonemesOf(text: string): Phoneme[] {
  const isKorean = /[가-힣]/.test(text);
  const written = text
    .toLowerCase()
    .normalize('NFC')
    .replace(/\d/g, (digit) => ` ${DIGITS[isKorean ? 'ko' : 'en'][Number(digit)]} `);
  // Latin letters are taken as whole words, Korean, kana and Chinese one character at a time, as
  // spellSyllable expects. What no alternative matches is left out.
  const pieces =
    written.match(
      /[a-z\u00df-\u00ff']+|[가-힣]|[\u3041-\u3093\u30a1-\u30f3]|[\u4e00-\u9fff]|[.!?…。？！\n]+|[,;:—、-]|\s+/g,
    ) ?? [];
  return pieces.flatMap((piece) => {
    // A run of marks is one pause, named after its first: "?!" gives "?", but "!?" gives ".".
    if (/^[?？]/.test(piece)) return ['?'];
    if (/^[.!…。！\n]/.test(piece)) return ['.'];
    if (/^[,;:—、-]/.test(piece)) return [','];
    if (/^\s/.test(piece)) return [' '];
    if (/^[a-z\u00df-\u00ff']/.test(piece)) {
      // NFD parts an accent from its letter, so "é" is read as "e"; apostrophes go too. The filter
      // drops the empty strings that silent entries leave.
      return spellLatin(piece.normalize('NFD').replace(/[^a-z]/g, ''))
        .split(' ')
        .filter(Boolean);
    }
    return spellSyllable(piece).split(' ').filter(Boolean);
  });
}

/** Whether anything of a text can be heard. */
export const isSpoken = (text: string): boolean => phonemesOf(text).some((phoneme) => !' ,.?'.includes(phoneme));
