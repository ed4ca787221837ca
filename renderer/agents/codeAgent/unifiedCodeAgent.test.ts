import { beforeEach, describe, expect, it, vi } from 'vitest';
import { gate } from '../../core/testing/gate';
import { ScriptedServer } from '../../plugins/testing/generationApp';
import type { UnifiedAgentEvent } from './agentEvent';
import type { UnifiedAgentEventStream } from './agentEventStream';
import type { AgentTaskJournal } from './agentTaskJournal';
import { normalizeAgentEvent } from './parseAgentEvent';
import type { AgentTurnInput } from './unifiedAgent';
import { UnifiedAgentApi } from './unifiedAgentApi';
import { UnifiedCodeAgent } from './unifiedCodeAgent';

const MODEL = { id: 'code-2', supportedReasoningEfforts: ['low', 'medium'], defaultReasoningEffort: 'medium' };
const accepted = { taskId: 'task_1', requestId: 'r', operationType: 'agent', status: 'accepted' };

let server: ScriptedServer;
let agent: UnifiedCodeAgent;
let emit: (event: Record<string, unknown>) => void;
const stream = { connect: vi.fn(), disconnect: vi.fn(), acknowledgeApplied: vi.fn(), isHeld: false };
const journal = { load: vi.fn(), save: vi.fn(), clear: vi.fn() };

beforeEach(() => {
  vi.clearAllMocks();
  for (const call of [stream.connect, stream.disconnect, stream.acknowledgeApplied]) call.mockResolvedValue(undefined);
  journal.load.mockResolvedValue([]);
  server = new ScriptedServer()
    .on('GET', '/agent/models', () => ({ models: [MODEL] }))
    .on('POST', '/agent', () => accepted);
  let sequence = 0;
  const subscribe = (listener: (event: UnifiedAgentEvent) => void) => {
    emit = (event) => {
      sequence += 1;
      const whole = { taskId: 'task_1', sequence, eventId: `9-${sequence}`, ...event };
      listener(normalizeAgentEvent(whole, null, null)!);
    };
    return () => {};
  };
  agent = new UnifiedCodeAgent({
    api: new UnifiedAgentApi(server),
    stream: { ...stream, subscribe } as unknown as UnifiedAgentEventStream,
    journal: journal as unknown as AgentTaskJournal,
    session: () => ({ accountId: 'ann', sessionEpoch: 1 }),
  });
  return () => {
    vi.useRealTimers();
    agent.dispose();
  };
});

const turn = (more: Partial<AgentTurnInput> = {}) =>
  agent.runTurn({
    sessionId: 's',
    localProjectId: 'p',
    pluginType: 'code.godot',
    model: 'code-2',
    reasoningEffort: 'high',
    mode: 'agent',
    contextManifest: {},
    context: {},
    messageId: 'm',
    input: { displayText: 'Hi', content: [{ type: 'text', text: 'Hi' }], pendingFiles: [], references: [] },
    sourceResolver: { resolveCodeQueries: async () => [], resolveHistoryQueries: async () => [] },
    onText: () => {},
    ...more,
  });
/** The turn, once the service has taken it. */
async function startedTurn(more?: Partial<AgentTurnInput>) {
  const outcome = turn(more);
  await vi.waitFor(() => expect(journal.save).toHaveBeenCalled());
  return { outcome };
}
const item = (responseType: string, data: object = {}, more: object = {}) => ({
  type: 'delta',
  data: { delta_type: 'response_item', item: { responseType, interactionId: 'i1', responseId: 'r1', data, ...more } },
});
const answer = (data: object = {}, answerKind = 'text') => item('answer', data, { answerKind });
const sent = () => server.to('/agent').map(({ body }) => body as Record<string, unknown>);

it('takes the usual effort for one that the model lacks, and binds the next turn to a summary', async () => {
  server.on('POST', '/agent/summary', () => ({
    operationId: 'op_9',
    usageGroupId: 'g1',
    requestId: 'r',
    operationType: 'summary',
    status: 'accepted',
  }));
  const baseSummary = { revision: 2, snapshot: {} };
  const summary = agent.summarize({ localProjectId: 'p', sessionId: 's', baseSummary, legacyBlocks: [] });
  await vi.waitFor(() => expect(server.to('/agent/summary')).toHaveLength(1));
  const told = { ...(server.to('/agent/summary')[0]?.body as { requestId: string }), taskId: null };
  emit({ ...told, type: 'delta', data: { item: { data: { summary: { snapshot: { a: 1 }, revision: 3 } } } } });
  emit({ ...told, type: 'completed' });
  expect(await summary).toEqual({ baseRevision: 2, revision: 3, snapshot: { a: 1 } });

  for (const group of ['g1', undefined]) {
    const { outcome } = await startedTurn();
    emit(answer());
    emit({ type: 'completed' });
    expect(await outcome).toMatchObject({ status: 'completed', text: '(empty response)' });
    expect(sent().at(-1)).toMatchObject({ model: 'code-2', reasoningEffort: 'medium' });
    expect(sent().at(-1)?.usageGroupId).toBe(group);
    journal.save.mockClear();
  }
});

it.each([
  ['an end without an answer', [{ type: 'completed' }], { text: 'The Agent completed without an answer.' }],
  [
    'half a patch',
    [answer({ patch: { changes: [{}] } }, 'patch')],
    { text: 'The Agent returned an invalid patch answer.' },
  ],
  ['a failure', [{ type: 'failed', data: { message: 'No.', code: 'X' } }], { text: 'No.', code: 'X' }],
  ['a failure without a word', [{ type: 'failed' }], { text: 'The Agent request failed.' }],
])('ends a turn with an error after %s, and knows it no more', async (_what, events, error) => {
  const { outcome } = await startedTurn();
  for (const event of [...events, { type: 'delta', data: { text: 'late' } }]) emit(event);
  expect(await outcome).toEqual({ status: 'error', ...error });
  await vi.waitFor(() => expect(stream.acknowledgeApplied).toHaveBeenCalledTimes(events.length + 1));
  expect(agent.attachSession('s', {})).toBeNull();
  expect(journal.clear).toHaveBeenCalled();
});

it('takes each event once, in the order of the task', async () => {
  const heard: string[] = [];
  const { outcome } = await startedTurn({ onText: (text) => heard.push(text) });
  emit({ type: 'delta', sequence: 5, eventId: '1-5', data: { text: 'a' } });
  emit({ type: 'delta', sequence: 6, eventId: '1-5', data: { text: 'a' } });
  emit({ type: 'delta', sequence: 4, eventId: '1-9', data: { text: 'old' } });
  emit({ type: 'delta', sequence: null, eventId: null, data: { text: 'b' } });
  emit({ ...answer({ summary: 'short' }), sequence: 8 });
  emit({ type: 'completed', sequence: 9 });
  expect(await outcome).toMatchObject({ text: 'ab', summary: 'short' });
  expect(heard).toEqual(['a', 'b']);
});

it('waits for the user as long as it takes, and for the right questions', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const { outcome } = await startedTurn();
  const questions = [{ question_id: 'q', question: 'Which?', options: [{ id: 'a', label: 'A' }] }];
  emit(item('curation_request', { summary: 'I need to know.', questions }));
  emit(item('curation_request', { questions }));
  expect(await outcome).toMatchObject({ status: 'needs_curation', text: 'I need to know.', taskId: 'task_1' });
  await vi.advanceTimersByTimeAsync(2_000_000);

  const reply = (interactionId: string) =>
    agent.continueInteraction({
      sessionId: 's',
      interactionId,
      input: { type: 'curation_answers', answers: [{ questionId: 'q', selectedOptionId: 'a' }] },
      sourceResolver: { resolveCodeQueries: async () => [], resolveHistoryQueries: async () => [] },
    });
  const tooLate = { status: 'error', text: 'This Agent interaction is no longer waiting for an answer.' };
  expect(await reply('i0')).toEqual(tooLate);
  const next = reply('i1');
  expect(await reply('i1')).toEqual(tooLate);
  await vi.waitFor(() => expect(sent()).toHaveLength(2));
  expect(sent()[1]).toMatchObject({ action: 'continue', taskId: 'task_1', interactionId: 'i1' });
  await vi.advanceTimersByTimeAsync(900_000);
  expect(await next).toEqual({ status: 'error', text: 'The Agent stopped responding. Please try again.' });
});

describe('a turn that is stopped', () => {
  it('is not sent any more, wherever it was', async () => {
    const models = gate<object>();
    server.on('GET', '/agent/models', () => models.passed);
    const early = turn();
    agent.cancel('s');
    models.open({ models: [MODEL] });
    expect(await early).toEqual({ status: 'cancelled', text: 'Cancelled.' });

    const upload = gate<object>();
    server.on('POST', '/agent/files', () => upload.passed).on('DELETE', '/agent/files/f1', () => null);
    const input = { displayText: '', content: [], pendingFiles: [new File(['x'], 'a.txt')], references: [] };
    const late = turn({ input });
    await vi.waitFor(() => expect(server.to('/agent/files')).toHaveLength(1));
    agent.cancel('s');
    expect(await late).toMatchObject({ status: 'cancelled' });
    upload.open({ attachmentId: 'f1' });
    await vi.waitFor(() => expect(server.to('/agent/files/f1')).toHaveLength(1));
    expect(sent()).toEqual([]);
  });

  it('holds up no other, whatever it still reads', async () => {
    const { outcome } = await startedTurn({
      sourceResolver: { resolveCodeQueries: () => new Promise(() => {}), resolveHistoryQueries: async () => [] },
    });
    emit(item('code_request', { queries: [{ queryId: 'q', path: 'a.gd' }] }));
    server.on('POST', '/agent', () => ({ ...accepted, taskId: 'task_2' }));
    const other = turn({ sessionId: 'other' });
    await vi.waitFor(() => expect(sent()).toHaveLength(2));
    agent.cancel('s');
    expect(await outcome).toMatchObject({ status: 'cancelled' });
    await vi.waitFor(() => expect(journal.save).toHaveBeenCalledWith(expect.objectContaining({ taskId: 'task_2' })));
    emit({ type: 'failed', taskId: 'task_2' });
    expect(await other).toMatchObject({ status: 'error' });
  });
});

it('gives up an earlier turn only once the next can be sent', async () => {
  const { outcome } = await startedTurn();
  emit(item('curation_request', { questions: [] }));
  await outcome;
  server.on('GET', '/agent/models', () => ({ models: [] }));
  await expect(turn()).rejects.toThrow('No agent models are currently available.');
  expect(agent.attachSession('s', {})).toMatchObject({ phase: 'waiting_curation' });
  expect(stream.disconnect).toHaveBeenCalledTimes(1);
});

it('shows an outcome once to whoever comes later', async () => {
  const { outcome } = await startedTurn();
  agent.detachSession('s');
  emit(answer({ displayText: 'Done.' }));
  emit({ type: 'completed' });
  await outcome;
  expect(journal.clear).not.toHaveBeenCalled();
  expect(agent.attachSession('s', {})).toMatchObject({ phase: 'terminal', text: 'Done.', outcome: await outcome });
  expect(agent.attachSession('s', {})).toBeNull();
  expect(journal.clear).toHaveBeenCalledOnce();
});

it('answers again when the line was cut, and knows when its first answer had arrived', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const { outcome } = await startedTurn();
  const replies = [0, 409];
  server.on('POST', '/agent', () => replies.shift());
  emit(item('history_request', { queries: [{ queryId: 'q' }] }));
  await vi.waitFor(() => expect(sent()).toHaveLength(2));
  await vi.advanceTimersByTimeAsync(1_000);
  emit(answer({ displayText: 'Done.' }));
  emit({ type: 'completed' });
  expect(await outcome).toMatchObject({ status: 'completed' });
  expect(sent()[2]).toEqual(sent()[1]);
});

it('asks only what was open when the application was closed', async () => {
  const earlier = {
    ...{
      localProjectId: 'p',
      pluginType: 'code.godot',
      sessionId: 's',
      accountId: 'ann',
      createdAt: '',
      updatedAt: '',
    },
    ...{ taskId: 'task_1', operationId: null, requestIds: [], phase: 'waiting_curation', pendingInteractionId: 'i2' },
    ...{ resumeEventId: '9-0', lastEventId: '9-2', lastSequence: 2 },
  };
  journal.load.mockResolvedValue([{ ...earlier, sessionId: 't', taskId: 'task_0', resumeEventId: '10-0' }, earlier]);
  await agent.enterEditor({ localProjectId: 'p', pluginType: 'code.godot' });
  expect(stream.connect).toHaveBeenCalledWith('9-0');
  const onOutcome = vi.fn();
  expect(agent.attachSession('s', { onOutcome })).toMatchObject({ phase: 'running', text: '' });
  emit(item('curation_request', { questions: [] }));
  emit(item('curation_request', { questions: [] }, { interactionId: 'i2' }));
  await vi.waitFor(() => expect(onOutcome).toHaveBeenCalledOnce());
  expect(onOutcome.mock.calls[0]).toMatchObject([{ status: 'needs_curation', request: { interactionId: 'i2' } }]);
});

it('leaves the stream only where it was entered', async () => {
  const opening = gate();
  stream.connect.mockReturnValueOnce(opening.passed).mockRejectedValueOnce(new Error('No host.'));
  const entered = agent.enterEditor({ localProjectId: 'p', pluginType: 'code.godot' });
  const left = agent.leaveEditor();
  const refused = agent.enterEditor({ localProjectId: 'p', pluginType: 'code.godot' });
  const nothing = agent.leaveEditor();
  await vi.waitFor(() => expect(stream.connect).toHaveBeenCalledTimes(1));
  expect(stream.disconnect).not.toHaveBeenCalled();
  opening.open();
  await Promise.all([entered, left, expect(refused).rejects.toThrow('No host.'), nothing]);
  expect(stream.disconnect).toHaveBeenCalledTimes(1);
});
