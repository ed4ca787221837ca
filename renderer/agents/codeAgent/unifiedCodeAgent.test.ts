import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { readServiceClock } from '../../core/api/serviceClock';
import { gate } from '../../core/testing/gate';
import { ScriptedServer } from '../../plugins/testing/generationApp';
import type { UnifiedAgentEvent } from './agentEvent';
import type { UnifiedAgentEventStream } from './agentEventStream';
import type { AgentTaskJournal } from './agentTaskJournal';
import { normalizeAgentEvent } from './parseAgentEvent';
import type { AgentOutcome, AgentTurnInput, EditorListener, TurnListener } from './unifiedAgent';
import { UnifiedAgentApi } from './unifiedAgentApi';
import { UnifiedCodeAgent } from './unifiedCodeAgent';

const MODEL = { id: 'code-2', supportedReasoningEfforts: ['low', 'medium'], defaultReasoningEffort: 'medium' };
const accepted = { taskId: 'task_1', requestId: 'r', operationType: 'agent', status: 'accepted' };
const MINUTE = 60_000;

let server: ScriptedServer;
let agent: UnifiedCodeAgent;
let emit: (event: Record<string, unknown>) => void;
const stream = {
  connect: vi.fn(),
  disconnect: vi.fn(),
  acknowledgeApplied: vi.fn(),
  rewind: vi.fn(),
  whenLive: vi.fn(),
  isHeld: false,
};
const journal = { load: vi.fn(), save: vi.fn(), clear: vi.fn() };

beforeEach(() => {
  // The last event that was heard is kept for the next start.
  window.dispatchEvent(new Event('pagehide'));
  localStorage.clear();
  vi.clearAllMocks();
  const { connect, disconnect, acknowledgeApplied, rewind } = stream;
  const calls = [connect, disconnect, acknowledgeApplied, rewind, journal.save, journal.clear];
  for (const call of calls) call.mockResolvedValue(undefined);
  journal.load.mockResolvedValue({ entries: [], isDamaged: false });
  server = new ScriptedServer()
    .on('GET', '/agent/models', () => ({ models: [MODEL] }))
    .on('POST', '/agent', () => accepted);
  let sequence = 0;
  const subscribe = (listener: (event: UnifiedAgentEvent) => void) => {
    emit = ({ isStartUnknown, ...event }) => {
      sequence += 1;
      const whole = { taskId: 'task_1', sequence, eventId: `9-${sequence}`, ...event };
      listener({ ...normalizeAgentEvent(whole, null, null)!, ...(isStartUnknown === true && { isStartUnknown }) });
    };
    return () => {};
  };
  agent = new UnifiedCodeAgent({
    api: new UnifiedAgentApi(server),
    stream: Object.assign(stream, { subscribe }) as unknown as UnifiedAgentEventStream,
    journal: journal as unknown as AgentTaskJournal,
    session: () => ({ accountId: 'ann', sessionEpoch: 1 }),
  });
  return () => {
    vi.useRealTimers();
    agent.dispose();
  };
});

const sourceResolver: TurnListener['sourceResolver'] = {
  resolveCodeQueries: async () => [],
  resolveHistoryQueries: async () => [],
};

/** Whoever listens, and all that they are told. */
function listen(more: Partial<TurnListener> = {}) {
  const outcomes: AgentOutcome[] = [];
  const texts: string[] = [];
  const listener: TurnListener = {
    sourceResolver,
    onProgress: (text) => texts.push(text),
    onOutcome: async (outcome) => outcomes.push(outcome),
    ...more,
  };
  const outcome = async (place = 0) => {
    await vi.waitFor(() => expect(outcomes.length).toBeGreaterThan(place));
    return outcomes[place];
  };
  return { listener, outcomes, texts, outcome };
}

function turn(more: Partial<AgentTurnInput> = {}, own: Partial<TurnListener> = {}) {
  const told = listen(own);
  agent.runTurn(
    {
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
      ...more,
    },
    told.listener,
  );
  return told;
}
/** The turn, once the service has taken it. */
async function startedTurn(...given: Parameters<typeof turn>) {
  const told = turn(...given);
  await vi.waitFor(() => expect(journal.save).toHaveBeenCalledWith(expect.objectContaining({ taskId: 'task_1' })));
  return told;
}
const item = (responseType: string, data: object, more: object = {}) => ({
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
    expect(await outcome()).toMatchObject({ status: 'completed', text: '(empty response)' });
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
  const { outcomes, texts } = await startedTurn();
  for (const event of [...events, { type: 'delta', data: { text: 'late' } }]) emit(event);
  await vi.waitFor(() => expect(stream.acknowledgeApplied).toHaveBeenLastCalledWith(`9-${events.length + 1}`));
  expect([outcomes, texts]).toEqual([[{ status: 'error', ...error }], []]);
  expect(journal.clear).toHaveBeenCalled();
});

it('takes each event once, in the order of the task', async () => {
  const { outcome, texts } = await startedTurn();
  emit({ type: 'delta', sequence: 5, eventId: '1-5', data: { text: 'a' } });
  emit({ type: 'delta', sequence: 6, eventId: '1-5', data: { text: 'a' } });
  emit({ type: 'delta', sequence: 4, eventId: '1-9', data: { text: 'old' } });
  emit({ type: 'delta', sequence: null, eventId: null, data: { text: 'b' } });
  emit({ ...answer({ summary: 'short' }), sequence: 8 });
  emit({ type: 'completed', sequence: 9 });
  expect(await outcome()).toMatchObject({ text: 'ab', summary: 'short' });
  expect(texts).toEqual(['a', 'ab']);
});

it('waits for the user as long as it takes, and for the right questions', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const { outcome, outcomes } = await startedTurn();
  const questions = [{ question_id: 'q', question: 'Which?', options: [{ id: 'a', label: 'A' }] }];
  emit(item('curation_request', { summary: 'I need to know.', questions }));
  emit(item('curation_request', { questions }));
  expect(await outcome()).toMatchObject({ status: 'needs_curation', text: 'I need to know.', taskId: 'task_1' });
  await vi.advanceTimersByTimeAsync(30 * MINUTE);
  expect(outcomes).toHaveLength(1);

  const reply = (interactionId: string) => {
    const input = { type: 'curation_answers' as const, answers: [{ questionId: 'q', selectedOptionId: 'a' }] };
    const told = listen();
    agent.continueInteraction({ sessionId: 's', interactionId, messageId: 'card', input }, told.listener);
    return told;
  };
  const tooLate = { status: 'error', text: 'This Agent interaction is no longer waiting for an answer.' };
  expect(await reply('i0').outcome()).toEqual(tooLate);
  const next = reply('i1');
  expect(await reply('i1').outcome()).toEqual(tooLate);
  await vi.waitFor(() => expect(sent()).toHaveLength(2));
  expect(sent()[1]).toMatchObject({ action: 'continue', taskId: 'task_1', interactionId: 'i1' });

  // It may take long, as long as it is heard of.
  await vi.advanceTimersByTimeAsync(14 * MINUTE);
  emit({ type: 'delta', data: { text: 'Wait' } });
  await vi.advanceTimersByTimeAsync(14.5 * MINUTE);
  expect(next.outcomes).toEqual([]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(next.outcomes).toEqual([{ status: 'error', text: 'The Agent stopped responding. Please try again.' }]);
});

it('is asked nothing twice in one run, also while the answer is on its way', async () => {
  const { outcome } = await startedTurn();
  const question = item('curation_request', { questions: [] });
  emit(question);
  await outcome();
  const reply = gate();
  server.on('POST', '/agent', async () => {
    await reply.passed;
    return accepted;
  });
  const told = listen();
  const input = { type: 'curation_answers' as const, answers: [] };
  agent.continueInteraction({ sessionId: 's', interactionId: 'i1', messageId: 'card', input }, told.listener);
  await vi.waitFor(() => expect(sent()).toHaveLength(2));
  emit(question);
  emit({ type: 'delta', data: { text: 'Do' } });
  await vi.waitFor(() => expect(told.texts).toEqual(['Do']));
  // A start that comes now has to send the answer again.
  const waiting = { phase: 'waiting_curation', pendingInteractionId: 'i1', answeredInteractionIds: [], messageId: 'm' };
  expect(journal.save).toHaveBeenLastCalledWith(expect.objectContaining(waiting));
  reply.open();
  await vi.waitFor(() =>
    expect(journal.save).toHaveBeenLastCalledWith(expect.objectContaining({ answeredInteractionIds: ['i1'] })),
  );
  emit(question);
  emit({ type: 'delta', data: { text: 'ne.' } });
  emit(answer());
  emit({ type: 'completed' });
  expect(await told.outcome()).toMatchObject({ status: 'completed', text: 'Done.' });
});

it('asks the stream again after a silent minute: its connection may have died without a word', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const { outcome } = await startedTurn();
  emit({ type: 'delta', data: { text: 'Wait' } });
  await vi.waitFor(() => expect(stream.acknowledgeApplied).toHaveBeenCalledWith('9-1'));
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(stream.rewind).toHaveBeenCalledExactlyOnceWith('9-1');
  emit(answer({ displayText: 'Done.' }));
  emit({ type: 'completed' });
  expect(await outcome()).toMatchObject({ status: 'completed' });
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(stream.rewind).toHaveBeenCalledOnce();
});

describe('a turn whose reply is lost', () => {
  it('is written down before it is sent, and goes on as its events tell', async () => {
    server.on('POST', '/agent', () => {
      expect(journal.save).toHaveBeenCalledExactlyOnceWith(
        expect.objectContaining({ messageId: 'm', taskId: null, requestIds: [expect.stringContaining('req-agent')] }),
      );
      return 502;
    });
    const { outcome } = turn();
    await vi.waitFor(() => expect(sent()).toHaveLength(1));
    emit({ type: 'started', requestId: sent()[0]?.requestId });
    emit(answer({ displayText: 'Done.' }));
    emit({ type: 'completed' });
    expect(await outcome()).toMatchObject({ status: 'completed', text: 'Done.' });
  });

  it('is in doubt after a silent minute, and still gets its answer, whatever is asked meanwhile', async () => {
    vi.useFakeTimers({ shouldAdvanceTime: true });
    const replies = [502, { ...accepted, taskId: 'task_2' }];
    server.on('POST', '/agent', () => replies.shift());
    const first = turn();
    await vi.waitFor(() => expect(sent()).toHaveLength(1));
    await vi.advanceTimersByTimeAsync(3 * MINUTE);
    expect(first.outcomes).toEqual([{ status: 'unconfirmed' }]);

    const second = turn({ messageId: 'm2' });
    await vi.waitFor(() => expect(sent()).toHaveLength(2));
    agent.cancel('s');
    expect(await second.outcome()).toMatchObject({ status: 'cancelled' });
    emit({ type: 'started', requestId: sent()[0]?.requestId });
    emit(answer({ displayText: 'Late.' }));
    emit({ type: 'completed' });
    expect(await first.outcome(1)).toMatchObject({ status: 'completed', text: 'Late.' });
  });

  it('has failed when the service can’t have got it', async () => {
    server.on('POST', '/agent', () => 402);
    expect(await turn().outcome()).toMatchObject({ status: 'error' });
  });
});

describe('a turn that is stopped', () => {
  it('is not sent any more, wherever it was', async () => {
    const models = gate<object>();
    server.on('GET', '/agent/models', () => models.passed);
    const early = turn();
    agent.cancel('s');
    models.open({ models: [MODEL] });
    expect(await early.outcome()).toEqual({ status: 'cancelled', text: 'Cancelled.' });

    const upload = gate<object>();
    server.on('POST', '/agent/files', () => upload.passed).on('DELETE', '/agent/files/f1', () => null);
    const input = { displayText: '', content: [], pendingFiles: [new File(['x'], 'a.txt')], references: [] };
    const late = turn({ input });
    await vi.waitFor(() => expect(server.to('/agent/files')).toHaveLength(1));
    agent.cancel('s');
    expect(await late.outcome()).toMatchObject({ status: 'cancelled' });
    upload.open({ attachmentId: 'f1' });
    await vi.waitFor(() => expect(server.to('/agent/files/f1')).toHaveLength(1));
    expect(sent()).toEqual([]);
  });

  it('holds up no other, whatever it still reads', async () => {
    const reading = { ...sourceResolver, resolveCodeQueries: () => new Promise<never>(() => {}) };
    const { outcome } = await startedTurn({}, { sourceResolver: reading });
    emit(item('code_request', { queries: [{ queryId: 'q', path: 'a.gd' }] }));
    server.on('POST', '/agent', () => ({ ...accepted, taskId: 'task_2' }));
    const other = turn({ sessionId: 'other' });
    await vi.waitFor(() => expect(sent()).toHaveLength(2));
    agent.cancel('s');
    expect(await outcome()).toMatchObject({ status: 'cancelled' });
    await vi.waitFor(() => expect(journal.save).toHaveBeenCalledWith(expect.objectContaining({ taskId: 'task_2' })));
    emit({ type: 'failed', taskId: 'task_2' });
    expect(await other.outcome()).toMatchObject({ status: 'error' });
  });
});

it('gives up an earlier turn only once the next can be sent', async () => {
  const { outcomes, outcome } = await startedTurn();
  emit(item('curation_request', { questions: [] }));
  await outcome();
  server.on('GET', '/agent/models', () => ({ models: [] }));
  const text = 'No agent models are currently available.';
  expect(await turn().outcome()).toEqual({ status: 'error', text, isUnasked: true });
  expect(outcomes).toHaveLength(1);
});

it('knows of an outcome until it is kept', async () => {
  const keeping = gate();
  await startedTurn({}, { onOutcome: () => keeping.passed });
  emit(answer({ displayText: 'Done.' }));
  emit({ type: 'completed' });
  await vi.waitFor(() => expect(stream.disconnect).toHaveBeenCalled());
  expect(journal.clear).not.toHaveBeenCalled();
  keeping.open();
  await vi.waitFor(() => expect(journal.clear).toHaveBeenCalledOnce());
});

it('answers again for as long as the line is cut, and knows when its first answer had arrived', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const resolveCodeQueries: TurnListener['sourceResolver']['resolveCodeQueries'] = async ([query], deliver) => {
    await deliver?.(new File(['x'], 'a.gd'), query!);
    return [];
  };
  const { outcome } = await startedTurn({}, { sourceResolver: { ...sourceResolver, resolveCodeQueries } });
  const uploads = [0, 503, { attachmentId: 'f1' }];
  const replies = [0, 0, 502, 0, 409];
  server.on('POST', '/agent/files', () => uploads.shift()).on('POST', '/agent', () => replies.shift());
  emit(item('code_request', { queries: [{ queryId: 'q', path: 'a.gd' }] }));
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(uploads).toEqual([]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  emit(answer({ displayText: 'Done.' }));
  emit({ type: 'completed' });
  expect(await outcome()).toMatchObject({ status: 'completed' });
  expect(sent()).toHaveLength(6);
  expect(sent()[5]).toEqual(sent()[1]);
});

it('fails at once when what the agent has asked for can not be sent at all', async () => {
  const { outcome } = await startedTurn();
  server.on('POST', '/agent', () => {
    throw new Error('The file has changed.');
  });
  emit(item('history_request', { queries: [] }));
  expect(await outcome()).toEqual({ status: 'error', text: 'The file has changed.' });
});

it('writes down when a turn began at the service, whatever this computer’s clock says', async () => {
  const there = Date.now() - 86_400_000;
  readServiceClock(new Date(there).toUTCString());
  onTestFinished(() => readServiceClock(new Date().toUTCString()));
  turn();
  await vi.waitFor(() => expect(journal.save).toHaveBeenCalled());
  const createdAt = Date.parse(journal.save.mock.lastCall?.[0].createdAt);
  expect(Math.abs(createdAt - there)).toBeLessThan(3_600_000);
});

it('sends nothing that it could not write down before', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  journal.save.mockRejectedValueOnce(new Error('Full.'));
  expect(await turn().outcome()).toMatchObject({ status: 'error', text: expect.stringContaining('was not sent') });
  expect(sent()).toEqual([]);
});

describe('after a restart', () => {
  const entry = {
    localProjectId: 'p',
    pluginType: 'code.godot',
    sessionId: 's',
    accountId: 'ann',
    messageId: 'm',
    createdAt: '',
    updatedAt: '',
    taskId: 'task_1',
    operationId: null,
    requestIds: ['r1'],
    phase: 'running',
    pendingInteractionId: null,
    resumeEventId: '9-0',
    lastEventId: '9-2',
    lastSequence: 2,
  };
  const enter = (entries: object[], resume: EditorListener['resume']) => {
    journal.load.mockResolvedValue({ entries, isDamaged: false });
    return agent.enterEditor({ localProjectId: 'p', pluginType: 'code.godot' }, { resume, onKnown: () => {} });
  };

  it('hears all of its turns again, and repeats no answer', async () => {
    const other = { ...entry, sessionId: 't', taskId: 'task_0', requestIds: ['r0'], resumeEventId: '10-0' };
    const told = listen();
    const resume = vi.fn(() => told);
    await enter([other, { ...entry, answeredInteractionIds: ['i1', 'i2'] }], resume);
    expect(resume).toHaveBeenCalledWith({ sessionId: 's', messageId: 'm', isWaiting: false });
    expect(stream.connect).toHaveBeenCalledWith('9-0');
    emit(item('history_request', { queries: [] }));
    emit({ type: 'delta', data: { text: 'I need to know.' } });
    emit(item('curation_request', { questions: [] }, { interactionId: 'i2' }));
    emit(item('history_request', { queries: [] }, { interactionId: 'i3' }));
    await vi.waitFor(() => expect(sent()).toMatchObject([{ interactionId: 'i3' }]));
    emit({ type: 'delta', data: { text: 'Done.' } });
    emit(answer());
    emit({ type: 'completed' });
    expect(await told.outcome()).toMatchObject({ status: 'completed', text: 'Done.' });
  });

  describe('that came before the service had told of anything', () => {
    const early = { ...entry, resumeEventId: undefined, createdAt: '2027-01-01T12:00:00.000Z' };
    const reset = { type: 'replay_reset', taskId: null, isStartUnknown: true };

    it('hears the service from the moment of its turn on, or from now on if it doesn’t know it', async () => {
      vi.useFakeTimers({ shouldAdvanceTime: true });
      const told = listen();
      await enter([early], () => told);
      expect(stream.connect).toHaveBeenCalledWith({ before: '1798804800000-0' });
      emit(reset);
      await vi.waitFor(() =>
        expect(journal.save).toHaveBeenCalledWith(expect.objectContaining({ resumeEventId: '9-1' })),
      );
      // The answer may have been told while nobody heard it.
      await vi.advanceTimersByTimeAsync(MINUTE);
      expect(told.outcomes).toEqual([{ status: 'unconfirmed' }]);
      emit(answer({ displayText: 'Done.' }));
      emit({ type: 'completed' });
      expect(await told.outcome(1)).toMatchObject({ status: 'completed', text: 'Done.' });
    });

    it('hears what came after the last event of an earlier start', async () => {
      await startedTurn();
      emit({ type: 'delta', data: { text: 'Wait' } });
      await vi.waitFor(() => expect(stream.acknowledgeApplied).toHaveBeenCalledWith('9-1'));
      await enter([{ ...early, requestIds: ['r2'] }], () => listen());
      expect(stream.connect).toHaveBeenCalledWith({ before: '9-1' });
    });

    it('loses nothing of the turns that others wait for', async () => {
      const other = await startedTurn({ sessionId: 'other' });
      emit({ type: 'delta', data: { text: 'Wait' } });
      await vi.waitFor(() => expect(other.texts).toEqual(['Wait']));
      stream.isHeld = true;
      await enter([{ ...early, taskId: 'task_2' }], () => listen());
      stream.isHeld = false;
      expect(stream.rewind).toHaveBeenCalledOnce();
      emit(reset);
      await vi.waitFor(() => expect(stream.rewind).toHaveBeenLastCalledWith('9-1'));
      expect(other.outcomes).toEqual([]);
    });

    it('ends a turn when the service has lost what it had told', async () => {
      const told = listen();
      await enter([entry], () => told);
      emit({ ...reset, isStartUnknown: false });
      expect(await told.outcome()).toMatchObject({ status: 'error', code: 'EVENT_REPLAY_RESET' });
    });
  });

  it('has the stream begin again for a turn that others did not wait for', async () => {
    stream.isHeld = true;
    await enter([entry], () => listen());
    stream.isHeld = false;
    expect(stream.rewind).toHaveBeenCalledWith('9-0');
  });

  it.each([false, true])('waits on for the user, or hears what their answers have led to (%s)', async (isAnswered) => {
    const told = { ...listen(), isAnswered };
    await enter([{ ...entry, phase: 'waiting_curation', pendingInteractionId: 'i1' }], () => told);
    emit({ type: 'delta', data: { text: 'Said before the questions' } });
    emit(item('curation_request', { questions: [] }));
    if (isAnswered) {
      // The service has told them twice, the second time while it was told their answers.
      emit(item('curation_request', { questions: [] }));
      emit(item('history_request', { queries: [] }, { interactionId: 'i2' }));
      await vi.waitFor(() => expect(sent()).toMatchObject([{ interactionId: 'i2' }]));
    }
    server.on('POST', '/agent', () => (isAnswered ? 409 : accepted));
    const input = { type: 'curation_answers' as const, answers: [] };
    agent.continueInteraction({ sessionId: 's', interactionId: 'i1', messageId: 'card', input }, told.listener);
    await vi.waitFor(() => expect(sent().at(-1)).toMatchObject({ interactionId: 'i1', taskId: 'task_1' }));
    emit({ ...answer({ displayText: 'Done.' }), sequence: 9 });
    emit({ type: 'completed', sequence: 10 });
    expect(await told.outcome()).toMatchObject({ status: 'completed', text: 'Done.' });
    expect(told.texts).toEqual([]);
  });
});

it('leaves the stream only where it was entered', async () => {
  const opening = gate();
  stream.connect.mockReturnValueOnce(opening.passed).mockRejectedValueOnce(new Error('No host.'));
  const listener = { resume: () => null, onKnown: () => {} };
  const enter = () => agent.enterEditor({ localProjectId: 'p', pluginType: 'code.godot' }, listener);
  const entered = enter();
  const left = agent.leaveEditor();
  const refused = enter();
  await vi.waitFor(() => expect(stream.connect).toHaveBeenCalledTimes(1));
  expect(stream.disconnect).not.toHaveBeenCalled();
  opening.open();
  await Promise.all([entered, left, expect(refused).rejects.toThrow('No host.')]);
  expect(stream.disconnect).toHaveBeenCalledTimes(1);
});
