import { withoutParticles } from '../../core/withoutParticles';

/** A word of a text, without the punctuation and the particles after it. */
interface TextToken {
  start: number;
  end: number;
  raw: string;
}

export function findTextTokens(text: string, prefix: '@' | 'https://'): TextToken[] {
  const tokens = text.matchAll(new RegExp(`(?<!\\S)${prefix}\\S*[^\\s),.;!?]`, 'g'));
  return Array.from(tokens, ({ index, 0: word }) => {
    const raw = withoutParticles(word);
    return { start: index, end: index + raw.length, raw };
  });
}

export function findHttpsUrls(text: string): TextToken[] {
  return findTextTokens(text, 'https://');
}

export function removeRange(text: string, start: number, end: number): string {
  return text.slice(0, start) + text.slice(end);
}

interface EditedText {
  text: string;
  cursor: number;
}

/** The cursor lands behind what was inserted. */
export function insertAtRange(text: string, start: number, end: number, insertion: string): EditedText {
  return { text: text.slice(0, start) + insertion + text.slice(end), cursor: start + insertion.length };
}

/** Takes the finished links out of a text that is being typed: a link is finished once whitespace follows it. */
export function liftUrlsFromText(text: string, cursor: number): EditedText & { urls: string[] } {
  const links = findHttpsUrls(text).filter(({ end }) => /\s/.test(text.charAt(end)));
  // A cursor inside a link ends up where the link was.
  const removedBefore = links.reduce((sum, { start, end }) => sum + Math.max(0, Math.min(cursor, end) - start), 0);
  return {
    text: links.reduceRight((rest, { start, end }) => removeRange(rest, start, end), text),
    cursor: cursor - removedBefore,
    urls: links.map(({ raw }) => raw),
  };
}
