// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import { createProject, type Project } from '../../projects/model/project';
import { chatEventsToSession, sessionToChatEvents } from './chatEvents';
import type { ChatMessage } from './chatMessage';
import type { ChatContext, ChatSession } from './chatSession';
import { ChatSessionFileStore } from './chatSessionFileStore';

const PLUGIN_FILE = '/games/Moon/.quorvel/plugins/code.godot/chat.json';
const context: ChatContext = { projectId: 'prj_1', pluginType: 'code.godot' };
const says = (id: string, text = id): ChatMessage => ({ id, role: 'assistant', kind: 'text', text });
const session = (id: string, more: Partial<ChatSession> = {}): ChatSession => ({
  id,
  title: id,
  createdAt: '2026-06-18T12:00:00Z',
  messages: [says(`${id}-1`)],
  ...more,
});
const saved = (...sessions: ChatSession[]) => ({ activeSessionId: sessions[0]!.id, sessions });

let disk: FaultyFileSystem;
let project: Project | null;
let store: ChatSessionFileStore;
const start = () => {
  store = new ChatSessionFileStore(disk, { getById: async () => project });
};

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  disk = new FaultyFileSystem();
  project = createProject({ name: 'Moon', storageMode: 'local', quorvelRootPath: '/games/Moon' });
  start();
});
afterEach(() => vi.restoreAllMocks());

it('keeps the latest of everything, and the session that people are in', async () => {
  const many = <T>(count: number, make: (index: number) => T) =>
    Array.from({ length: count }, (_, index) => make(index));
  const turn = { userQuery: '', assistantSummary: '', changedPaths: [], terminalStatus: '', applyResult: '' };
  const long = session('s0', {
    messages: [...many(249, (index) => says(`m${index}`)), says('blank', ' ')],
    turns: many(30, (index) => ({ ...turn, userQuery: `${index}` })),
    summary: { revision: 1, snapshot: { a: [1] } },
  });
  await store.save(context, saved(long, ...many(24, (index) => session(`s${index + 1}`))));
  start();
  const { activeSessionId, sessions } = (await store.load(context))!;
  expect(activeSessionId).toBe('s0');
  expect(sessions.map(({ id }) => id)).toEqual(['s0', ...many(19, (index) => `s${index + 6}`)]);
  expect(sessions[0]?.messages).toEqual(long.messages.slice(50, 249));
  expect(sessions[0]?.turns?.map(({ userQuery }) => userQuery)).toEqual(many(20, (index) => `${index + 10}`));
  expect(sessions[0]).toMatchObject({ summary: long.summary });
  expect(sessions[0]).not.toHaveProperty('conversationBlocks');
});

it('reads older files, and writes them anew', async () => {
  const block = {
    blockId: 'block_a',
    userMessageId: 'u',
    userText: 'Hi',
    assistantMessageId: 'a',
    assistantText: 'Hello',
    assistantSummary: '',
    status: 'completed',
  };
  const earlier = { ...session('s'), messages: [says('a'), says('b', ''), { ...says('c'), turnState: 'failed' }] };
  const file = { schemaVersion: 1, activeSessionId: 's', sessions: [{ ...earlier, conversationBlocks: [block] }] };
  await disk.writeTextFile(PLUGIN_FILE, JSON.stringify(file));
  const loaded = (await store.load(context))!;
  expect(loaded.sessions).toEqual([{ ...session('s'), messages: [says('a'), says('c')], conversationBlocks: [block] }]);
  await store.save(context, loaded);
  const written = JSON.parse(disk.texts()[PLUGIN_FILE]!);
  expect(written.schemaVersion).toBe(4);
  expect(Object.keys(written.sessions[0])).toEqual(['id', 'title', 'createdAt', 'conversationEvents']);
});

it('leaves a message that was recorded again at its place', () => {
  const events = sessionToChatEvents(session('s', { messages: [says('a'), says('b')] }));
  const again = { ...events[0]!, sequence: 3, message: says('a', 'new') } as (typeof events)[number];
  expect(chatEventsToSession([again, ...events]).messages).toEqual([says('a', 'new'), says('b')]);
});

it.each<[string, Partial<ChatContext>, string, string | null]>([
  ['a plugin', {}, 'plugins/code.godot', null],
  ['a plugin that was a channel', { legacyWorkChannelId: 'wc_1' }, 'plugins/code.godot', 'workchannels/wc_1'],
  ['a planning channel', { planningWorkChannelId: 'wc_2', legacyWorkChannelId: 'wc_1' }, 'workchannels/wc_2', null],
  [
    'the planning channel that was the plugin',
    { planningWorkChannelId: 'wc_1', legacyWorkChannelId: 'wc_1' },
    'workchannels/wc_1',
    'plugins/code.godot',
  ],
  ['an id that leads elsewhere', { planningWorkChannelId: '../../x' }, 'workchannels/..%2F..%2Fx', null],
])('keeps the conversation of %s in its own folder', async (_what, more, current, legacy) => {
  const fileOf = (folder: string) => `/games/Moon/.quorvel/${folder}/chat.json`;
  const scope = { ...context, ...more };
  for (const folder of ['plugins/code.godot', 'workchannels/wc_1']) {
    const file = { schemaVersion: 4, activeSessionId: folder, sessions: [] };
    if (folder !== current) await disk.writeTextFile(fileOf(folder), JSON.stringify(file));
  }
  expect((await store.load(scope))?.activeSessionId).toBe(legacy ?? undefined);
  const before = disk.texts();
  await store.save(scope, saved(session('s')));
  expect(disk.texts()).toEqual({ ...before, [fileOf(current)]: expect.any(String) });
});

it('leaves a new conversation empty beside the one that the plugin began with', async () => {
  await store.save(context, saved(session('first')));
  const channel = { ...context, planningWorkChannelId: 'wc_1', legacyWorkChannelId: 'wc_1' };
  const { legacyWorkChannelId: _, ...place } = channel;
  await store.save(place, { activeSessionId: '', sessions: [] });
  expect((await store.load(channel))?.sessions).toEqual([]);
});

it('has no file for a project without a folder', async () => {
  project = createProject({ name: 'Cloud' });
  expect(await store.load(context)).toBeNull();
  expect(await store.save(context, saved(session('s')))).toBe(true);
  expect(disk.texts()).toEqual({});
  await expect(store.load({ ...context, projectId: '' })).rejects.toThrow();
});

it('joins what was said and deleted on two computers', async () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((id) => session(id)) as [
    ChatSession,
    ChatSession,
    ChatSession,
    ChatSession,
  ];
  const base = [a, b, c];
  await store.save(context, saved(...base), []);
  const says2 = (one: ChatSession, id: string, more?: Partial<ChatSession>) => ({
    ...one,
    ...more,
    messages: [...one.messages, says(id)],
  });
  const home = new ChatSessionFileStore(disk, { getById: async () => project });
  await home.load(context);
  await home.save(context, saved(says2(a, 'home', { title: 'At home' }), c, d), base);

  const here = [says2(a, 'here'), b];
  await store.save(context, saved(...here), base);
  const further = [says2(here[0]!, 'again'), b];
  await store.save(context, saved(...further), here);
  start();
  const { sessions } = (await store.load(context))!;
  expect(sessions.map(({ title, messages }) => [title, ...messages.map(({ id }) => id)])).toEqual([
    ['At home', 'a-1', 'home', 'here', 'again'],
    ['d', 'd-1'],
  ]);
});

it('has a message once, whichever copy of it a computer knows', async () => {
  const copies = (id: string) => [
    { ...says(`${id}-1`, 'Hi'), workChannelMessageId: 41 },
    { ...says(`${id}-2`, 'Hello'), workChannelMessageId: 41 },
  ];
  const [hi, hello] = copies('there');
  await store.save(context, saved(session('s', { messages: [hi!, says('note'), hello!] })));
  await store.save(context, saved(session('s', { messages: copies('here') })));
  expect((await store.load(context))?.sessions[0]?.messages.map(({ id }) => id)).toEqual(['here-1', 'note', 'here-2']);
});

it('keeps what two computers write in the same moment', async () => {
  await store.save(context, saved(session('a')), []);
  const { sessions: base } = (await store.load(context))!;
  const write = disk.writeTextFile.bind(disk);
  vi.spyOn(disk, 'writeTextFile').mockImplementationOnce(async (path, text) => {
    const elsewhere = new ChatSessionFileStore(disk, { getById: async () => project });
    await elsewhere.save(context, saved(...base, session('elsewhere')), base);
    return write(path, text);
  });
  await store.save(context, saved(...base, session('here')), base);
  const { sessions } = JSON.parse(disk.texts()[PLUGIN_FILE]!);
  expect(sessions).toMatchObject([{ id: 'a' }, { id: 'elsewhere' }, { id: 'here' }]);
});

describe('a file that can not be read', () => {
  it('is put aside before it is written over', async () => {
    await disk.writeTextFile(PLUGIN_FILE, '{"precious":');
    expect(await store.load(context)).toBeNull();
    for (const id of ['a', 'b']) expect(await store.save(context, saved(session(id)))).toBe(true);
    const aside = Object.entries(disk.texts()).filter(([path]) => path.includes('.unreadable-'));
    expect(aside.map(([, text]) => text)).toEqual(['{"precious":']);
    start();
    expect((await store.load(context))?.activeSessionId).toBe('b');
  });

  it('is read again before anything is saved, and kept beside what was said since', async () => {
    await store.save(context, saved(session('s'), session('t')));
    start();
    const read = vi.spyOn(disk, 'readTextFile').mockRejectedValue(new Error('The disk is asleep.'));
    expect(await store.load(context)).toBeNull();
    const since = session('s', { messages: [says('new')] });
    expect(await store.save(context, saved(since))).toBe(false);
    read.mockRestore();
    for (const _ of [1, 2]) expect(await store.save(context, saved(since))).toBe(true);
    start();
    const { sessions } = (await store.load(context))!;
    expect(sessions.map(({ id, messages }) => [id, ...messages.map(({ text }) => text)])).toEqual([
      ['s', 's-1', 'new'],
      ['t', 't-1'],
    ]);
  });

  it('may lie on a disk that is back later', async () => {
    await store.save(context, saved(session('s')));
    const known = project;
    project = null;
    start();
    expect(await store.load(context)).toBeNull();
    expect(await store.save(context, saved(session('t')))).toBe(false);
    project = known;
    await store.save(context, saved(session('t')));
    expect((await store.load(context))?.sessions.map(({ id }) => id)).toEqual(['s', 't']);
  });
});
