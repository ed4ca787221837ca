/*
 * Drives the agent's event stream with fake timers and an in-memory service. Pages acquire and
 * release one shared stream, acknowledge the events they have applied, and the tests then end the
 * connection to see from which event id the next one resumes. The recorded connections show the
 * resume position and language, and the events taken from a page show what it was told. Each test
 * starts with a fresh manager, service and page.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TestPage } from './testing/testPage';
import { TestStreams } from './testing/testStreams';
import { UnifiedAgentSseManager } from './unifiedAgentStream';

const CHANNEL = 'quorvel:unified_agent_event';
/**
 * Leaves `detail` out entirely when there is none, so that the comparison matches events without
 * that key.
 */
const status = (state: string, detail?: string) => [CHANNEL, { type: 'status', state, ...(detail && { detail }) }];
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

let streams: TestStreams;
let manager: UnifiedAgentSseManager;
let page: TestPage;

beforeEach(() => {
  vi.useFakeTimers();
  streams = new TestStreams();
  manager = new UnifiedAgentSseManager(streams);
  page = new TestPage();
});
afterEach(() => {
  manager.stopAll();
  vi.useRealTimers();
});

/**
 * Each call adds a hold for the page given, by default the shared one; `release` takes one back.
 */
const acquire = (args = {}, by = page) => manager.ops.unifiedAgentSseAcquire(args, by);
const release = (by = page) => manager.ops.unifiedAgentSseRelease({}, by);
const acknowledge = (eventId: string) => manager.ops.unifiedAgentSseAck({ eventId }, page);

/** Ends the open stream and answers what the next connection resumes after. */
async function resumedAfter(): Promise<string | null> {
  streams.newest.end();
  // One second is the first retry delay after a connection that had opened.
  await pass(1000);
  return streams.newest.lastEventId;
}

it('resumes after the last acknowledged event, not the last received one', async () => {
  expect(acquire({ locale: 'ko-KR', lastAppliedEventId: null })).toEqual({ running: true });
  await pass();
  expect(streams.newest).toMatchObject({
    url: 'http://api.test/v1/agent/events',
    language: 'ko-KR',
    lastEventId: null,
  });
  // The frames cover an id with an event name, ids without a name, and data alone; whatever is
  // missing arrives as null.
  streams.newest.write('id: 5-9\nevent: run\ndata: a\n\nid: 5-10\ndata: b\n\nid: 5-11\ndata: c\n\ndata: d\n\n');
  await pass();
  expect(page.takeEvents()).toEqual([
    status('open'),
    [CHANNEL, { type: 'message', eventId: '5-9', eventName: 'run', data: 'a' }],
    [CHANNEL, { type: 'message', eventId: '5-10', eventName: null, data: 'b' }],
    [CHANNEL, { type: 'message', eventId: '5-11', eventName: null, data: 'c' }],
    [CHANNEL, { type: 'message', eventId: null, eventName: null, data: 'd' }],
  ]);
  acknowledge('5-9');
  acknowledge('5-10');
  // `5-11` was received but not acknowledged, so it will be sent again after the resume at `5-10`.
  expect(await resumedAfter()).toBe('5-10');
  expect(page.takeEvents()).toEqual([
    status('reconnecting', 'stream ended by server — retry in 1s (resume 5-10)'),
    status('open'),
  ]);
});

it('never moves its position back for an acknowledgement, but does for a reset by the service', async () => {
  acquire();
  await pass();
  // As text `5-10` sorts before `5-9`, so the parts have to be compared as numbers. Older ids are
  // still answered with `acknowledged: true`; they just don't move the position.
  for (const eventId of ['5-9', '5-10', '5-9', '4-99']) expect(acknowledge(eventId)).toEqual({ acknowledged: true });
  expect(acknowledge('')).toEqual({ acknowledged: false });
  expect(await resumedAfter()).toBe('5-10');

  // The reset lowers the position from `5-10` to `3-1`. The `null` after it is valid JSON but no
  // object, and must not disturb the stream.
  streams.newest.write('data: {"type":"replay_reset","resume_from_event_id":"3-1"}\n\ndata: null\n\n');
  await pass();
  expect(await resumedAfter()).toBe('3-1');

  // Compared as text, `event-b` comes after `3-1` and is taken, while `event-a` comes before
  // `event-b` and is not.
  acknowledge('event-b'); // not a pair of numbers: compared as text
  acknowledge('event-a');
  expect(await resumedAfter()).toBe('event-b');
});

it('runs as long as anybody holds it', async () => {
  const other = new TestPage();
  acquire();
  acquire();
  acquire({}, other);
  await pass();
  expect(streams.connections).toHaveLength(1);
  // The page held the stream twice, so one hold of its own and the other page's remain.
  expect(release()).toEqual({ running: true });
  // Destroying a page gives up its hold without a release.
  other.destroy();
  expect(release()).toEqual({ running: false });
  // One release too many changes nothing.
  expect(release()).toEqual({ running: false });
  expect(streams.newest.aborted()).toBe(true);

  // Three holds, one per letter. The destruction of the page below must drop all of them at once.
  for (const _ of 'abc') acquire();
  page.destroy();
  expect(manager.ops.unifiedAgentSseSetLocale({ locale: 'en' }, page)).toEqual({ running: false });
});

it('tells every holder once when all is stopped, and starts afresh afterwards', async () => {
  const other = new TestPage();
  acquire({ lastAppliedEventId: '5-1' });
  acquire({}, other);
  await pass();
  expect(manager.ops.unifiedAgentSseStopAll({}, page)).toEqual({ running: false });
  // A release after the general stop must not produce a second `closed`.
  release(other);
  await pass(60_000);
  expect([page.takeEvents(), other.takeEvents()]).toEqual(Array(2).fill([status('open'), status('closed')]));
  acquire();
  await pass();
  // The second connection has no position: stopping everything also forgets `5-1`.
  expect(streams.connections.map(({ lastEventId }) => lastEventId)).toEqual(['5-1', null]);
});

it('reconnects for a holder that has applied more, at once when it was only waiting', async () => {
  acquire({ lastAppliedEventId: '5-5' });
  await pass();
  // An older position than the current `5-5` gives no reason to reconnect, and neither does the
  // equal one further down.
  acquire({ lastAppliedEventId: '5-4' });
  await pass(5000);
  expect(streams.connections).toHaveLength(1);

  acquire({ lastAppliedEventId: '5-5' });
  await pass(999);
  expect(streams.connections).toHaveLength(1);
  // `5-6` is ahead of `5-5`, so a new connection follows without any time passing.
  acquire({ lastAppliedEventId: '5-6' });
  await pass();
  expect(streams.connections.map(({ lastEventId }) => lastEventId)).toEqual(['5-5', '5-6']);
});

it('takes a new language at once while it waits', async () => {
  streams.status = 503;
  acquire({ locale: 'ko' });
  await pass();
  expect(page.takeEvents()).toEqual([
    status('reconnecting', 'Unified Agent SSE connect failed: 503 — retry in 1s (resume start)'),
  ]);
  // The language is unchanged, so the wait goes on; the different one below cuts it short.
  manager.ops.unifiedAgentSseSetLocale({ locale: 'ko' }, page);
  await pass();
  expect(streams.connections).toHaveLength(1);
  manager.ops.unifiedAgentSseSetLocale({ locale: 'fr-CA' }, page);
  await pass();
  expect(streams.connections.map(({ language }) => language)).toEqual(['ko', 'fr-CA']);
});

it('waits for an API base instead of giving up', async () => {
  streams.baseUrl = null;
  acquire();
  // Attempts fall at 0, 1 and 3 s, as the delay doubles, which gives three events.
  await pass(3000);
  expect(page.takeEvents()).toEqual(Array(3).fill(status('reconnecting', 'API proxy is not configured')));
  streams.baseUrl = 'http://api.test/v1';
  // The next delay is 4 s, so the address set in the meantime is used at 7 s.
  await pass(4000);
  expect(page.takeEvents()).toEqual([status('open')]);
});

it('resumes after an event whatever characters its id has', async () => {
  // A header can't carry NUL, a carriage return or characters beyond one byte. The first two are
  // dropped, and the Korean character travels as its UTF-8 bytes.
  acquire({ lastAppliedEventId: '한\u0000\r1' });
  await pass();
  // Reads the header's characters back as bytes and decodes them as UTF-8 to recover the id.
  expect(Buffer.from(streams.newest.lastEventId ?? '', 'latin1').toString()).toBe('한1');
});
