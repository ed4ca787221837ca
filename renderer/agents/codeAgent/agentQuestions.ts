// Answers what the agent asks the application in the middle of a turn.
import type { AgentContinueRequest } from './agentRequests';
import { type DeliverCodeFile, needsFileDelivery, type SourceResolver } from './codeQueries';
import type { CodeRequestItem, HistoryRequestItem } from './responseItems';

export async function answerQuestions(
  { responseType, queries }: CodeRequestItem | HistoryRequestItem,
  resolver: SourceResolver,
  deliver: DeliverCodeFile,
): Promise<AgentContinueRequest['input']> {
  if (responseType === 'history_request') {
    return { type: 'history_data', results: await resolver.resolveHistoryQueries(queries) };
  }
  const results = await resolver.resolveCodeQueries(queries, queries.some(needsFileDelivery) ? deliver : undefined);
  return { type: 'code_data', results };
}
