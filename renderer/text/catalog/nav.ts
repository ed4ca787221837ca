/*
 * Holds the labels of the main navigation and its sidebar controls.
 */
import type { TextRows } from './rows';

/**
 * comingLater wraps a label that is already translated: Library gives Library (coming later).
 * Exports and Projects recur as titles in other groups, where their French has to stay the same.
 */
export const nav = {
  home: ['Home', '홈', 'Accueil'],
  recents: ['Recents', '최근 항목', 'Récents'],
  projects: ['Projects', '프로젝트', 'Projets'],
  starred: ['Starred', '즐겨찾기', 'Favoris'],
  library: ['Library', '라이브러리', 'Bibliothèque'],
  exports: ['Exports', '내보내기', 'Exports'],
  queue: ['Queue', '작업 현황', 'File d’attente'],
  settings: ['Settings', '설정', 'Paramètres'],
  skipToContent: ['Skip to the content', '본문으로 건너뛰기', 'Aller au contenu'],
  expandSidebar: ['Expand sidebar', '사이드바 펼치기', 'Développer la barre latérale'],
  collapseSidebar: ['Collapse sidebar', '사이드바 접기', 'Réduire la barre latérale'],
  comingLater: ['{{label}} (coming later)', '{{label}} (출시 예정)', '{{label}} (à venir)'],
} as const satisfies TextRows;
