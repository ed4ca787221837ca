import { invokeFs } from '../desktopBridge';
import type { TextContents } from './scopedFileSystem';

/** A longer message would hold up the page while it is copied. */
const LONGEST_PART = 250_000;
/** What the page writes while it is being left goes in one message, unless it is very long. */
const LONGEST_MESSAGE = 1_000_000;

export async function writeText(path: string, text: TextContents): Promise<string> {
  const { last, ...ahead } = await sendAhead(typeof text === 'string' ? partsOf(text) : text);
  return (await invokeFs('writeTextFile', { path, contents: last ?? '', ...ahead })).path;
}

export async function writeBytes(path: string, bytes: Uint8Array): Promise<string> {
  const { last, ...ahead } = await sendAhead(partsOf(bytes));
  return (await invokeFs('writeFileBytes', { path, bytes: last ?? bytes, ...ahead })).path;
}

function* partsOf<T extends string | Uint8Array>(contents: T): Iterable<T> {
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

/** Half of a surrogate pair would become another character on its way. */
function wholeCharacters(contents: string | Uint8Array, end: number): number {
  return typeof contents === 'string' && /[\uD800-\uDBFF]/.test(contents.charAt(end - 1)) ? end - 1 : end;
}

/** Leaves the last part to the write that names the others: the host has kept them for it. */
async function sendAhead<T extends string | Uint8Array>(parts: Iterable<T>): Promise<{ last?: T; ahead?: string }> {
  let ahead: string | undefined;
  let last: T | undefined;
  for (const part of parts) {
    if (last !== undefined) {
      ahead ??= crypto.randomUUID();
      await invokeFs('sendAhead', { ahead, part: last });
    }
    last = part;
  }
  return { last, ahead };
}
