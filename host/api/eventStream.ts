// What the relays of the service's event streams have in common: how a connection is read. When to give up, and from where
// to resume, is each relay's own.
import { type SseFrame, SseFrameParser } from '../../shared/sseFrameParser';
import type { PartitionSession } from '../shell/shell';

const ACCEPTED_LOCALES: readonly unknown[] = ['ko', 'ko-KR', 'en', 'en-US', 'fr-FR', 'fr-CA'];

export interface EventStreamSource {
  session: Pick<PartitionSession, 'fetch'>;
  /** The API's base address, null while there is none. */
  getBaseUrl(): string | null;
}

interface Connection {
  /** Begins the message of a refused connection. */
  name: string;
  url: string;
  locale: string | null;
  lastEventId?: string | null;
  signal: AbortSignal;
  onOpen(): void;
  onFrame(frame: SseFrame): void;
  /** Backpressure: nothing more is read until this settles. */
  caughtUp(): Promise<unknown>;
}

/** Reads one connection until the service ends it; fails when it can't be opened, breaks or is aborted. */
export async function readEventStream(
  session: EventStreamSource['session'],
  { name, url, locale, lastEventId, signal, onOpen, onFrame, caughtUp }: Connection,
): Promise<void> {
  const headers = new Headers({ accept: 'text/event-stream', 'accept-language': headerValue(locale || 'en') });
  if (lastEventId) headers.set('last-event-id', headerValue(lastEventId));
  const response = await session.fetch(url, { method: 'GET', headers, redirect: 'follow', signal });
  if (!response.ok || !response.body) {
    await response.body?.cancel();
    throw new Error(`${name} connect failed: ${response.status}`);
  }
  signal.throwIfAborted();
  onOpen();
  const aborted = new Promise((resolve) => signal.addEventListener('abort', resolve));
  const decoder = new TextDecoder();
  const parser = new SseFrameParser();
  for await (const bytes of response.body) {
    signal.throwIfAborted();
    for (const frame of parser.pushFrames(decoder.decode(bytes, { stream: true }))) onFrame(frame);
    await Promise.race([caughtUp(), aborted]);
  }
}

/** A header holds bytes: other characters go as UTF-8. Control characters, which no header may hold, are left out. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it removes
const headerValue = (text: string): string => Buffer.from(text.replace(/[\0-\x1f\x7f]/g, '')).toString('latin1');

/** The languages that a running stream can be switched to; anything else reads as English. */
export const acceptedLocale = (value: unknown): string => (ACCEPTED_LOCALES.includes(value) ? String(value) : 'en');

export const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
