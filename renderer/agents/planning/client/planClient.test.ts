import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { FsDownloadResult } from '../../../../shared/bridge';
import { ApiError } from '../../../core/api/apiError';
import { readServiceClock } from '../../../core/api/serviceClock';
import { type ScriptedServer, type ScriptedStream, startGenerationApp } from '../../../plugins/testing/generationApp';
import type { ProjectSync } from '../../../projects/model/projectServices';
import { createWorkChannelRecord, type WorkChannel } from '../../../projects/model/workChannel';
import { setCurrentLanguage } from '../../../text';
import { MockPlanningAgent } from '../../offline/mockPlanningAgent';
import type { ChatContext } from '../../sessions/chatSession';
import type { PlanDocumentStreamEvent, PlanPrompt, SaidBefore } from '../planningAgent';
import { parseCurationRequest } from './planMessages';
import { PlanningAgentClient } from './planningAgentClient';
import { PlanStreamReader } from './planStream';

const HISTORY = '/ai-workspace/work-channels/5/history';
const MODEL = { id: 'plan-2', supportedReasoningEfforts: ['low'], defaultReasoningEffort: 'low' };
const accepted = {
  workChannelId: 5,
  workChannelMessageId: 40,
  requestId: 'r',
  status: 'accepted',
  model: 'plan-2',
  reasoningEffort: 'low',
};

let app: Awaited<ReturnType<typeof startGenerationApp>>;
let server: ScriptedServer;
let stream: ScriptedStream;
let agent: PlanningAgentClient;
let channel: WorkChannel;
let sync: Pick<ProjectSync, 'ensureProjectLinked' | 'linkAnew' | 'renameRemoteChannel'>;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  app = await startGenerationApp();
  ({ server, stream } = app);
  server
    .on('GET', '/agent/plan/models', () => ({ models: [MODEL] }))
    .on('POST', '/agent/plan', () => accepted)
    .on('GET', HISTORY, () => ({ items: [] }));
  channel = createWorkChannelRecord({
    projectId: app.project.id,
    folderId: null,
    name: 'New Chat',
    category: 'planning',
    pluginType: 'planning.game_planning',
    inputMode: 'prompt_only',
  });
  sync = {
    ensureProjectLinked: async () => 7,
    linkAnew: async () => {
      const { remoteWorkspaceId: _, ...unlinked } = channel;
      channel = unlinked;
      return 8;
    },
    renameRemoteChannel: async () => {},
  };
  agent = new PlanningAgentClient({
    ...app.ports,
    workChannels: {
      listByProject: async () => [channel],
      save: async (saved) => {
        channel = saved;
        return saved;
      },
    },
    projectSync: sync,
    scopedFs: app.disk,
    offline: new MockPlanningAgent(),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const contextOf = (more: Partial<ChatContext> = {}) => ({
  projectId: app.project.id,
  pluginType: 'planning.game_planning',
  ...more,
});
const say = (more: Partial<PlanPrompt> = {}) => {
  const turn = agent.processTurn({
    channelName: 'Moon',
    context: contextOf(),
    state: agent.createInitialState(),
    text: 'A moon game',
    ...more,
  });
  turn.catch(() => {});
  return turn;
};
const sent = () => server.to('/agent/plan').map(({ body }) => body as Record<string, unknown>);
const whenSent = (count = 1) => vi.waitFor(() => expect(sent()).toHaveLength(count));

const uploaded = {
  attachmentId: 'f',
  workChannelId: 5,
  fileName: 'a.png',
  mimeType: 'image/png',
  sizeBytes: 1,
  expiresAt: '',
};

describe('the end of a turn', () => {
  it.each(['failed', 'timeout', 'cancelled'])('is a failure after "%s"', async (status) => {
    const turn = say();
    await whenSent();
    stream.emit('error', 40);
    stream.emit('completed', 39, { text: 'The turn before.' });
    stream.emit(status, 40);
    await expect(turn).rejects.toThrow('The planning job could not be completed.');
    expect(stream.listenerCount).toBe(0);
  });

  it('may come without a number, and brings documents along', async () => {
    const documents = [{ id: 'd', name: 'GDD', markdown: '#', version: 1, updatedAt: '' }];
    const turn = say();
    await whenSent();
    stream.emit('completed', null, { documents });
    const text = 'The job is complete.';
    expect(await turn).toMatchObject({ documents, messages: [{ text, workChannelMessageId: 40 }] });
  });

  it('can be found by the next start as soon as the turn has its number', async () => {
    const places: unknown[] = [];
    const turn = say({ onAccepted: () => places.push(app.project.pluginBindings['planning.game_planning']) });
    await whenSent();
    stream.emit('completed', 40, { text: 'Yes.' });
    await turn;
    expect(places).toEqual([{ remoteWorkspaceId: 5 }]);
  });

  it('is none where nobody could answer the questions', async () => {
    const questions = { type: 'curation_request', interaction_id: 'i', questions: [{ question_id: 1 }] };
    const turn = say();
    await whenSent();
    stream.emit('streaming', 40, questions);
    await expect(turn).rejects.toThrow('The planning job could not be completed.');
    const next = say();
    await whenSent(2);
    stream.emit('streaming', 40, { ...questions, text: 'Never mind.' });
    expect((await next).messages).toMatchObject([{ kind: 'text', text: 'Never mind.' }]);
  });

  it('is waited for ten minutes, while the agent keeps its files', async () => {
    server.on('POST', '/agent/plan/files', () => uploaded);
    vi.useFakeTimers({ shouldAdvanceTime: true });
    const turn = say({ context: contextOf({ planningRemoteWorkspaceId: 5 }), files: [new File(['x'], 'a.png')] });
    await whenSent();
    expect(sent()[0]).toMatchObject({ workChannelId: 5, userInput: { content: [{}, { label: 'a.png' }] } });
    await vi.advanceTimersByTimeAsync(600_000);
    await expect(turn).rejects.toThrow('Waiting for the planning result took too long.');
    expect(server.requests.some(({ method }) => method === 'DELETE')).toBe(false);
  });
});

it('keeps every conversation in a work channel of its own', async () => {
  const inChannel = contextOf({ planningWorkChannelId: channel.id });
  for (const context of [inChannel, inChannel, contextOf(), contextOf()]) {
    const turn = say({ context });
    await whenSent(sent().length + 1);
    stream.emit('completed', 40, { text: 'Yes.' });
    await turn;
  }
  expect(sent().map(({ workChannelId }) => workChannelId)).toEqual([undefined, 5, undefined, 5]);
  expect(channel.remoteWorkspaceId).toBe(5);
  expect(app.project.pluginBindings['planning.game_planning']).toEqual({ remoteWorkspaceId: 5 });
});

it('goes on in a new project of the server when the old one was deleted there', async () => {
  channel = { ...channel, remoteWorkspaceId: 4 };
  const gone = () => {
    throw new ApiError('There is no such project.', 404);
  };
  server
    .on('GET', '/ai-workspace/work-channels/4/history', gone)
    .on('POST', '/agent/plan', ({ body }) => ((body as { projectId: number }).projectId === 7 ? gone() : accepted));
  const context = contextOf({ planningWorkChannelId: channel.id, planningRemoteWorkspaceId: 4 });
  expect((await agent.listMessages(context)).items).toEqual([]);
  const turn = say({ context });
  await whenSent(2);
  expect(sent()).toMatchObject([{ workChannelId: 4 }, { projectId: 8, workChannelId: undefined }]);
  stream.emit('completed', 40, { text: 'Yes.' });
  expect((await turn).messages).toMatchObject([{ text: 'Yes.' }]);
  expect(channel.remoteWorkspaceId).toBe(5);
});

it('goes on in a new conversation when its own was deleted elsewhere', async () => {
  channel = { ...channel, remoteWorkspaceId: 4 };
  const gone = () => {
    throw new ApiError('There is no such work channel.', 404);
  };
  let history: () => unknown = () => ({ items: [] });
  server
    .on('GET', '/ai-workspace/work-channels/4/history', () => history())
    .on('POST', '/agent/plan', ({ body }) => ((body as { workChannelId?: number }).workChannelId ? gone() : accepted));
  vi.spyOn(sync, 'linkAnew').mockResolvedValue(null);
  const context = contextOf({ planningWorkChannelId: channel.id });
  // Something else was not found.
  await expect(say({ context })).rejects.toThrow('no such work channel');
  expect(channel.remoteWorkspaceId).toBe(4);

  history = gone;
  const turn = say({ context });
  await whenSent(3);
  stream.emit('completed', 40, { text: 'Yes.' });
  expect((await turn).messages).toMatchObject([{ text: 'Yes.' }]);
  expect(sent()).toMatchObject([
    { workChannelId: 4 },
    { workChannelId: 4 },
    { projectId: 7, workChannelId: undefined },
  ]);
  expect(channel.remoteWorkspaceId).toBe(5);
});

it('refuses what can not be sent before anybody pays for it', async () => {
  const files = (count: number, size = 1) =>
    Array.from({ length: count }, () => Object.defineProperty(new File(['x'], 'a.png'), 'size', { value: size }));
  const selection = { model: 'plan-2', reasoningEffort: 'high' };
  await expect(say({ selection })).rejects.toThrow('no longer available');
  await expect(say({ files: files(11) })).rejects.toThrow('You can attach up to 10 files.');
  await expect(say({ files: files(1, 30_000_001) })).rejects.toThrow('File size cannot exceed 28.6 MB: a.png');
  await expect(say({ files: files(1) })).rejects.toThrow('once the planning conversation has started');
  app.signIn('bob');
  await expect(say()).rejects.toThrow('unavailable for the current account');
  expect(sent()).toEqual([]);
});

describe('a reply that is lost', () => {
  const lost = () => {
    throw new ApiError('Gone', 0, { networkCode: 'ERR_CONNECTION_CLOSED' }, 'NETWORK_ERROR');
  };
  const taken = (turn: number) => ({
    status: 'completed',
    createdAt: '2026-06-18',
    role: 'user',
    content: { text: 'A moon game' },
    id: turn,
    work_channel_message_id: turn,
  });
  const inChannel = () => ({ context: contextOf({ planningRemoteWorkspaceId: 5 }), lastTurnId: 39 });
  beforeEach(() => vi.useFakeTimers({ shouldAdvanceTime: true }));

  it('ends no turn that the service has taken', async () => {
    server.on('POST', '/agent/plan', lost).on('GET', HISTORY, () => ({ items: [taken(40), taken(39)] }));
    const onAccepted = vi.fn();
    const turn = say({ ...inChannel(), onAccepted });
    await whenSent();
    await vi.advanceTimersByTimeAsync(1000);
    await vi.waitFor(() => expect(onAccepted).toHaveBeenCalledExactlyOnceWith(40));
    stream.emit('completed', 40, { text: 'Yes.' });
    expect((await turn).messages).toMatchObject([{ text: 'Yes.' }]);
    expect(sent()).toHaveLength(1);
  });

  it('is looked for as long, however much the agent writes before the turn is listed', async () => {
    let items = [taken(39)];
    server.on('POST', '/agent/plan', lost).on('GET', HISTORY, () => ({ items }));
    const turn = say(inChannel());
    await whenSent();
    for (let word = 0; word < 50; word += 1) {
      stream.emit('streaming', 40, { chunk: 'Yes. ' });
      await vi.advanceTimersByTimeAsync(200);
    }
    expect(server.requests.length).toBeLessThan(15);
    items = [taken(40), taken(39)];
    stream.emit('completed', 40, { text: 'Yes.' });
    await vi.advanceTimersByTimeAsync(30_000);
    expect((await turn).messages).toMatchObject([{ text: 'Yes.' }]);
  });

  it('is an open question as long as nothing is to be seen of it', async () => {
    server.on('POST', '/agent/plan', lost).on('GET', HISTORY, () => ({ items: [taken(39)] }));
    const turns = [say(inChannel()), say()];
    await whenSent(2);
    await vi.advanceTimersByTimeAsync(60_000);
    for (const turn of turns) await expect(turn).rejects.toThrow('may have arrived');
  });

  it('leaves the agent the files of a turn that it may have taken', async () => {
    const unreadable = () => {
      throw new ApiError('Out of order', 500);
    };
    server
      .on('POST', '/agent/plan/files', () => uploaded)
      .on('POST', '/agent/plan', lost)
      .on('GET', HISTORY, unreadable);
    const turn = say({ ...inChannel(), files: [new File(['x'], 'a.png')] });
    await whenSent();
    await vi.advanceTimersByTimeAsync(70_000);
    await expect(turn).rejects.toThrow('may have arrived');
    expect(server.requests.some(({ method }) => method === 'DELETE')).toBe(false);
  });

  it('is found by what was said where the turn has begun a conversation, whatever this computer’s clock says', async () => {
    const there = new Date(Date.now() - 86_400_000);
    readServiceClock(there.toUTCString());
    onTestFinished(() => readServiceClock(new Date().toUTCString()));
    const began = (workChannelId: number, text: string) => ({
      id: workChannelId,
      categoryCode: 'GAME_DESIGN',
      role: 'user',
      status: 'completed',
      workChannelId,
      content: { text },
      createdAt: there.toISOString(),
    });
    let items: object[] = [];
    server
      .on('POST', '/agent/plan', lost)
      .on('GET', '/ai-workspace/projects/7/history', () => ({ items }))
      .on('GET', HISTORY, () => ({ items: [taken(40)] }));
    const turn = say();
    await whenSent();
    await vi.advanceTimersByTimeAsync(3000);
    items = [began(4, 'Another game'), began(5, 'A moon game')];
    await vi.advanceTimersByTimeAsync(4000);
    stream.emit('completed', 40, { text: 'Yes.' });
    expect((await turn).messages).toMatchObject([{ text: 'Yes.' }]);
    expect(app.project.pluginBindings['planning.game_planning']).toEqual({ remoteWorkspaceId: 5 });
  });

  it('is looked for again after a restart, also where the turn has begun a conversation', async () => {
    const createdAt = new Date().toISOString();
    const began = { categoryCode: 'GAME_DESIGN', role: 'user', status: 'completed', content: { text: 'A moon game' } };
    let items: object[] = [];
    server
      .on('GET', '/ai-workspace/projects/7/history', () => ({ items }))
      .on('GET', HISTORY, () => ({ items: [{ ...taken(40), createdAt }] }));
    const onAccepted = vi.fn();
    const follow = async (more: Partial<SaidBefore> = {}) => {
      const turn = { channelName: '', context: contextOf(), state: agent.createInitialState(), onAccepted };
      const said = agent.followTurn(turn, { text: 'A moon game', sentAt: Date.parse(createdAt), ...more });
      await vi.advanceTimersByTimeAsync(3000);
      return said;
    };
    // By now it would have ended.
    expect(await follow({ sentAt: Date.parse(createdAt) - 11 * 60_000 })).toBeNull();
    expect(await follow({ isUnsent: true })).toBeNull();
    items = [{ ...began, id: 5, workChannelId: 5, createdAt }];
    const answer = follow();
    await vi.waitFor(() => expect(onAccepted).toHaveBeenCalledExactlyOnceWith(40));
    stream.emit('completed', 40, { text: 'Yes.' });
    expect((await answer)?.messages).toMatchObject([{ text: 'Yes.' }]);
    expect(app.project.pluginBindings['planning.game_planning']).toEqual({ remoteWorkspaceId: 5 });
  });

  it('may come from a service that takes its time', async () => {
    let items: object[] = [];
    const late = () => {
      throw new ApiError('Late', 0, null, 'TIMEOUT');
    };
    server.on('POST', '/agent/plan', late).on('GET', HISTORY, () => ({ items }));
    const turn = say(inChannel());
    await whenSent();
    await vi.advanceTimersByTimeAsync(10_000);
    items = [taken(40)];
    stream.emit('completed', 40, { text: 'Yes.' });
    expect((await turn).messages).toMatchObject([{ text: 'Yes.' }]);
  });
});

it('resumes a turn that was begun before, as long as it can have an answer', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const ask = { id: 40, role: 'user', status: 'completed', work_channel_message_id: 40, content: { text: 'Hi' } };
  const asked = { type: 'curation_request', interaction_id: 'i', questions: [{ question_id: 'q', question: 'Why?' }] };
  const answered = { ...ask, id: 41, role: 'assistant', content: asked };
  let items: object[] = [{ ...ask, createdAt: new Date().toISOString() }];
  server.on('GET', HISTORY, () => ({ items }));
  const context = contextOf({ planningRemoteWorkspaceId: 5 });
  const onText = vi.fn();
  const follow = async () => {
    const turn = { channelName: '', context, state: agent.createInitialState(), onText };
    return (await agent.followTurn(turn, { text: 'Hi', workChannelMessageId: 40 }))!;
  };

  const live = follow();
  await vi.waitFor(() => expect(stream.listenerCount).toBeGreaterThan(1));
  stream.emit('streaming', 40, { type: 'text_delta', text: 'half a sent' });
  stream.emit('completed', 40, { text: 'Half a sentence.' });
  expect((await live).messages).toMatchObject([{ text: 'Half a sentence.' }]);
  expect(onText).not.toHaveBeenCalled();

  items = [
    { ...answered, createdAt: '' },
    { ...ask, createdAt: '' },
  ];
  expect((await follow()).state.pendingCuration).toEqual({ interactionId: 'i', workChannelMessageId: 40 });
  expect((await agent.listMessages(context)).items[0]).toMatchObject({ id: 'history_41', kind: 'curation' });

  // What was said on the way is not the answer.
  const said = (id: number, text: string) => ({ ...answered, id, createdAt: '', content: { text } });
  items = [said(42, 'It ends well.'), said(41, 'Understood.'), { ...ask, createdAt: '' }];
  expect((await follow()).messages).toMatchObject([{ text: 'It ends well.' }]);

  items = [{ ...ask, createdAt: '2020-01-01T00:00:00.000Z' }];
  await expect(follow()).rejects.toThrow('took too long');
});

it('hears out what follows an answer, whatever number it has, how long the reply takes, and what the history calls complete', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const message = (id: number, role: string, content: object) => ({
    id,
    role,
    content,
    status: 'completed',
    createdAt: '',
    work_channel_message_id: 40,
  });
  const asked = { type: 'curation_request', interaction_id: 'i', questions: [{ question_id: 'q', question: 'Why?' }] };
  let items = [message(41, 'assistant', asked), message(40, 'user', { text: 'Hi' })];
  server.on('GET', HISTORY, () => ({ items })).on('POST', '/agent/plan', () => new Promise(() => {}));
  const onText = vi.fn();
  const pendingCuration = { interactionId: 'i', workChannelMessageId: 40 };
  const turn = agent.continueCuration({
    channelName: 'Moon',
    answers: [],
    onText,
    lastTurnId: 40,
    context: contextOf({ planningRemoteWorkspaceId: 5 }),
    state: { ...agent.createInitialState(), pendingCuration },
  });
  const end = vi.fn();
  turn.then(end, end);
  await whenSent();
  stream.emit('completed', 40, asked);
  stream.emit('streaming', 40, { type: 'text_delta', text: 'Sto' });
  expect(onText).toHaveBeenCalledExactlyOnceWith('Sto');
  await vi.advanceTimersByTimeAsync(40_000);
  items = [message(42, 'user', { text: 'Because' }), ...items];
  await vi.advanceTimersByTimeAsync(30_000);
  expect(end).not.toHaveBeenCalled();
  items = [message(43, 'assistant', { text: 'Storms.' }), ...items];
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await turn).toMatchObject({ messages: [{ text: 'Storms.' }], workChannelMessageId: 40 });
  expect(sent()).toHaveLength(1);
});

it('sends answers again that were lost on their way', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const replies = [
    () => {
      throw new ApiError('Bad gateway', 502);
    },
    () => accepted,
  ];
  server.on('GET', HISTORY, () => ({ items: [] })).on('POST', '/agent/plan', () => replies.shift()?.());
  const pendingCuration = { interactionId: 'i', workChannelMessageId: 40 };
  const turn = agent.continueCuration({
    channelName: 'Moon',
    answers: [],
    context: contextOf({ planningRemoteWorkspaceId: 5 }),
    state: { ...agent.createInitialState(), pendingCuration },
  });
  await whenSent();
  await vi.advanceTimersByTimeAsync(70_000);
  await whenSent(2);
  stream.emit('completed', 40, { text: 'Storms.' });
  expect((await turn).messages).toMatchObject([{ text: 'Storms.' }]);
});

it('goes on with an agent that still speaks, whatever the history has of the turn', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const message = { status: 'completed', createdAt: '', work_channel_message_id: 40 };
  let items = [
    { ...message, id: 41, role: 'assistant', content: { text: 'Understood.' } },
    { ...message, id: 40, role: 'user', content: { text: 'Hi' } },
  ];
  server.on('GET', HISTORY, () => ({ items }));
  const turn = say({ context: contextOf({ planningRemoteWorkspaceId: 5 }) });
  const end = vi.fn();
  void turn.then(end);
  await whenSent();
  for (let second = 0; second < 70; second += 1) {
    stream.emit('streaming', 40, { type: 'text_delta', text: 'on ' });
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(end).not.toHaveBeenCalled();
  // Its last event is lost.
  items = [{ ...message, id: 42, role: 'assistant', content: { text: 'On and on.' } }];
  await vi.advanceTimersByTimeAsync(40_000);
  expect((await turn).messages).toMatchObject([{ text: 'On and on.' }]);
});

it('tells a first word that the history has, and follows the turn to its end', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const message = { status: 'completed', createdAt: '', work_channel_message_id: 40 };
  const items = [
    { ...message, id: 41, role: 'assistant', content: { text: 'Let me think.' } },
    { ...message, id: 40, role: 'user', content: { text: 'Hi' } },
  ];
  server.on('GET', HISTORY, () => ({ items }));
  const onAnswer = vi.fn();
  const turn = say({ context: contextOf({ planningRemoteWorkspaceId: 5 }), onAnswer });
  await whenSent();
  await vi.advanceTimersByTimeAsync(95_000);
  const told = { messages: [expect.objectContaining({ text: 'Let me think.' })] };
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(told));
  // People have said more meanwhile.
  stream.emit('completed', 44, { text: 'Of the next turn.' });
  stream.emit('completed', 40, { text: 'Done.' });
  expect((await turn).messages).toMatchObject([{ text: 'Done.' }]);
});

it('reads a document through the host where no page may read its address', async () => {
  vi.stubGlobal('fetch', async () => Promise.reject(new TypeError('Failed to fetch')));
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.spyOn(app.disk, 'downloadToFile').mockImplementation(async (url, path) => {
    await app.disk.writeTextFile(path, `# From ${url}`);
    return { path } as FsDownloadResult;
  });
  const files = () => Object.keys(app.disk.texts());
  const before = files();
  expect(await agent.readDocumentMarkdown('https://x.kr/gdd.md')).toBe('# From https://x.kr/gdd.md');
  expect(files()).toEqual(before);
});

it('never lets the offline agent answer for the service', async () => {
  const reply = { channelName: 'Moon', state: agent.createInitialState(), answers: [] };
  await expect(agent.continueCuration({ ...reply, context: contextOf() })).rejects.toThrow('no longer wait');
  expect((await agent.continueCuration(reply)).messages).toMatchObject([{ kind: 'choices' }]);
});

it('reads what was said, in whatever form it was kept', async () => {
  const message = { status: 'completed', createdAt: '2026-06-18' };
  server.on('GET', HISTORY, () => ({
    items: [
      { ...message, id: 9, role: 'ASSISTANT', content: { content: [{ text: 'Ships ' }, { text: 'come. ' }] } },
      { ...message, role: 'user', content: ' Hi ', work_channel_message_id: 8 },
      { ...message, id: 7, role: 'system', content: 'x' },
      { ...message, id: 6, role: 'assistant', content: { type: 'curation_request' } },
    ],
    nextCursor: 6,
  }));
  expect(await agent.listMessages(contextOf({ planningRemoteWorkspaceId: 5 }), { cursor: 10 })).toEqual({
    items: [
      { id: 'history_9', role: 'assistant', kind: 'text', text: 'Ships come.' },
      { id: 'history_8_user_1', role: 'user', kind: 'text', text: 'Hi', workChannelMessageId: 8 },
    ],
    nextCursor: 6,
    hasNext: true,
  });
  expect(server.to(HISTORY).at(-1)?.path).toBe(`${HISTORY}?sort_order=desc&limit=100&cursor=10`);
  expect(await agent.listMessages(contextOf())).toEqual({ items: [], nextCursor: null, hasNext: false });
});

it('reads what people said before its answer, also where the service lists it behind', async () => {
  const message = (second: number, text: string, role = 'assistant') => ({
    id: second,
    role,
    status: 'completed',
    createdAt: `2026-06-18T10:00:0${second}Z`,
    content: text,
    work_channel_message_id: 40,
  });
  const newestFirst = [
    message(6, 'Storms', 'user'),
    message(7, 'Written'),
    message(1, 'Hi', 'user'),
    message(3, 'Which?'),
    message(1, 'Understood'),
  ];
  server.on('GET', HISTORY, () => ({ items: newestFirst }));
  const { items } = await agent.listMessages(contextOf({ planningRemoteWorkspaceId: 5 }));
  expect(items.map(({ text }) => text)).toEqual(['Written', 'Storms', 'Which?', 'Understood', 'Hi']);
});

it('follows documents by the number that they turn out to have', () => {
  const heard: PlanDocumentStreamEvent[] = [];
  const reader = new PlanStreamReader({ onDocument: (event) => heard.push(event) });
  const tell = (data: object) =>
    reader.read({ status: 'streaming', work_channel_id: 5, data: { type: 'delta', delta_type: 'document', ...data } });
  tell({ operation_index: 2, document_event: 'markdown_delta', markdown_delta: 'a' });
  tell({ operation_index: 2, document_event: 'operation_started', document_id: 57, base_version: 1 });
  tell({ operation_index: 2, document_event: 'markdown_delta', markdown_delta: 'b', name: 'GDD' });
  tell({ document_event: 'markdown_delta', markdown_delta: 'of nobody' });
  expect(heard).toEqual([
    { type: 'markdown_delta', id: 'operation_2', markdown: 'a' },
    { type: 'started', id: '57', name: 'New game planning document', version: 2, isNewDocument: false },
    { type: 'markdown_delta', id: '57', markdown: 'b', name: 'GDD' },
  ]);
});

it('asks in the user’s language, and for an answer unless told otherwise', () => {
  setCurrentLanguage('fr-FR');
  const questions = [
    { question_id: 'a', question: 'Which?', custom_input: { id: 'own' }, options: [{ option_id: 'x', text: 'X' }] },
    { questionId: 'b', text: 'Why?', required: false, allow_free_text: false, customInput: {}, allow_multiple: 1 },
  ];
  const card = parseCurationRequest({ questions }, 'i', 40);
  setCurrentLanguage('en');
  expect(card).toMatchObject({ text: 'Merci de confirmer quelques points.', workChannelMessageId: 40 });
  expect(card?.park.prompts).toEqual([
    {
      promptId: 'a',
      question: 'Which?',
      choices: [{ id: 'x', label: 'X' }],
      allowFreeText: true,
      allowMultiple: false,
      required: true,
      customInputId: 'own',
    },
    { promptId: 'b', question: 'Why?', choices: [], allowFreeText: false, allowMultiple: true, required: false },
  ]);
});
