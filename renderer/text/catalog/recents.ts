/*
 * Texts for the list of recent work, from loading and the empty list to searching, sorting and
 * filtering by category.
 */
import type { TextRows } from './rows';

/**
 * channelCount_one and channelCount_other exist in projectCard too, with "channel" in place of
 * "WorkChannel". The keys don't clash because each group is its own level in the tree, but a
 * change of wording in one does not reach the other.
 */
export const recents = {
  eyebrow: ['Workspace', '작업 공간', 'Espace de travail'],
  title: ['Recents', '최근 항목', 'Récents'],
  subtitle: ['Pick up where you left off.', '하던 작업을 이어서 진행하세요.', 'Reprenez là où vous vous étiez arrêté.'],
  loading: ['Loading recent work…', '최근 작업을 불러오는 중…', 'Chargement du travail récent…'],
  empty: ['No recent work yet', '아직 최근 작업이 없습니다', 'Aucun travail récent pour le moment'],
  emptyDesc: [
    'Open a project and start a WorkChannel to see it here.',
    '프로젝트를 열고 워크채널을 시작하면 여기에 표시됩니다.',
    'Ouvrez un projet et démarrez un canal de travail pour le voir ici.',
  ],
  channelCount_one: ['{{count}} WorkChannel', '워크채널 {{count}}개', '{{count}} canal de travail'],
  channelCount_other: ['{{count}} WorkChannels', '워크채널 {{count}}개', '{{count}} canaux de travail'],
  sortAria: ['Sort recent work', '최근 작업 정렬', 'Trier le travail récent'],
  searchPlaceholder: ['Search recent work…', '최근 작업 검색…', 'Rechercher dans le travail récent…'],
  searchAria: ['Search recent work', '최근 작업 검색', 'Rechercher dans le travail récent'],
  noMatch: ['No recent work matches', '일치하는 최근 작업이 없습니다', 'Aucun travail récent correspondant'],
  categoryFilterAria: [
    'Filter recent work by category',
    '카테고리별 최근 작업 필터',
    'Filtrer le travail récent par catégorie',
  ],
} as const satisfies TextRows;
