// Answers what the agent asks the application in the middle of a turn.
import type { AgentContinueRequest } from './agentRequests';
import {
  type DeliverCodeFile,
  emptyCodeQueryResult,
  needsFileDelivery,
  notFoundHistoryResult,
  type SourceResolver,
} from './codeQueries';
import type { CodeRequestItem, HistoryRequestItem } from './responseItems';

/** Without anybody who knows the files, the agent gets to hear that there are none. */
export async function answerQuestions(
  item: CodeRequestItem | HistoryRequestItem,
  resolver: SourceResolver | null,
  deliver: DeliverCodeFile,
): Promise<AgentContinueRequest['input']> {
  if (item.responseType === 'history_request') {
    const { queries } = item;
    const results = resolver
      ? await resolver.resolveHistoryQueries(queries)
      : queries.map(({ queryId }) => notFoundHistoryResult(queryId));
    return { type: 'history_data', results };
  }
  const { queries } = item;
  const results = resolver
    ? await resolver.resolveCodeQueries(queries, queries.some(needsFileDelivery) ? deliver : undefined)
    : queries.map(({ queryId }) => emptyCodeQueryResult(queryId));
  return { type: 'code_data', results };
}
