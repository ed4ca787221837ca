/*
 * Feeds framed text through the limit and checks that it comes out unchanged, or that the stream
 * fails for a reason.
 */
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { MessageLimit } from './messageLimit';

const message = (body: string) => `Content-Length: ${body.length}\r\nContent-Type: x\r\n\r\n${body}`;

it.each<[string, number]>([
  [message('{}') + message('') + message('{"text":"\r\n\r\nContent-Length: 999999999999\r\n\r\n"}'), 1],
  [message('x'.repeat(200_000)) + message('{}'), 7_000],
])('passes on messages however they are cut', async (text, size) => {
  // Pieces of 1 cut through every header and separator. With 7,000, the long text of 200,083
  // characters makes 29 pieces.
  const pieces = Array.from({ length: Math.ceil(text.length / size) }, (_, n) =>
    Buffer.from(text.slice(n * size, (n + 1) * size)),
  );
  expect(String(await buffer(Readable.from(pieces).pipe(new MessageLimit())))).toBe(text);
});

it.each([
  ['Content-Length: 200000000\r\n\r\n', 'too long'],
  ['x'.repeat(100_000), 'sends no messages'],
])('fails at a message without an end', async (text, reason) => {
  // Nothing reads yet; the error surfaces once `buffer` consumes the stream.
  const limit = new MessageLimit();
  limit.end(text);
  await expect(buffer(limit)).rejects.toThrow(reason);
});
