// @vitest-environment node
import { describe, expect, it } from 'vitest';
import type { ConversationBlock } from '../../agents/sessions/chatSession';
import { emptyCodeGraph } from '../graph/assembleCodeGraph';
import { AgentContextBuilder } from './agentContextBuilder';
import { RollingSummaryPlanner } from './rollingSummaryPlanner';

const turn = (number: number) => ({
  userMessageId: `u${number}`,
  userText: `Question ${number}`,
  assistantMessageId: `a${number}`,
  assistantText: `Answer ${number}`,
  assistantSummary: `Summary ${number}`,
});
const blocksTo = (count: number): ConversationBlock[] =>
  Array.from({ length: count }, (_, index) => ({
    ...turn(index + 1),
    blockId: `block_a${index + 1}`,
    status: 'completed',
  }));

describe('AgentContextBuilder', () => {
  const builder = new AgentContextBuilder();

  it('sends the last five exchanges, with the summary of the older ones', () => {
    const codeGraph = { ...emptyCodeGraph(true), graphVersion: 7 };
    const summary = { revision: 2, coveredThroughBlockId: 'block_a1', snapshot: { goal: 'jump' } };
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
    expect(builder.build({ codeGraph, blocks: [] }).manifest).toMatchObject({
      summary: { revision: 0 },
      recentMessages: {},
    });
  });

  it('finds earlier exchanges by their texts', () => {
    const queries = [
      { queryId: 'all' },
      { queryId: 'one', query: ' ANSWER 21 ' },
      { queryId: 'none', query: 'summary' },
    ];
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

const ids = { requestId: 'r', localProjectId: 'p', sessionId: 's1' };

it.each([
  [16, undefined, [1, 10]],
  [16, 'block_a10', [11, 11]],
  [16, 'block_unknown', [1, 10]],
  [5, undefined, null],
  [16, 'block_a14', null],
])('the summary of %i exchanges, covered through %s, takes %j', (count, coveredThroughBlockId, expected) => {
  const summary = { revision: 1, coveredThroughBlockId, snapshot: {} };
  const request = new RollingSummaryPlanner().planSummary({ ...ids, blocks: blocksTo(count), summary });
  const taken = request?.legacyBlocks.map(({ blockId }) => Number(blockId.replace('block_a', '')));
  expect(taken ? [taken[0], taken.at(-1)] : null).toEqual(expected);
});
