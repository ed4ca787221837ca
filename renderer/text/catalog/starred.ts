/*
 * Texts for the list of starred projects, including its loading and empty states.
 */
import type { TextRows } from './rows';

/**
 * count needs no _one and _other pair because its wording fits any number: "1 starred" and "5
 * starred", or "Favoris : 1" and "Favoris : 5".
 */
export const starred = {
  eyebrow: ['Workspace', '작업 공간', 'Espace de travail'],
  title: ['Starred', '즐겨찾기', 'Favoris'],
  subtitle: [
    'The projects you keep close at hand.',
    '자주 여는 프로젝트를 모아 두었습니다.',
    'Les projets que vous gardez à portée de main.',
  ],
  loading: ['Loading starred projects…', '즐겨찾기 프로젝트를 불러오는 중…', 'Chargement des projets favoris…'],
  empty: ['No starred projects yet', '아직 즐겨찾기한 프로젝트가 없습니다', 'Aucun projet favori pour le moment'],
  emptyDesc: [
    'Add a project to Starred to see it here.',
    '프로젝트를 즐겨찾기에 추가하면 여기에 표시됩니다.',
    'Ajoutez un projet aux favoris pour le voir ici.',
  ],
  count: ['{{count}} starred', '즐겨찾기 {{count}}개', 'Favoris : {{count}}'],
  sortAria: ['Sort starred projects', '즐겨찾기 프로젝트 정렬', 'Trier les projets favoris'],
} as const satisfies TextRows;
