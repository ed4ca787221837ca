/*
 * Holds the texts of a project's overview: recent WorkChannels and assets, the readiness for
 * export, and where the project is stored.
 */
import type { TextRows } from './rows';

/**
 * The three stat rows repeat the readiness texts of the exports group, and nothingInProgress
 * repeats the one in home, so a new French wording must be made in both places. noAssetsDesc ties
 * the asset list to outputs that the user keeps. locationNote names the hidden folder literally in
 * all three languages, so it has to change along with the folder's real name.
 */
export const overview = {
  nothingInProgress: ['Nothing in progress', '진행 중인 작업이 없습니다', 'Rien en cours'],
  startHint: [
    'Start a WorkChannel to see it here.',
    '워크채널을 시작하면 여기에 표시됩니다.',
    'Démarrez un canal de travail pour le voir ici.',
  ],
  recentWorkChannels: ['Recent WorkChannels', '최근 워크채널', 'Canaux de travail récents'],
  exportReadiness: ['Export readiness', '내보내기 준비 상태', 'État de préparation à l’export'],
  provisional: ['Provisional', '임시', 'Provisoire'],
  statReady: ['Ready', '준비 완료', 'Prêt'],
  statInProgress: ['In progress', '진행 중', 'En cours'],
  statNoOutputs: ['No outputs', '결과물 없음', 'Aucun résultat'],
  recentAssets: ['Recent assets', '최근 에셋', 'Ressources récentes'],
  noAssets: ['No assets yet', '아직 에셋이 없습니다', 'Aucune ressource pour le moment'],
  noAssetsDesc: [
    'Outputs that you keep appear here.',
    '유지한 결과물이 여기에 표시됩니다.',
    'Les résultats que vous conservez apparaissent ici.',
  ],
  projectLocation: ['Project location', '프로젝트 위치', 'Emplacement du projet'],
  managedLocally: ['Stored on this device', '이 기기에 저장됨', 'Stocké sur cet appareil'],
  locationNote: [
    'The records of this project are kept in a hidden .quorvel folder inside it.',
    '프로젝트 기록은 프로젝트 폴더 안의 숨겨진 .quorvel 폴더에 보관됩니다.',
    'Les données de ce projet sont conservées dans un dossier .quorvel masqué à l’intérieur de celui-ci.',
  ],
} as const satisfies TextRows;
