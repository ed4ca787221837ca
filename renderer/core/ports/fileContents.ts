// Contents of files on their way between the page and the host: long ones travel in parts.
import type { FsRest } from '../../../shared/bridge';
import { partsOf } from '../../../shared/contentParts';
import { invokeFs } from '../desktopBridge';
import type { TextContents } from './scopedFileSystem';

export async function writeTextFile(path: string, text: TextContents): Promise<string> {
  const { last, ...ahead } = await sendAhead(typeof text === 'string' ? partsOf(text) : text);
  return (await invokeFs('writeTextFile', { path, contents: last ?? '', ...ahead })).path;
}

export async function writeFileBytes(path: string, bytes: Uint8Array): Promise<string> {
  const { last, ...ahead } = await sendAhead(partsOf(bytes));
  return (await invokeFs('writeFileBytes', { path, bytes: last ?? bytes, ...ahead })).path;
}

export async function readTextFile(path: string): Promise<string> {
  const { contents, rest } = await invokeFs('readTextFile', { path });
  if (!rest) return contents;
  const parts = [contents];
  await receiveRest(rest, (part) => parts.push(part as string));
  return parts.join('');
}

export async function readFileBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
  const { bytes, rest } = await invokeFs('readFileBytes', { path });
  if (!rest) return bytes;
  const all = new Uint8Array(bytes.length + rest.length);
  all.set(bytes);
  await receiveRest(rest, (part, at) => all.set(part as Uint8Array, bytes.length + at));
  return all;
}

/** Leaves the last part to the write that names the others: the host keeps them for it. */
async function sendAhead<T extends string | Uint8Array>(parts: Iterable<T>): Promise<{ last?: T; ahead?: string }> {
  let ahead: string | undefined;
  let last: T | undefined;
  for (const part of parts) {
    if (last !== undefined) ({ ahead } = await invokeFs('sendAhead', { ahead, part: last }));
    last = part;
  }
  return { last, ahead };
}

async function receiveRest(
  { name, length }: FsRest,
  take: (part: string | Uint8Array, at: number) => void,
): Promise<void> {
  for (let at = 0; at < length; ) {
    const { part } = await invokeFs('readRest', { name });
    take(part, at);
    at += part.length;
  }
}
