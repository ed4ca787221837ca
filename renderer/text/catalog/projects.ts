/*
 * Texts for the list of projects, local and on the server: loading, searching, sorting and
 * filtering, the empty list, and importing or deleting a cloud project. A good part of them
 * explains a project in trouble, such as a folder that has gone or an import that was not cleaned
 * up. Those come as a short label with a longer hint, though disconnectUnsettledHint has no label
 * of its own in this group.
 */
import type { TextRows } from './rows';

/**
 * Placeholders are matched by name, so {{name}} and {{file}} must be spelled alike in all three
 * columns, while their place in the sentence may differ. The English of cloud, importCloudProject
 * and cloudLoadFailed is a key in frCaOverrides: for fr-CA, "Import cloud project {{name}}" gives
 * "Importer le projet infonuagique {{name}}", and for fr-FR it gives the French written here.
 * Change such an English text in both places, or Canada falls back to "cloud". The eyebrow row
 * repeats the "Workspace" row of recents and starred, and one French text answers for all three.
 */
export const projects = {
  local: ['Local', '로컬', 'Local'],
  cloud: ['Cloud', '클라우드', 'Cloud'],
  recovery: ['Recovery needed', '복구 필요', 'Récupération requise'],
  recoveryHint: [
    'An earlier import could not be cleaned up',
    '이전 가져오기를 정리하지 못했습니다',
    'Une importation précédente n’a pas pu être nettoyée',
  ],
  retryCleanup: ['Retry cleanup', '정리 다시 시도', 'Réessayer le nettoyage'],
  deleteCloud: ['Delete server project', '서버 프로젝트 삭제', 'Supprimer le projet du serveur'],
  deleteCloudConfirm: [
    'Delete {{name}} from the server? This also removes its server history. Local folders are not deleted.',
    '서버에서 {{name}} 프로젝트를 삭제할까요? 서버 히스토리도 함께 삭제됩니다. 로컬 폴더는 삭제되지 않습니다.',
    'Supprimer {{name}} du serveur ? Son historique sur le serveur sera également supprimé. Les dossiers locaux ne sont pas supprimés.',
  ],
  setAside: [
    'Some entries could not be read and are missing here. They are kept in {{file}}.',
    '일부 항목을 읽을 수 없어 여기에 표시되지 않습니다. 원본은 {{file}} 파일에 보관되어 있습니다.',
    'Certaines entrées illisibles n’apparaissent pas ici. Elles sont conservées dans {{file}}.',
  ],
  folderMissing: ['Folder not found', '폴더를 찾을 수 없음', 'Dossier introuvable'],
  folderMissingHint: [
    'It was moved or deleted, or its disk is missing',
    '폴더가 이동 또는 삭제되었거나 디스크가 없습니다',
    'Il a été déplacé ou supprimé, ou son disque manque',
  ],
  disconnectUnsettledHint: [
    'An interrupted disconnect could not be undone',
    '중단된 연결 해제를 되돌리지 못했습니다',
    'Une dissociation interrompue n’a pas pu être annulée',
  ],
  removeFromList: ['Remove from the list', '목록에서 제거', 'Retirer de la liste'],
  cloudHint: ['Choose a folder to import', '가져올 폴더를 선택하세요', 'Choisissez un dossier pour l’importation'],
  importCloudProject: [
    'Import cloud project {{name}}',
    '클라우드 프로젝트 {{name}} 가져오기',
    'Importer le projet cloud {{name}}',
  ],
  loadFailed: ['Could not load projects.', '프로젝트를 불러오지 못했습니다.', 'Impossible de charger les projets.'],
  cloudLoadFailed: [
    'Could not load cloud projects.',
    '클라우드 프로젝트를 불러오지 못했습니다.',
    'Impossible de charger les projets cloud.',
  ],
  retry: ['Retry', '다시 시도', 'Réessayer'],
  eyebrow: ['Workspace', '작업 공간', 'Espace de travail'],
  title: ['Projects', '프로젝트', 'Projets'],
  subtitle: [
    'All your game projects in one place.',
    '모든 게임 프로젝트를 한곳에서 확인하세요.',
    'Tous vos projets de jeu au même endroit.',
  ],
  importFromWeb: ['Import from web', '웹에서 가져오기', 'Importer depuis le web'],
  empty: ['No projects yet', '아직 프로젝트가 없습니다', 'Aucun projet pour le moment'],
  emptyDesc: [
    'Create a project to start producing assets.',
    '프로젝트를 만들어 에셋 제작을 시작하세요.',
    'Créez un projet pour commencer à produire des ressources.',
  ],
  sortAria: ['Sort projects', '프로젝트 정렬', 'Trier les projets'],
  searchPlaceholder: ['Search projects…', '프로젝트 검색…', 'Rechercher un projet…'],
  searchAria: ['Search projects', '프로젝트 검색', 'Rechercher des projets'],
  noMatch: ['No projects match', '일치하는 프로젝트가 없습니다', 'Aucun projet correspondant'],
  statusFilterAria: ['Filter projects by status', '상태별 프로젝트 필터', 'Filtrer les projets par statut'],
} as const satisfies TextRows;
