// Finding out what somebody asks for, in three languages.

/**
 * Whether a text has one of the words, which are separated by spaces. Latin ones stand at the beginning of a word of the
 * text, or are the whole word if they end with a full stop; Korean ones stand anywhere, since their endings change.
 */
export function asksFor(words: string): RegExp {
  const alternatives = words.split(/\s+/).map((word) => {
    const text = word.replace(/\.$/, '').replaceAll('_', ' ');
    if (/[가-힣]/.test(text)) return text;
    return `(?<!\\p{L})${text}${word.endsWith('.') ? '(?!\\p{L})' : ''}`;
  });
  return new RegExp(alternatives.join('|'), 'iu');
}

export const asksForAnything = /./su;
