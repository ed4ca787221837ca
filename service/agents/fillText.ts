// Puts words into the agent's texts.

export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** The bold text in a line of Markdown. */
export const boldIn = (line: string): string => /\*\*(.+?)\*\*/.exec(line)![1]!;

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Inside a sentence; names that carry capitals of their own stay as they are. */
export const inSentence = (text: string): string =>
  /^\p{Lu}(?=\p{Ll}|[ ’'])/u.test(text) ? text.charAt(0).toLowerCase() + text.slice(1) : text;

/** The form of each Korean particle after a consonant, and after a vowel. */
const particles: Record<string, readonly [string, string]> = {
  '을(를)': ['을', '를'],
  '이(가)': ['이', '가'],
  '은(는)': ['은', '는'],
  '와(과)': ['과', '와'],
  '(으)로': ['으로', '로'],
};
const particle = /([\p{L}\p{N}])([^\p{L}\p{N}\s]*?)(을\(를\)|이\(가\)|은\(는\)|와\(과\)|\(으\)로)/gu;

const FIRST_SYLLABLE = 0xac00;
const LAST_SYLLABLE = 0xd7a3;
const ENDINGS = 28;
const ENDING_L = 8;

/** A particle as it stands in a text, in both its forms: "을" is "을(를)". */
export function bothForms(written: string): string {
  return Object.keys(particles).find((form) => particles[form]!.includes(written)) ?? written;
}

export function withParticles(text: string): string {
  return text.replace(particle, (_, last: string, between: string, form: string) => {
    const code = last.codePointAt(0)!;
    const ending = code >= FIRST_SYLLABLE && code <= LAST_SYLLABLE ? (code - FIRST_SYLLABLE) % ENDINGS : 0;
    const afterVowel = ending === 0 || (form === '(으)로' && ending === ENDING_L);
    return last + between + particles[form]![afterVowel ? 1 : 0];
  });
}

export function fillText(text: string, slots: Record<string, string>): string {
  const filled = text.replace(/\{(\w+)\}/g, (slot, name: string) => {
    const value = slots[name.charAt(0).toLowerCase() + name.slice(1)] ?? slot;
    return name === capitalised(name) ? capitalised(value) : value;
  });
  return withParticles(filled);
}
