import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AgentSseManager } from './agentRunStream';
import { TestPage } from './testing/testPage';
import { TestStreams } from './testing/testStreams';

const event = (projectId: string, payload: object) => ['quorvel:agent_event', { projectId, ...payload }];
const status = (projectId: string, state: string, detail?: string) =>
  event(projectId, { type: 'status', state, ...(detail && { detail }) });
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

let streams: TestStreams;
let manager: AgentSseManager;
let page: TestPage;

beforeEach(() => {
  vi.useFakeTimers();
  streams = new TestStreams();
  manager = new AgentSseManager(streams);
  page = new TestPage();
});
afterEach(() => {
  manager.stopAll();
  vi.useRealTimers();
});

const start = (args: object, by = page) => manager.ops.agentSseStart(args, by);
const position = () => [new URL(streams.newest.url).search, streams.newest.lastEventId];

async function reconnect(): Promise<void> {
  streams.newest.end();
  await pass(1000);
}

it('resumes after the last event that arrived', async () => {
  expect(start({ projectId: 'a/b', afterSequence: 5, locale: 'ko' })).toEqual({ running: true });
  await pass();
  expect(streams.newest).toMatchObject({
    url: 'http://api.test/v1/plugins/godot-editor-agent/runs/a%2Fb/events?after_sequence=5',
    language: 'ko',
    lastEventId: null,
  });
  streams.newest.write('id: run:1:7\ndata: x\n\nid: run:1:8\ndata: y\n\n');
  await pass();
  expect(page.takeEvents()).toEqual([
    status('a/b', 'open'),
    event('a/b', { type: 'message', data: 'x' }),
    event('a/b', { type: 'message', data: 'y' }),
  ]);
  await reconnect();
  expect(position()).toEqual(['?after_sequence=8', 'run:1:8']);
  expect(page.takeEvents()).toEqual([
    status('a/b', 'reconnecting', 'stream ended by server — retry in 1s (resume run:1:8)'),
    status('a/b', 'open'),
  ]);

  streams.newest.write('data: {"sequence":12}\n\ndata: plain text\n\ndata: null\n\n');
  await pass();
  start({ projectId: 'a/b', afterSequence: 3 });
  await reconnect();
  expect(position()).toEqual(['?after_sequence=12', 'run:1:8']);
});

it('refuses a start without a project', () => {
  expect(() => start({})).toThrow('projectId is required');
});

it('sends "closed" at the stop, so that it never follows the "open" of a successor', async () => {
  const other = new TestPage();
  start({ projectId: 'p' });
  await pass();
  streams.newest.end();
  await pass();
  page.takeEvents();
  expect(manager.ops.agentSseStop({ projectId: 'p' }, page)).toEqual({ running: false });
  start({ projectId: 'p' });
  await pass(5000);
  expect(page.takeEvents()).toEqual([status('p', 'closed'), status('p', 'open')]);

  start({ projectId: 'p' }, other);
  await pass();
  expect(page.takeEvents()).toEqual([status('p', 'closed')]);
  other.destroy();
  expect(streams.newest.aborted()).toBe(true);
});

it('keeps the streams of projects apart, in one language after a change', async () => {
  start({ projectId: 'one', locale: 'en' });
  start({ projectId: 'two', locale: 'ko' });
  await pass();
  expect(manager.ops.agentSseSetLocale({ locale: 'en' }, page)).toEqual({ running: true });
  await pass(999);
  expect(streams.connections).toHaveLength(2);
  await pass(1);
  expect(streams.connections.map(({ language }) => language)).toEqual(['en', 'ko', 'en']);
  expect(streams.newest.url).toContain('/two/');
  page.takeEvents();
  expect(manager.ops.agentSseStopAll({}, page)).toEqual({ running: false });
  expect(page.takeEvents()).toEqual([status('one', 'closed'), status('two', 'closed')]);
});

it('gives up without an API base, but not when the service refuses', async () => {
  streams.status = 500;
  start({ projectId: 'p' });
  await pass(3000);
  expect(page.takeEvents()).toEqual(
    [1, 2, 4].map((s) => status('p', 'reconnecting', `Agent SSE connect failed: 500 — retry in ${s}s (resume start)`)),
  );
  streams.baseUrl = null;
  await pass(4000);
  expect(page.takeEvents()).toEqual([status('p', 'closed')]);
  expect(manager.ops.agentSseSetLocale({}, page)).toEqual({ running: false });
});
