// @vitest-environment node
import { describe, expect, it, vi } from 'vitest';
import { agentDebug, logAgentDebug } from './agentDebugLog';
import { AgentModelList } from './agentRequests';
import { normalizeAgentEvent } from './parseAgentEvent';
import { parseAgentPatch, parseResponseItem, settlementFromEventData } from './parseResponseItem';

describe('events', () => {
  it('are read in either spelling, and named by their frame where they have no name', () => {
    expect(
      normalizeAgentEvent({ request_id: 'a', requestId: 'b', task_id: 't', sequence: '1' }, 'delta', '5-1'),
    ).toEqual({
      eventId: '5-1',
      eventName: 'delta',
      operationType: null,
      operationId: null,
      requestId: 'b',
      taskId: 't',
      sequence: null,
      status: null,
      data: {},
    });
    const reset = { resume_from_event_id: '3-1' };
    expect(normalizeAgentEvent(reset, 'replay_reset', null)).toMatchObject({
      eventName: 'replay_reset',
      eventId: '3-1',
    });
    expect(normalizeAgentEvent({ type: 'other' }, 'delta', null)).toBeNull();
    expect(normalizeAgentEvent(['delta'], 'delta', null)).toBeNull();
  });

  it('carry pieces of a patch in the service’s own spelling first', () => {
    const delta = {
      delta_type: 'patch',
      patch_event: 'diff_delta',
      change_index: 0,
      changeIndex: 4,
      unified_diff_delta: '',
    };
    const read = (data: object) => normalizeAgentEvent({ type: 'delta', data }, null, null)?.patchDelta;
    expect(read(delta)).toEqual({ patchEvent: 'diff_delta', changeIndex: 0, unifiedDiffDelta: '' });
    expect(read({ ...delta, change_index: -1 })).toBeUndefined();
  });
});

describe('response items', () => {
  const read = (responseType: string, data: unknown, more: object = {}) =>
    parseResponseItem({ response_type: responseType, interaction_id: 'i', data, ...more });

  it('ask for code', () => {
    const queries = [
      { query_id: 'a', path: 'a.gd', query: '', max_results: 2, start_line: 4, delivery: 'mail' },
      { queryId: 'b', path: 'b.gd', delivery: 'file' },
      { queryId: 'c' },
    ];
    expect(read('code_request', { queries })).toEqual({
      responseType: 'code_request',
      interactionId: 'i',
      nextAction: 'wait_code_data',
      queries: [
        { queryId: 'a', path: 'a.gd', query: null, maxResults: 2, startLine: 4 },
        { queryId: 'b', path: 'b.gd', delivery: 'file' },
      ],
    });
  });

  it('ask the user, who need not answer what is not marked', () => {
    const questions = [
      {
        questionId: 'q',
        question: 'Which?',
        options: [{ id: 'a', label: 'A' }, { id: 'b' }],
        customInput: { id: 'own' },
      },
      { questionId: 'q2', question: '' },
    ];
    expect(read('curation_request', { questions })).toMatchObject({
      summary: '',
      questions: [{ questionId: 'q', question: 'Which?', options: [{ id: 'a', label: 'A' }], required: false }],
    });
  });

  it('are none without an id, a kind or data', () => {
    expect(read('code_request', {}, { interaction_id: '' })).toBeNull();
    expect(read('other', {})).toBeNull();
    expect(read('code_request', null)).toBeNull();
    expect(read('answer', {}, { responseId: 'r', answerKind: 'song' })).toBeNull();
  });
});

it('takes a patch whole or not at all', () => {
  const change = { path: 'a.gd', operation: 'modify', unified_diff: '--- a' };
  const patch = { base_graph_version: 3, changes: [change], validation: [] };
  expect(parseAgentPatch(patch)).toEqual({
    baseGraphVersion: 3,
    changes: [{ path: 'a.gd', operation: 'update', reason: '', unifiedDiff: '--- a' }],
    validation: [],
  });
  for (const spoilt of [
    { changes: [change, { ...change, operation: 'rename' }] },
    { changes: [{ ...change, unified_diff: '' }] },
    { validation: [{ kind: 'syntax' }] },
    { validation: undefined },
    { base_graph_version: 1.5 },
  ]) {
    expect(parseAgentPatch({ ...patch, ...spoilt })).toBeNull();
  }
});

it('believes a price only as the text that it is sent as', () => {
  const data = { openai_response_id: 'r', model: 'm', deducted_credit: '1.5' };
  expect(settlementFromEventData(data)).toEqual({ openaiResponseId: 'r', model: 'm', deductedCredit: '1.5' });
  expect(settlementFromEventData({ ...data, deducted_credit: 1.5 })).toBeNull();
});

it('refuses a model whose usual effort it does not know', () => {
  const model = { id: 'm', supportedReasoningEfforts: ['low'], defaultReasoningEffort: 'high' };
  expect(() => AgentModelList.parse({ models: [model] })).toThrow('The default reasoning effort must be supported.');
});

it('logs nothing unless asked to, and never a secret', () => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {});
  const detail: Record<string, unknown> = {
    Authorization: 'a',
    apiKey: 'b',
    'x-token': 'c',
    list: [{ id_token: 'd' }],
  };
  detail.self = detail;
  logAgentDebug('sent', detail);
  expect(info).not.toHaveBeenCalled();
  agentDebug.isOn = true;
  logAgentDebug('sent', detail);
  agentDebug.isOn = false;
  expect(info).toHaveBeenCalledExactlyOnceWith('[editor-agent] sent', {
    Authorization: '[REDACTED]',
    apiKey: '[REDACTED]',
    'x-token': 'c',
    list: [{ id_token: '[REDACTED]' }],
    self: '[Circular]',
  });
  info.mockRestore();
});
