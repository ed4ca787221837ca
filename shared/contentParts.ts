/** A longer message would hold up the page while it is copied. */
const LONGEST_PART = 250_000;
/** What a page writes while it is being left goes in one message, unless it is very long. */
const LONGEST_MESSAGE = 1_000_000;

/** Contents of a file as they travel between the page and the host. Mostly they are one part. */
export function* partsOf<T extends string | Uint8Array>(contents: T): Generator<T, void> {
  let start = 0;
  if (contents.length > LONGEST_MESSAGE) {
    while (contents.length - start > LONGEST_PART) {
      const end = wholeCharacters(contents, start + LONGEST_PART);
      yield contents.slice(start, end) as T;
      start = end;
    }
  }
  yield start === 0 ? contents : (contents.slice(start) as T);
}

/**
 * The second half of a surrogate pair would become another character on its way, and a byte order mark at the beginning of a
 * message is left out.
 */
function wholeCharacters(contents: string | Uint8Array, end: number): number {
  return typeof contents === 'string' && /[\uDC00-\uDFFF\uFEFF]/.test(contents.charAt(end)) ? end - 1 : end;
}
