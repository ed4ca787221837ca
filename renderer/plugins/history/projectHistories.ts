import { AccountPlaces } from '../../core/accountPlaces';
import type { ApiClient } from '../../core/api/apiClient';
import type { ProjectHistoryQuery } from '../../core/api/apiRoutes';
import { historyBindingsStore } from '../historyBindingsStore';
import { type HistoryPage, MOST_PROJECTS, pageSizeFor, ServerHistory, type ServerMessage } from './serverHistory';

interface ProjectCategory {
  remoteProjectId: number;
  /** As the server calls it. */
  category: string;
}

/** What the server keeps of whole projects, a history for each category. `readPage` says what is remembered of it. */
export const projectHistories = <Message extends ServerMessage>(
  api: ApiClient,
  readPage: (
    remoteProjectId: number,
    query: ProjectHistoryQuery & { category: string },
  ) => Promise<HistoryPage<Message, string>>,
) =>
  new AccountPlaces<ProjectCategory, ServerHistory<Message, string>>(
    ({ remoteProjectId, category }) => `${remoteProjectId}:${category}`,
    ({ remoteProjectId, category }) =>
      new ServerHistory({
        api,
        version: () => historyBindingsStore.getState().revision,
        onSurprise: () => historyBindingsStore.getState().invalidate(),
        readPage: (cursor, missing) => readPage(remoteProjectId, { category, cursor, limit: pageSizeFor(missing) }),
      }),
    { groupOf: ({ remoteProjectId }) => String(remoteProjectId), most: MOST_PROJECTS },
  );
