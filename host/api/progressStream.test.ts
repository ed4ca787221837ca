/*
 * Drives the relay of server-sent events with fake timers and an in-memory service instead of a
 * network. A test starts the stream for a page, writes or ends the service's side, lets time pass,
 * and compares the events that the page has received since it was last asked. The connections that
 * the service has recorded show how often, in which language and with what outcome the manager
 * connected. Each test gets a fresh manager, service and page.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SseStreamManager } from './progressStream';
import { TestPage } from './testing/testPage';
import { TestStreams } from './testing/testStreams';

/**
 * Built in the form in which the test page records what it is sent: the channel, then the payload.
 */
const status = (state: string) => ['quorvel:api_event', { type: 'status', state }];
const message = (data: string) => ['quorvel:api_event', { type: 'message', data }];
/**
 * With 0 ms no later timer fires, but pending promise callbacks get to run; the tests need that
 * after each write or start.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

let streams: TestStreams;
let manager: SseStreamManager;
let page: TestPage;

beforeEach(() => {
  vi.useFakeTimers();
  streams = new TestStreams();
  manager = new SseStreamManager(streams);
  page = new TestPage();
});
afterEach(() => {
  manager.stopAll();
  vi.useRealTimers();
});

it('relays the data of every frame, whole even when a character was cut', async () => {
  expect(manager.ops.sseStart({ locale: 'ko-KR' }, page)).toEqual({ running: true });
  await pass();
  expect(streams.newest).toMatchObject({ url: 'http://api.test/v1/plugins/sse/stream', language: 'ko-KR' });
  const bytes = Buffer.from('data: {"text":"한"}\n\ndata: 2\n\n');
  // The character takes three bytes in UTF-8. One past its start cuts it after the first, so
  // neither chunk can be decoded alone.
  const inside = bytes.indexOf(Buffer.from('한')) + 1;
  streams.newest.write(bytes.subarray(0, inside));
  streams.newest.write(bytes.subarray(inside));
  await pass();
  expect(page.takeEvents()).toEqual([status('open'), message('{"text":"한"}'), message('2')]);
});

it('reads no further than its page can follow', async () => {
  manager.ops.sseStart({}, page);
  await pass();
  // From here `caughtUp()` stays pending. The first frame is still delivered, as the wait comes
  // after it, and the second is held back.
  const catchUp = page.fallBehind();
  streams.newest.write('data: 1\n\n');
  await pass();
  streams.newest.write('data: 2\n\n');
  await pass();
  expect(page.takeEvents()).toEqual([status('open'), message('1')]);
  catchUp();
  await pass();
  expect(page.takeEvents()).toEqual([message('2')]);
});

it('reconnects after 1 s when the service ends the stream, and ever more slowly while it refuses', async () => {
  manager.ops.sseStart({}, page);
  await pass();
  streams.newest.end();
  await pass(999);
  expect(page.takeEvents()).toEqual([status('open'), status('reconnecting')]);
  await pass(1);
  expect(page.takeEvents()).toEqual([status('open')]);

  // Applies to the next replies; the stream that is already open has to be ended separately.
  streams.status = 401;
  streams.newest.end();
  await pass();
  // The wait begins at 1 s again because the last connection had opened. It then doubles up to a
  // ceiling of 30 s.
  for (const seconds of [1, 2, 4, 8, 16, 30, 30]) {
    const before = streams.connections.length;
    await pass(seconds * 1000 - 1);
    expect(streams.connections).toHaveLength(before);
    await pass(1);
    expect(streams.connections).toHaveLength(before + 1);
  }
  // One event for the stream that ended and one for each of the seven refused connections.
  expect(page.takeEvents()).toEqual(Array(8).fill(status('reconnecting')));
});

it('keeps one stream for the page that started it last', async () => {
  const other = new TestPage();
  manager.ops.sseStart({}, page);
  // The same page again keeps its connection, but the language is remembered for the next one.
  manager.ops.sseStart({ locale: 'fr-FR' }, page);
  await pass();
  expect(streams.connections).toHaveLength(1);

  manager.ops.sseStart({}, other);
  await pass();
  expect(page.takeEvents()).toEqual([status('open'), status('closed')]);
  expect(other.takeEvents()).toEqual([status('open')]);
  expect(streams.connections.map((stream) => stream.aborted())).toEqual([true, false]);
  // The second page named no language and so gets the one kept from the earlier start.
  expect(streams.newest.language).toBe('fr-FR');

  // The first page has lost the stream already, so its end must not stop the other's.
  page.destroy();
  expect(manager.ops.sseSetLocale({ locale: 'fr-FR' }, other)).toEqual({ running: true });
  other.destroy();
  expect(manager.ops.sseSetLocale({ locale: 'fr-FR' }, other)).toEqual({ running: false });
});

it('ends with the document that started it, so that the next one gets its own language', async () => {
  manager.ops.sseStart({ locale: 'en-US' }, page);
  await pass();
  page.reload();
  manager.ops.sseStart({ locale: 'ko-KR' }, page);
  await pass();
  expect(streams.connections.map((stream) => [stream.language, stream.aborted()])).toEqual([
    ['en-US', true],
    ['ko-KR', false],
  ]);
});

it('takes a new language with the next connection', async () => {
  manager.ops.sseStart({ locale: 'ko' }, page);
  await pass();
  // The same language again must not break the open connection.
  manager.ops.sseSetLocale({ locale: 'ko' }, page);
  await pass();
  expect(page.takeEvents()).toEqual([status('open')]);

  manager.ops.sseSetLocale({ locale: 'de' }, page);
  await pass();
  expect(page.takeEvents()).toEqual([status('reconnecting')]);
  manager.ops.sseSetLocale({ locale: 'ko' }, page); // doesn't cut the wait short
  await pass(999);
  expect(streams.connections).toHaveLength(1);
  // Of the changes made during the wait, the last one counts when the connection is made.
  manager.ops.sseSetLocale({ locale: 'de' }, page);
  await pass(1);
  // `de` is sent as `en`, so the language passes through a choice of accepted ones.
  expect(streams.newest.language).toBe('en');
});

it('says "closed" once when it is stopped, also during a wait, and when there is no service to ask', async () => {
  manager.ops.sseStart({}, page);
  await pass();
  streams.newest.end();
  await pass();
  page.takeEvents();
  expect(manager.ops.sseStop({}, page)).toEqual({ running: false });
  expect(manager.ops.sseStop({}, page)).toEqual({ running: false });
  // Longer than the longest wait of 30 s, so a forgotten retry would show up here as a second
  // connection.
  await pass(60_000);
  expect(page.takeEvents()).toEqual([status('closed')]);
  expect(streams.connections).toHaveLength(1);

  streams.baseUrl = null;
  // The answer is still `running: true`; that the stream has ended reaches the page as an event.
  expect(manager.ops.sseStart({}, page)).toEqual({ running: true });
  await pass();
  expect(page.takeEvents()).toEqual([status('closed')]);
});
