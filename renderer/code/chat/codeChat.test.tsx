/*
 * Checks what the agent is given as context, when older exchanges are summed up, and how decisions
 * on a patch play out. Numbered exchanges serve as data, so expected ids follow from a count. The
 * builder and the planner are called directly, while the two hooks run in small harnesses that
 * keep the sessions in real React state: a call changes that state, and the test then reads the
 * latest render. Requests to the agent and to the project are replaced by functions that the tests
 * control.
 */
import { act, renderHook } from '@testing-library/react';
import { useRef, useState } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { AgentPatch, PatchChange } from '../../agents/codeAgent/agentPatch';
import type { SummaryResult, UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import type { ChatEdit, ChatMessage } from '../../agents/sessions/chatMessage';
import type { ChatSession, ConversationBlock } from '../../agents/sessions/chatSession';
import { gate } from '../../core/testing/gate';
import { emptyCodeGraph } from '../graph/assembleCodeGraph';
import type { SourceBundle } from '../model/sourceBundle';
import { AgentContextBuilder } from './agentContextBuilder';
import { RollingSummaryPlanner } from './rollingSummaryPlanner';
import { useDecidePatchChange } from './useDecidePatchChange';
import { useRecordCompletedTurn } from './useRecordCompletedTurn';

const turn = (number: number) => ({
  userMessageId: `u${number}`,
  userText: `Question ${number}`,
  assistantMessageId: `a${number}`,
  assistantText: `Answer ${number}`,
  assistantSummary: `Summary ${number}`,
});
/**
 * Exchanges 1 to `count`, oldest first. The block id has to be `block_` plus the id of the
 * assistant's message, since recorded turns are later compared with these: turn 7, answered by
 * `a7`, must equal `block_a7`.
 */
const blocksTo = (count: number): ConversationBlock[] =>
  Array.from({ length: count }, (_, index) => ({
    ...turn(index + 1),
    blockId: `block_a${index + 1}`,
    status: 'completed',
  }));
const session: ChatSession = { id: 's1', title: 'Chat', createdAt: '', messages: [] };

beforeEach(() => {
  // Silences expected warnings, and lets a test check that one was given.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Vitest runs a function returned from `beforeEach` as cleanup after each test, so the spy on
  // the console never reaches the next one.
  return () => vi.restoreAllMocks();
});

describe('AgentContextBuilder', () => {
  const builder = new AgentContextBuilder();

  it('sends the last five exchanges, with the summary of the older ones', () => {
    const codeGraph = { ...emptyCodeGraph(true), graphVersion: 7 };
    const summary = { revision: 2, coveredThroughBlockId: 'block_a1', snapshot: { goal: 'jump' } };
    // Of seven exchanges the last five are 3 to 7, hence `block_a3` and `block_a7` in the
    // manifest.
    const { manifest, body } = builder.build({ codeGraph, blocks: blocksTo(7), summary });
    expect(manifest).toEqual({
      userProfile: { revision: 0 },
      codeGraph: { graphVersion: 7, truncated: true },
      summary: { revision: 2, coveredThroughBlockId: 'block_a1' },
      recentMessages: { firstBlockId: 'block_a3', lastBlockId: 'block_a7' },
    });
    expect(body).toMatchObject({ userProfile: {}, codeGraph, summary: { goal: 'jump' } });
    expect(body.recentMessages).toHaveLength(5);
    expect(body.recentMessages[0]).toEqual({
      blockId: 'block_a3',
      status: 'completed',
      user: { messageId: 'u3', text: 'Question 3' },
      assistant: { messageId: 'a3', resultType: 'answer', text: 'Answer 3', summary: 'Summary 3' },
    });
    // A new chat has neither exchanges nor a summary; revision 0 stands for the missing summary.
    expect(builder.build({ codeGraph, blocks: [] }).manifest).toMatchObject({
      summary: { revision: 0 },
      recentMessages: {},
    });
  });

  it('finds earlier exchanges by their texts', () => {
    // A query without text takes the latest exchanges. The second one matches only if case and
    // outer spaces are ignored. The third finds nothing although each exchange has a `Summary n`,
    // because summaries are not searched.
    const queries = [
      { queryId: 'all' },
      { queryId: 'one', query: ' ANSWER 21 ' },
      { queryId: 'none', query: 'summary' },
    ];
    // Of 25 exchanges the latest 20 are expected, so the first is 25 - 20 + 1 = 6.
    const [all, one, none] = builder.resolveHistory(queries, blocksTo(25));
    expect(all).toMatchObject({
      status: 'ok',
      totalMatches: 20,
      truncated: false,
      blocks: { 0: { blockId: 'block_a6' } },
    });
    expect(one?.blocks).toEqual([
      {
        blockId: 'block_a21',
        user: { messageId: 'u21', text: 'Question 21' },
        assistant: { messageId: 'a21', text: 'Answer 21' },
      },
    ]);
    expect(none).toEqual({ queryId: 'none', status: 'not_found', blocks: [], totalMatches: 0, truncated: false });
  });
});

describe('the rolling summary', () => {
  const ids = { requestId: 'r', localProjectId: 'p', sessionId: 's1' };

  // The last five exchanges stay out of the summary, and one request takes at most ten. Of 16, the
  // older ones are 1 to 11: the first request takes 1 to 10, the next only 11. An unknown position
  // starts again at 1. Nothing is requested when no older exchange exists, or when the summary
  // already reaches past them, as with 14.
  it.each([
    [16, undefined, [1, 10]],
    [16, 'block_a10', [11, 11]],
    [16, 'block_unknown', [1, 10]],
    [5, undefined, null],
    [16, 'block_a14', null],
  ])('of %i exchanges, covered through %s, takes %j', (count, coveredThroughBlockId, expected) => {
    const summary = { revision: 1, coveredThroughBlockId, snapshot: {} };
    const request = new RollingSummaryPlanner().planSummary({ ...ids, blocks: blocksTo(count), summary });
    // Turns `block_a11` back into 11, so that the first and last number describe the range;
    // without a request it stays undefined and is compared as null.
    const taken = request?.legacyBlocks.map(({ blockId }) => Number(blockId.replace('block_a', '')));
    expect(taken ? [taken[0], taken.at(-1)] : null).toEqual(expected);
  });

  function chat(summarize: UnifiedAgent['summarize']) {
    return renderHook(() => {
      const [sessions, setSessions] = useState<ChatSession[]>([{ ...session, conversationBlocks: blocksTo(5) }]);
      const options = { unifiedAgent: { summarize }, localProjectId: 'p', nextId: () => 'id', setSessions };
      return { sessions, setSessions, record: useRecordCompletedTurn(options) };
    }).result;
  }

  it('replaces the one that it was built on, one request at a time', async () => {
    // Holds the agent's answer back, so that another turn can be completed while the first request
    // is still under way.
    const answer = gate<SummaryResult>();
    // Each request gets the same promise. Once the gate is open, later requests are answered with
    // the same result, still based on revision 0.
    const summarize = vi.fn<UnifiedAgent['summarize']>(() => answer.passed);
    const result = chat(summarize);
    const record = (number: number) =>
      result.current.record({ sessionId: 's1', blocks: blocksTo(number - 1), ...turn(number) });
    await act(async () => {
      const first = record(6);
      // This returns while the first answer is still held back. If the second turn waited for that
      // request, the test would hang here, as the gate opens only afterwards.
      await record(7);
      answer.open({ baseRevision: 0, revision: 1, snapshot: { a: 1 } });
      await first;
    });
    expect(summarize).toHaveBeenCalledTimes(1);
    expect(summarize.mock.lastCall?.[0]).toMatchObject({ requestId: 'req-summary-id', baseSummary: { revision: 0 } });
    const [after] = result.current.sessions;
    expect(after?.summary).toEqual({ revision: 1, snapshot: { a: 1 } });
    // Turn 7 is kept too, although it led to no request of its own.
    expect(after?.conversationBlocks).toEqual(blocksTo(7));

    // Built on revision 0, which is no longer the current one.
    await act(() => record(8));
    expect(result.current.sessions[0]).toMatchObject({ summary: { revision: 1 } });
    // A failed request must not fail the turn: `record` still resolves, and only the warning tells
    // of it.
    summarize.mockRejectedValue(new Error('offline'));
    await act(() => record(9));
    expect(console.warn).toHaveBeenCalledWith('Could not update the local rolling summary.', expect.any(Error));
  });
});

describe('decisions on a patch', () => {
  const change = (path: string): PatchChange => ({
    path,
    operation: 'update',
    reason: '',
    unifiedDiff: `diff of ${path}`,
  });
  const edits: ChatEdit[] = [{ fileId: '/game/a.gd', path: 'a.gd', action: 'edited' }];

  function chat(applyPatch: SourceBundle['applyPatch'], changes = ['a.gd', 'b.gd', 'c.gd'].map(change)) {
    const patch: AgentPatch = { baseGraphVersion: 4, changes, validation: [] };
    // The message holds the changes twice: `changes` collects the decisions, while `patch` remains
    // what the agent proposed.
    const approval: ChatMessage = {
      ...{ id: 'm1', role: 'assistant', kind: 'patchApproval', text: '', patchSequence: 1 },
      changes,
      patch,
    };
    // Holds an id while the session is occupied; the release function empties it. An empty list at
    // the end shows that nothing stayed occupied, also after a failure.
    const occupied: string[] = [];
    const { result } = renderHook(() => {
      const [sessions, setSessions] = useState<ChatSession[]>([{ ...session, messages: [approval] }]);
      const latestRef = useRef(sessions);
      // Renewed on each render, so that a decision builds on the ones before it and not on the
      // first state.
      latestRef.current = sessions;
      // Reloading the tree fails in all these tests, yet the first one expects its changes to
      // count as applied: a failed reload must not turn them into conflicts.
      const decide = useDecidePatchChange({
        enabled: true,
        activeSessionId: 's1',
        bundle: { applyPatch, reloadTree: async () => Promise.reject(new Error('gone')) },
        latestRef,
        changeSessions: setSessions,
        saveChats: async () => {},
        occupy: (id) => {
          occupied.push(id);
          return () => occupied.splice(0);
        },
        appendTo: (_, added) =>
          setSessions(([first = session]) => [{ ...first, messages: [...first.messages, ...added] }]),
        nextId: () => 'm2',
      });
      return { messages: sessions[0]?.messages ?? [], decide };
    });
    return {
      decide: (index: number, approved: boolean) => act(() => result.current.decide('m1', index, approved)),
      decisions: () => {
        const [message] = result.current.messages;
        // Joins decision and reason with a space, so an empty reason leaves a trailing one, as in
        // `approved `.
        return (
          message?.kind === 'patchApproval' &&
          message.changes.map(({ decision, reason }) => [decision, reason].join(' '))
        );
      },
      later: () => result.current.messages.slice(1),
      occupied,
    };
  }

  it('applies the approved changes together, after the last decision', async () => {
    const applyPatch = vi.fn<SourceBundle['applyPatch']>(async () => edits);
    const { decide, decisions, later, occupied } = chat(applyPatch);
    await decide(0, true);
    await decide(1, false);
    // The second decision on `b.gd` has no effect; it stays rejected.
    await decide(1, true);
    expect(applyPatch).not.toHaveBeenCalled();
    await decide(2, true);
    // Repeating the last decision must not apply the patch again.
    await decide(2, true);
    expect(applyPatch.mock.calls).toEqual([
      [{ baseGraphVersion: 4, changes: [change('a.gd'), change('c.gd')], validation: [] }],
    ]);
    expect(decisions()).toEqual(['approved ', 'rejected ', 'approved ']);
    expect(later()).toEqual([{ id: 'm2', role: 'assistant', kind: 'edits', text: 'Changes applied:', edits }]);
    expect(occupied).toEqual([]);
  });

  it('says why the approved changes could not be made', async () => {
    // The spaces around the message are there to show that the reason is trimmed.
    const { decide, decisions, later, occupied } = chat(() => Promise.reject(new Error(' The project changed. ')));
    for (const [index, approved] of [true, false, true].entries()) await decide(index, approved);
    // Both approved changes become conflicts, as they are applied together or not at all; the
    // rejected one keeps its decision.
    expect(decisions()).toEqual(['conflict The project changed.', 'rejected ', 'conflict The project changed.']);
    expect([later(), occupied]).toEqual([[], []]);
  });

  it('applies nothing when all are rejected, or when a diff is missing', async () => {
    const applyPatch = vi.fn<SourceBundle['applyPatch']>();
    const rejected = chat(applyPatch, [change('a.gd')]);
    await rejected.decide(0, false);
    expect([rejected.decisions(), rejected.later()]).toEqual([['rejected '], []]);
    // One missing diff holds back the whole patch, so `a.gd` ends as a conflict too, although its
    // own diff is there.
    const incomplete = chat(applyPatch, [change('a.gd'), { ...change('b.gd'), unifiedDiff: undefined }]);
    for (const index of [0, 1]) await incomplete.decide(index, true);
    expect(incomplete.decisions()).toEqual(['conflict ', 'conflict ']);
    expect(applyPatch).not.toHaveBeenCalled();
  });
});
