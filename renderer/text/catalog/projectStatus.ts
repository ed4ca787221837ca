/*
 * Labels for whether a project is in use or archived.
 */
import type { TextRows } from './rows';

export const projectStatus = {
  active: ['Active', '활성', 'Actif'],
  archived: ['Archived', '보관됨', 'Archivé'],
} as const satisfies TextRows;
