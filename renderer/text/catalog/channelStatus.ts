/*
 * Labels a channel's state as active, draft or archived.
 */
import type { TextRows } from './rows';

export const channelStatus = {
  active: ['Active', '활성', 'Actif'],
  draft: ['Draft', '초안', 'Brouillon'],
  archived: ['Archived', '보관됨', 'Archivé'],
} as const satisfies TextRows;
