// How a text sounds: English as a list of common words says, Korean and kana as they are written.
import { readFileSync } from 'node:fs';
import { artFile } from '../generation/art';

/** A text of "key:value" entries. */
export const readTable = (text: string): ReadonlyMap<string, string> =>
  new Map(
    text
      .trim()
      .split(/\s+/)
      .map((entry) => entry.split(':') as [string, string]),
  );

let words: ReadonlyMap<string, string> | undefined;

/** For words that the list lacks; the longest spelling that fits is read. */
const english = readTable(`
  tion:sh-ax-n ough:ao augh:ao igh:ay dge:jh tch:ch ear:ih-r air:eh-r our:er th:th sh:sh ch:ch ph:f ck:k ng:ng qu:k-w
  wh:w kn:n wr:r ee:iy ea:iy ie:iy oo:uw ou:aw ow:ow oi:oy oy:oy ai:ey ay:ey ey:iy au:ao aw:ao oa:ow ew:uw er:er ir:er
  ur:er ar:aa-r or:ao-r ce:s-eh ci:s-ih cy:s-iy a:ae c:k e:eh h:hh i:ih j:jh o:aa q:k u:ah x:k-s y:iy`);

// Korean and kana are written in Latin letters first.
const latin = readTable('ae:eh eo:ao eu:uh sh:sh ch:ch ng:ng ts:t-s a:aa e:eh h:hh i:iy j:jh o:ow r:l u:uw');
const KOREAN_FIRST = 'g k n d t r m b p s s  j ch ch k t p h'.split(' ');
const KOREAN_VOWELS = 'a ae ya yae eo e yeo ye o wa wae we yo u wo we wi yu eu eui i'.split(' ');
const KOREAN_LAST = ' k k k n n n t r k m r r r p r m p p t t ng t t k t p t'.split(' ');
/** From ぁ on; katakana lie in the same order. */
const KANA =
  'a a i i u u e e o o ka ga ki gi ku gu ke ge ko go sa za shi ji su zu se ze so zo ta da chi ji  tsu zu te de to do na ni nu ne no ha ba pa hi bi pi fu bu pu he be pe ho bo po ma mi mu me mo ya ya yu yu yo yo ra ri ru re ro wa wa i e o n'.split(
    ' ',
  );
/** Characters that only a dictionary could read still take their time. */
const UNREAD = ['ka', 'shi', 'to', 'mei', 'sen', 'kou', 'ri', 'sai'];

const DIGITS = {
  en: ['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine'],
  ko: ['영', '일', '이', '삼', '사', '오', '육', '칠', '팔', '구'],
};

function spell(letters: string, spellings: ReadonlyMap<string, string>): string[] {
  if (letters === '') return [];
  const length = [4, 3, 2].find((count) => spellings.has(letters.slice(0, count))) ?? 1;
  const spelling = letters.slice(0, length);
  return [...(spellings.get(spelling) ?? spelling).split('-'), ...spell(letters.slice(length), spellings)];
}

function readEnglish(word: string): string[] {
  words ??= readTable(readFileSync(artFile('voice/words.txt'), 'utf8'));
  const known = words.get(word);
  if (known) return known.split('-');
  // "Lighthouse" is "light" and "house".
  for (let end = word.length - 3; end > 2; end--) {
    const [first, second] = [words.get(word.slice(0, end)), words.get(word.slice(end))];
    if (first && second) return `${first}-${second}`.split('-');
  }
  return spell(word.replace(/'|(.)\1/g, '$1').replace(/(?<=..)e$/, ''), english);
}

function inLatin(character: string): string {
  const code = character.codePointAt(0)!;
  if (code >= 0xac00) {
    const syllable = code - 0xac00;
    const vowel = KOREAN_VOWELS[Math.floor((syllable % 588) / 28)];
    return `${KOREAN_FIRST[Math.floor(syllable / 588)]}${vowel}${KOREAN_LAST[syllable % 28]}`;
  }
  return KANA[code - (code < 0x30a1 ? 0x3041 : 0x30a1)] ?? UNREAD[code % UNREAD.length]!;
}

/** The sounds of each word; nothing of what can't be heard. */
export function soundsOf(text: string): string[][] {
  const digits = DIGITS[/[가-힣]/.test(text) ? 'ko' : 'en'];
  const written = text
    .replace(/\d/g, (digit) => ` ${digits[Number(digit)]} `)
    .toLowerCase()
    .replaceAll('’', "'")
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC');
  const found = written.match(/[a-z]+(?:'[a-z]+)*|[가-힣]+|[\u3041-\u3093\u30a1-\u30f3\u4e00-\u9fff]+/g) ?? [];
  return found
    .map((word) =>
      /^[a-z]/.test(word) ? readEnglish(word) : [...word].flatMap((character) => spell(inLatin(character), latin)),
    )
    .filter((sounds) => sounds.length > 0);
}
