import { createRevisionStore } from '../model/revisionStores';

/** The histories of project plugins: each write bumps it. */
export const mediaHistoryRevisionStore = createRevisionStore();
