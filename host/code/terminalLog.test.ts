/*
 * Checks which lines a TerminalLog sends at once, later or not at all. Fake timers make its 50 ms
 * turns pass only when a test advances them. The `caughtUp` given here settles at once, so the
 * page itself holds nothing up.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TerminalLog } from './terminalLog';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function setUp() {
  const sent: string[] = [];
  const log = new TerminalLog(
    ({ text }) => sent.push(text),
    async () => {},
  );
  const print = (first: number, last: number) => {
    for (let line = first; line <= last; line += 1) log.push({ kind: 'stdout', text: String(line) });
  };
  return { log, sent, print };
}
const numbers = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => String(first + index));

it('sends a few lines at once and many in portions, each once and in order', async () => {
  const { sent, print } = setUp();
  print(1, 3);
  expect(sent).toEqual(['1', '2', '3']);
  print(4, 1_000);
  // The first three lines used 3 of the 200 for this turn, so 197 of the next 997 go out.
  expect(sent).toEqual(numbers(1, 200));
  await vi.advanceTimersByTimeAsync(50);
  expect(sent).toEqual(numbers(1, 400));
  await vi.advanceTimersByTimeAsync(1_000);
  print(1_001, 1_001);
  expect(sent).toEqual(numbers(1, 1_001));
});

it('spares a page that can not follow the lines that would drop out of its log anyway', async () => {
  const { log, sent, print } = setUp();
  print(1, 1_000_000);
  await vi.advanceTimersByTimeAsync(50);
  // At most 4,000 lines count as unsent, so the second turn goes on at 1,000,000 - 4,000 + 1 =
  // 996,001.
  expect(sent).toEqual([...numbers(1, 200), ...numbers(996_001, 996_200)]);
  log.flush();
  expect(sent.slice(-4_000)).toEqual(numbers(996_001, 1_000_000));
});

it('sends nothing again that a snapshot has shown, and nothing that was cleared', async () => {
  const { log, sent, print } = setUp();
  print(1, 500);
  expect(log.snapshot().map(({ text }) => text)).toEqual(numbers(1, 500));
  expect(sent).toEqual(numbers(1, 500));
  // This turn's 200 are used up, so these lines wait until `clear` drops them.
  print(501, 1_000);
  log.clear();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(sent).toEqual(numbers(1, 500));
  expect(log.snapshot()).toEqual([]);
});
