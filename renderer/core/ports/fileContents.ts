// What files and folders hold, on its way between the page and the host: long contents travel in parts.
import type { FsDirectoryEntry, FsPart, FsPathResult, FsRest } from '../../../shared/bridge';
import { partsOf } from '../../../shared/contentParts';
import { invokeFs } from '../desktopBridge';
import type { TextContents } from './scopedFileSystem';

export function writeTextFile(path: string, text: TextContents): Promise<string> {
  const parts = typeof text === 'string' ? partsOf(text) : text;
  return send(parts, (last = '', ahead) => invokeFs('writeTextFile', { path, contents: last, ahead }));
}

export function writeFileBytes(path: string, bytes: Uint8Array): Promise<string> {
  return send(partsOf(bytes), (last = bytes, ahead) => invokeFs('writeFileBytes', { path, bytes: last, ahead }));
}

export async function readTextFile(path: string): Promise<string> {
  const { contents, rest } = await invokeFs('readTextFile', { path, inParts: true });
  const parts = [contents];
  await receive<string>(rest, (part) => parts.push(part));
  return parts.join('');
}

export async function readFileBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
  const { bytes, rest } = await invokeFs('readFileBytes', { path, inParts: true });
  if (!rest) return bytes;
  const all = new Uint8Array(bytes.length + rest.length);
  all.set(bytes);
  let at = bytes.length;
  await receive<Uint8Array>(rest, (part) => {
    all.set(part, at);
    at += part.length;
  });
  return all;
}

export async function listDir(path: string): Promise<FsDirectoryEntry[]> {
  const { entries, rest } = await invokeFs('listDir', { path, inParts: true });
  await receive<FsDirectoryEntry[]>(rest, (part) => entries.push(...part));
  return entries;
}

type Write<T> = (last: T | undefined, ahead?: string) => Promise<FsPathResult>;

/** One part after the other, so that the page stays responsive. Before it unloads, all that is left goes at once. */
async function send<T>(parts: Iterable<T>, write: Write<T>): Promise<string> {
  const requests = requestsFor(parts, write);
  let next = requests.next();
  const hurry = () => {
    while (!next.done) next = requests.next();
  };
  globalThis.addEventListener?.('beforeunload', hurry);
  try {
    while (!next.done) {
      await next.value;
      if (!next.done) next = requests.next();
    }
    return (await next.value).path;
  } finally {
    globalThis.removeEventListener?.('beforeunload', hurry);
  }
}

/** Sends all parts but the last ahead: the host buffers them for the write that brings the last one and names them. */
function* requestsFor<T>(parts: Iterable<T>, write: Write<T>): Generator<Promise<unknown>, Promise<FsPathResult>> {
  let ahead: string | undefined;
  let last: T | undefined;
  for (const part of parts) {
    if (last !== undefined) {
      ahead ??= crypto.randomUUID();
      yield invokeFs('sendAhead', { ahead, part: last as string | Uint8Array });
    }
    last = part;
  }
  return write(last, ahead);
}

async function receive<T extends FsPart>(rest: FsRest | undefined, take: (part: T) => void): Promise<void> {
  if (!rest) return;
  for (let isWhole = false; !isWhole; ) {
    const { part, isLast } = await invokeFs('readRest', { name: rest.name });
    take(part as T);
    isWhole = isLast;
  }
}
