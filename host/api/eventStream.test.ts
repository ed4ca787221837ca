/*
 * Opens an event stream whose body stays silent, then moves a faked clock in two ways: in step
 * with the intervals for ten minutes, and by a jump with no interval in between.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { readEventStream } from './eventStream';

afterEach(() => void vi.useRealTimers());

it('gives up a connection that has slept with the computer, and no other', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  const ended = vi.fn();
  const opened = new Promise<void>((onOpen) => {
    const fetch = async (_: string, { signal }: { signal?: AbortSignal } = {}) => {
      // The body sends nothing and fails only when the signal given to `fetch` aborts.
      const start = (body: ReadableStreamDefaultController) =>
        signal?.addEventListener('abort', () => body.error(signal.reason));
      return new Response(new ReadableStream({ start }));
    };
    const connection = { name: 'Events', url: 'https://service.example/events', locale: null };
    const { signal } = new AbortController();
    readEventStream({ fetch } as never, {
      ...connection,
      signal,
      onOpen,
      onFrame() {},
      caughtUp: async () => {},
    }).catch(({ message }) => ended(message));
  });
  await opened;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(ended).not.toHaveBeenCalled();
  // Moves the date on by a minute without firing an interval, as when a computer sleeps.
  vi.setSystemTime(Date.now() + 60_000);
  await vi.advanceTimersByTimeAsync(5_000);
  await vi.waitFor(() => expect(ended).toHaveBeenCalledExactlyOnceWith('The computer was asleep'));
});
