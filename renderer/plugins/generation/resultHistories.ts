import { AccountPlaces } from '../../core/accountPlaces';
import type { ApiClient } from '../../core/api/apiClient';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { MOST_PROJECTS, pageSizeFor, ServerHistory } from '../history/serverHistory';
import { bindingsRevision, historyBindingsStore } from '../historyBindingsStore';
import { holdsQuestion, isResult, messageIdOf, readChannelPage } from './channelHistory';
import { historyEntryOf } from './mediaOutputs';
import type { WorkChannelHistoryMessage } from './serviceReplies';

interface Place {
  projectId: string;
  pluginType: string;
  workChannelId: number;
}

interface AnsweredRequest {
  id: number;
  status: string;
  createdAt: string;
  /** null without a result. */
  entry: MediaHistoryEntry | null;
}

/** What the server keeps of each plugin's work. Of projects that nobody visits any more, only the busy ones stay known. */
export const resultHistories = (api: ApiClient, isBusy: (projectId: string) => boolean) =>
  new AccountPlaces<Place, ServerHistory<AnsweredRequest, number>>(
    ({ pluginType, workChannelId }) => `${pluginType}:${workChannelId}`,
    ({ pluginType, workChannelId }) => {
      const read = (message: WorkChannelHistoryMessage): AnsweredRequest[] => {
        const { role, createdAt } = message;
        // The answer may come in its place.
        const status = holdsQuestion(message) ? 'pending' : message.status;
        const id = messageIdOf(message);
        // What was said on the way stands under the number of the result, and would hide it.
        if (id == null || role !== 'assistant' || (status === 'completed' && !isResult(message))) return [];
        return [{ id, status, createdAt, entry: historyEntryOf(pluginType, message) }];
      };
      return new ServerHistory({
        api,
        workChannelId,
        version: () => bindingsRevision([workChannelId]),
        onSurprise: () => historyBindingsStore.getState().invalidate(workChannelId),
        readPage: async (cursor, missing) => {
          const { items, ...page } = await readChannelPage(api, workChannelId, cursor, pageSizeFor(missing));
          return { ...page, messages: items.flatMap(read), hasNext: page.hasNext !== false && items.length > 0 };
        },
      });
    },
    { groupOf: ({ projectId }) => projectId, most: MOST_PROJECTS, isBusy: ({ projectId }) => isBusy(projectId) },
  );
