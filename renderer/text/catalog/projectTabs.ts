/*
 * Labels for the tabs of a project, one short text per tab.
 */
import type { TextRows } from './rows';

/**
 * "Settings" is also the title in settings.ts, so both rows need the same French.
 */
export const projectTabs = {
  overview: ['Overview', '개요', 'Vue d’ensemble'],
  workchannels: ['WorkChannels', '워크채널', 'Canaux de travail'],
  folders: ['Folders', '폴더', 'Dossiers'],
  queue: ['Queue', '작업 현황', 'File d’attente'],
  settings: ['Settings', '설정', 'Paramètres'],
} as const satisfies TextRows;
