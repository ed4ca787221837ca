/** A longer message would hold up the page while it is copied. */
const LONGEST_PART = 250_000;
/** What a page writes while it is being left goes in one message, unless it is very long. */
const LONGEST_MESSAGE = 1_000_000;
/** Entries cost more than characters. */
const LONGEST_LIST = 2_000;

/** Splits a file's contents, or a list, into messages between the page and the host. Mostly it is one part. */
export function* partsOf<T extends string | Uint8Array | readonly unknown[]>(contents: T): Generator<T, void> {
  const [longestMessage, longestPart] = Array.isArray(contents)
    ? [LONGEST_LIST, LONGEST_LIST]
    : [LONGEST_MESSAGE, LONGEST_PART];
  let start = 0;
  if (contents.length > longestMessage) {
    while (contents.length - start > longestPart) {
      const end = start + longestPart - (splitsCharacter(contents, start + longestPart) ? 1 : 0);
      yield contents.slice(start, end) as T;
      start = end;
    }
  }
  yield start === 0 ? contents : (contents.slice(start) as T);
}

/**
 * No part begins within a surrogate pair, which would corrupt the character, nor with a byte order mark, which is
 * dropped at the beginning of a message.
 */
const splitsCharacter = (contents: unknown, end: number): boolean =>
  typeof contents === 'string' && /[\uDC00-\uDFFF\uFEFF]/.test(contents.charAt(end));
