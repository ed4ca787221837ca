/*
 * Holds the texts of the home screen: the welcome lines, the project list with its count, the work
 * in progress and the job figures.
 */
import type { TextRows } from './rows';

/**
 * projectCount exists only with the suffixes _one and _other, so callers pass home.projectCount
 * together with a count: 1 gives 1 project, 4 gives 4 projects. Removing projectCount_other would
 * make the key check on the screens fail. Active is shared with channelStatus and must have the
 * same French, Actif, in both, while the Korean may differ by context: 진행 중 here, 활성 there.
 */
export const home = {
  eyebrow: ['QUORVEL', 'QUORVEL', 'QUORVEL'],
  heroTitle: [
    'Every asset of your game, in one place',
    '게임의 모든 에셋을 한곳에서',
    'Toutes les ressources de votre jeu, au même endroit',
  ],
  heroSubtitle: [
    'Plan it, draw it, model it, score it and code it. Everything you make lands in your own project folder.',
    '기획하고, 그리고, 모델링하고, 음악을 입히고, 코딩하세요. 만든 결과물은 모두 내 프로젝트 폴더에 저장됩니다.',
    'Planifiez, dessinez, modélisez, sonorisez et codez. Tout ce que vous créez est enregistré dans votre dossier de projet.',
  ],
  newProject: ['New Project', '새 프로젝트', 'Nouveau projet'],
  openProjectFolder: ['Open project folder', '프로젝트 폴더 열기', 'Ouvrir un dossier de projet'],
  projectCount_one: ['{{count}} project', '프로젝트 {{count}}개', '{{count}} projet'],
  projectCount_other: ['{{count}} projects', '프로젝트 {{count}}개', '{{count}} projets'],
  projectsSection: ['Projects', '프로젝트', 'Projets'],
  projectsHint: [
    'Your most recently updated projects.',
    '최근에 업데이트한 프로젝트입니다.',
    'Vos projets mis à jour le plus récemment.',
  ],
  loadingProjects: ['Loading projects…', '프로젝트를 불러오는 중…', 'Chargement des projets…'],
  continueWorking: ['Continue working', '이어서 작업하기', 'Reprendre le travail'],
  nothingInProgress: ['Nothing in progress', '진행 중인 작업이 없습니다', 'Rien en cours'],
  startChannelHint: [
    'Open a project and start a WorkChannel.',
    '프로젝트를 열고 워크채널을 시작하세요.',
    'Ouvrez un projet et démarrez un canal de travail.',
  ],
  activeQueue: ['Active queue', '진행 중인 작업', 'File d’attente active'],
  allProjects: ['All projects', '모든 프로젝트', 'Tous les projets'],
  statActive: ['Active', '진행 중', 'Actif'],
  statRunning: ['Running', '실행 중', 'En cours'],
  statQueued: ['Queued', '대기', 'En attente'],
  statDone: ['Done', '완료', 'Terminé'],
  recentCompletion: ['Recently completed', '최근 완료', 'Terminé récemment'],
} as const satisfies TextRows;
