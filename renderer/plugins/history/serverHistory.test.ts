// @vitest-environment node
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { ApiClient } from '../../core/api/apiClient';
import { readServiceClock } from '../../core/api/serviceClock';
import { SessionStore } from '../../core/sessionStore';
import { historyBindingsStore } from '../historyBindingsStore';
import { noteDeletedMessages, ServerHistory } from './serverHistory';

const PAGE = 10;
const api = {} as ApiClient;

interface Message {
  id: number;
  status: string;
  createdAt: string;
}

const message = (id: number, status = 'completed', createdAt = new Date().toISOString()): Message => ({
  id,
  status,
  createdAt,
});

/** A server with that many messages; its cursors are ids, as its pages go on below them. */
class Server {
  messages: Message[];
  version = 0;
  pages = 0;
  /** What happens while a page is on its way, by the number of the page. */
  readonly meanwhile: Record<number, () => void> = {};
  readonly surprises = vi.fn();
  readonly history: ServerHistory<Message, number>;

  constructor(length: number) {
    this.messages = Array.from({ length }, (_, index) => message(length - index));
    this.history = new ServerHistory({
      api,
      version: () => this.version,
      onSurprise: this.surprises,
      readPage: async (cursor) => {
        this.pages += 1;
        const rest = this.messages.filter(({ id }) => cursor === undefined || id < cursor);
        const messages = rest.slice(0, PAGE).map((each) => ({ ...each }));
        await Promise.resolve();
        this.meanwhile[this.pages]?.();
        return { messages, nextCursor: messages.at(-1)?.id, hasNext: rest.length > PAGE };
      },
    });
  }

  add(...added: Message[]): void {
    this.messages.unshift(...added);
    this.version += 1;
  }

  /** How many pages it takes until everything is known. */
  async cost(...wanted: Parameters<typeof this.history.read>): Promise<number> {
    const before = this.pages;
    expect(await this.history.read(...wanted)).toEqual(this.messages);
    return this.pages - before;
  }
}

beforeEach(() => {
  SessionStore.getState().setAccount('mina');
  historyBindingsStore.setState({ messages: new Map() });
});

it.each([20, 2000])('reads one page for a new message above %i others, and none for no news', async (length) => {
  const server = new Server(length);
  expect(await server.cost()).toBe(length / PAGE);
  const before = await server.history.read();
  server.add(message(length + 1));
  expect([await server.cost(), await server.cost()]).toEqual([1, 0]);
  const after = await server.history.read();
  expect(after[1]).toBe(before[0]);
  expect(await server.history.read()).toBe(after);
});

it('reads on to the oldest that was pending, but not to one that never ends', async () => {
  const server = new Server(100);
  const [pending, forgotten] = [server.messages[35]!, server.messages[80]!];
  // By the clock of the service it has just begun. This computer's is two days ahead.
  const there = new Date(Date.now() - 48 * 60 * 60_000);
  readServiceClock(there.toUTCString());
  onTestFinished(() => readServiceClock(new Date().toUTCString()));
  Object.assign(pending, { status: 'pending', createdAt: there.toISOString() });
  Object.assign(forgotten, { status: 'pending', createdAt: '2020-01-01T00:00:00.000Z' });
  await server.cost();
  pending.status = 'completed';
  server.add(message(101));
  expect(await server.cost()).toBe(4);
  server.add(message(102));
  expect(await server.cost()).toBe(1);
});

it('reads on to a message that was reported: work on a model is written into its message', async () => {
  const server = new Server(100);
  await server.cost();
  server.messages[35]!.status = 'failed';
  server.version += 1;
  historyBindingsStore.getState().invalidate(7, server.messages[35]!.id);
  expect([await server.cost(), await server.cost()]).toEqual([4, 0]);
  server.add(message(101));
  expect(await server.cost()).toBe(1);
});

it('looks for what was reported until the list has it, and tells of it once', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const server = new Server(20);
  await server.cost();
  server.version += 1;
  historyBindingsStore.getState().invalidate(7, 21);
  expect(await server.cost()).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  server.messages.unshift(message(21));
  expect([server.pages, server.surprises.mock.calls.length]).toEqual([4, 0]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(server.surprises).toHaveBeenCalledOnce();
  expect(await server.cost()).toBe(0);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.pages).toBe(5);
});

it('looks for nothing that another history has listed already', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const [pictures, sounds] = [new Server(20), new Server(20)];
  await Promise.all([pictures.cost(), sounds.cost()]);
  historyBindingsStore.getState().invalidate(7, 21);
  pictures.add(message(21));
  sounds.version += 1;
  expect([await pictures.cost(), await sounds.cost()]).toEqual([1, 1]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([pictures.pages, sounds.pages]).toEqual([3, 3]);
});

it('serves all who ask with one reading, also of what comes meanwhile', async () => {
  const server = new Server(100);
  const asked = [server.history.read(), server.history.read()];
  server.meanwhile[5] = () => {
    server.add(message(101));
    asked.push(server.history.read());
  };
  await asked[0];
  for (const messages of await Promise.all(asked)) expect(messages).toEqual(server.messages);
  expect(server.pages).toBe(11);
});

it('reads no further for whoever has gone, and goes on from there for the next', async () => {
  const server = new Server(100);
  const leaving = new AbortController();
  server.meanwhile[5] = () => leaving.abort(new Error('left'));
  await expect(server.history.read({ signal: leaving.signal })).rejects.toThrow('left');
  expect(server.pages).toBe(5);
  await server.cost();
  expect(server.pages).toBe(10);
});

it('never asks for the pages of one account as another', async () => {
  const server = new Server(100);
  server.meanwhile[5] = () => SessionStore.getState().setAccount('theo');
  await expect(server.history.read()).rejects.toThrow('unavailable for the current account');
  expect(server.pages).toBe(5);
});

describe('reading everything again', () => {
  it('finds what nobody has reported, and keeps what is known until then', async () => {
    const server = new Server(100);
    await server.cost();
    const known = await server.history.read();
    server.messages.splice(50, 1);
    const since = performance.now();
    const again = server.history.read({ since });
    expect(await server.history.read()).toBe(known);
    expect([(await again).length, server.surprises.mock.calls.length]).toEqual([99, 1]);
    // All of it was read since then.
    expect(await server.cost({ since })).toBe(0);
    await server.history.read({ since: performance.now() });
    expect(server.surprises).toHaveBeenCalledOnce();
  });

  it('reads as far down as people had come', async () => {
    const server = new Server(100);
    expect(await server.history.read({ atLeast: 25 })).toHaveLength(30);
    expect(server.history.isWhole).toBe(false);
    await server.history.read({ atLeast: 0, since: performance.now() });
    expect(server.pages).toBe(6);
  });
});

it('never shows a deleted message again, and asks anew when it is doubted', async () => {
  const server = new Server(20);
  await server.cost();
  noteDeletedMessages(api, [20]);
  expect((await server.history.read())[0]?.id).toBe(19);
  expect((await server.history.read({ isDoubted: true }))[0]?.id).toBe(19);
  expect(server.pages).toBe(3);
});
