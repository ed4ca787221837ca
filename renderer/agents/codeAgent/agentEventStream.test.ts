/*
 * Drives a real UnifiedAgentEventStream against a fake bridge and checks both directions: which
 * operations it sends to the host, and what its listeners get from emitted messages. The order of
 * acquiring and releasing matters most, since several holders share one connection. Other tests
 * emit status changes and resets to see where the stream believes it began.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { BRIDGE_CHANNELS } from '../../../shared/bridge';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { gate } from '../../core/testing/gate';
import { setCurrentLanguage } from '../../text';
import type { UnifiedAgentEvent } from './agentEvent';
import { UnifiedAgentEventStream } from './agentEventStream';

const CHANNEL = BRIDGE_CHANNELS.unifiedAgentEvent;

// The language is shared by the whole module, and the first test expects the locale "en".
afterEach(() => setCurrentLanguage('en'));

/** The operations that open and close the host's end, as they are sent. */
function openStream(answer: (op: string) => unknown = () => undefined) {
  const host = installFakeBridge(({ op }) => answer(op));
  const stream = new UnifiedAgentEventStream();
  // Other operations, such as acknowledgements, don't match the pattern and drop out through the
  // empty array.
  const ops = () => host.calls.flatMap(({ op }) => /^unifiedAgentSse(Acquire|Release)$/.exec(op)?.[1] ?? []);
  return { host, stream, ops };
}

it('is held by the host as long as anybody holds it here', async () => {
  const { host, stream, ops } = openStream();
  await Promise.all([stream.connect('5-1'), stream.connect('9-9')]);
  // The page may have been reloaded: what the host read for the one before it is past these events.
  expect(host.calls.map(({ op }) => op).slice(-2)).toEqual(['unifiedAgentSseStopAll', 'unifiedAgentSseAcquire']);
  expect(host.argsOf('unifiedAgentSseAcquire')).toEqual([{ locale: 'en', lastAppliedEventId: '5-1' }]);
  // Two connects need two disconnects: the first leaves one holder, the second releases, and the
  // third finds the count at 0 and does nothing.
  await stream.disconnect();
  expect(ops()).toEqual(['Acquire']);
  await stream.disconnect();
  await stream.disconnect();
  expect(ops()).toEqual(['Acquire', 'Release']);
});

it('is given back once it has opened, and opened again for whoever comes next', async () => {
  // Keeps the host's answer back, so that leaving and joining again both happen while the stream
  // is still opening. Their steps queue behind it.
  const acquired = gate();
  const { stream, ops } = openStream((op) => (op === 'unifiedAgentSseAcquire' ? acquired.passed : undefined));
  const connected = stream.connect(null);
  await vi.waitFor(() => expect(ops()).toEqual(['Acquire']));
  const left = stream.disconnect();
  const again = stream.connect(null);
  acquired.open();
  await Promise.all([connected, left, again]);
  expect(ops()).toEqual(['Acquire', 'Release', 'Acquire']);
});

it('fails for everybody who waits, and then begins anew', async () => {
  let isRefused = true;
  const { stream, ops } = openStream((op) => {
    if (op === 'unifiedAgentSseAcquire' && isRefused) throw new Error('No host.');
  });
  const waiting = [stream.connect(null), stream.connect(null)];
  // Both wait for the same opening, so a single Acquire fails for the two of them.
  for (const connected of waiting) await expect(connected).rejects.toThrow('No host.');
  isRefused = false;
  await stream.connect(null);
  // One disconnect is enough to release, because the failure had set the count of holders back to
  // 0.
  await stream.disconnect();
  expect(ops()).toEqual(['Acquire', 'Acquire', 'Release']);
});

it('is opened again after the host has ended it for everybody', async () => {
  const { host, stream, ops } = openStream();
  await stream.connect(null);
  // Closing by the host forgets the shared opening though a holder remains, so the next connect
  // acquires again, with no Release in between.
  host.emit(CHANNEL, { type: 'status', state: 'closed' });
  await stream.connect('5-1');
  expect(ops()).toEqual(['Acquire', 'Acquire']);
});

it('follows the language', async () => {
  const { host, stream } = openStream();
  await stream.connect(null);
  setCurrentLanguage('ko');
  await vi.waitFor(() => expect(host.argsOf('unifiedAgentSseSetLocale')).toContainEqual({ locale: 'ko' }));
});

it('passes on what it understands', () => {
  const { host, stream } = openStream();
  const heard: UnifiedAgentEvent[] = [];
  // Subscribing alone listens on the channel; no connect is needed to receive messages.
  const end = stream.subscribe((event) => heard.push(event));
  const send = (data: string, eventName: string | null = null) =>
    host.emit(CHANNEL, { type: 'message', eventId: '5-1', eventName, data });
  send('not json');
  send('{"type":"other"}');
  send('{"resume_from_event_id":"3-1"}', 'replay_reset');
  // After this the listener is gone, so the valid message that follows must not arrive.
  end();
  send('{"type":"started"}');
  expect(heard).toMatchObject([{ eventName: 'replay_reset', eventId: '5-1' }]);
});

it('begins somewhere before all that is wanted, and says when the service does not know the place', async () => {
  const { host, stream } = openStream();
  const heard: UnifiedAgentEvent[] = [];
  stream.subscribe((event) => heard.push(event));
  await stream.connect({ before: '5000-0' });
  expect(host.argsOf('unifiedAgentSseAcquire')).toEqual([{ locale: 'en', lastAppliedEventId: '5000-0' }]);
  const reset = () => host.emit(CHANNEL, { type: 'message', eventId: '7000-1', eventName: 'replay_reset', data: '{}' });
  // The first reset replaces the early start with its own id, 7000-1. The second then finds a
  // definite place and carries no mark.
  reset();
  reset();
  await stream.rewind({ before: '6000-0' });
  // What is acknowledged counts from the next connection on.
  await stream.acknowledgeApplied('6000-1');
  // Still marked: acknowledging 6000-1 leaves the start of the current connection at "before
  // 6000-0".
  reset();
  await stream.rewind({ before: '6000-0' });
  await stream.acknowledgeApplied('6000-1');
  // Reconnecting makes the acknowledged 6000-1 the start, so the last reset is an ordinary one.
  host.emit(CHANNEL, { type: 'status', state: 'reconnecting' });
  reset();
  expect(heard.map(({ isStartUnknown }) => isStartUnknown)).toEqual([true, undefined, true, undefined]);
});

it('goes back for an event that comes before the place where it was begun', async () => {
  const { host, stream, ops } = openStream();
  await stream.connect({ before: '5000-0' });
  // 17-3 isn't later than 5000-0, so the stream is closed and begun again after 17-3 instead of
  // acknowledging it. That start is definite, so 17-4 is simply acknowledged.
  await stream.acknowledgeApplied('17-3');
  await stream.acknowledgeApplied('17-4');
  expect(ops()).toEqual(['Acquire', 'Release', 'Acquire']);
  expect(host.argsOf('unifiedAgentSseAcquire')[1]).toMatchObject({ lastAppliedEventId: '17-3' });
  expect(host.argsOf('unifiedAgentSseAck')).toEqual([{ eventId: '17-4' }]);
});

it('loses nothing when it breaks before its first event', async () => {
  const { host, stream } = openStream();
  await stream.connect(null);
  // Without a given start, the place is made from the service's current time.
  expect(host.argsOf('unifiedAgentSseAcquire')).toMatchObject([
    { lastAppliedEventId: expect.stringMatching(/^\d+-0$/) },
  ]);
  let isLive = false;
  const live = stream.whenLive().then(() => {
    isLive = true;
  });
  // Lets a callback that is already due run first; otherwise the check below would pass even if
  // whenLive had resolved at once.
  await Promise.resolve();
  expect(isLive).toBe(false);
  // Only the open status makes the stream live; a successful connect doesn't.
  host.emit(CHANNEL, { type: 'status', state: 'open' });
  await live;
});
