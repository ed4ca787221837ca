/*
 * Holds the texts for bringing a web project into the app: the explanation, the list of projects
 * with its loading, empty and failed states, and the labels of the import itself.
 */
import type { TextRows } from './rows';

/**
 * import, importing and imported follow one project through its import, with importFailed as the
 * other outcome; loadFailed concerns the list instead. rowMeta holds two numbers, which a single
 * plural suffix could not serve, so English writes folder(s) and French puts labels first: 2 and 5
 * give Dossiers : 2 · Canaux : 5.
 */
export const importProject = {
  title: ['Import from web', '웹에서 가져오기', 'Importer depuis le web'],
  subtitle: [
    'Bring a web project into the app — folders are created locally and channels keep their server history.',
    '웹 프로젝트를 앱으로 가져옵니다. 폴더는 로컬에 생성되고 채널의 서버 히스토리는 유지됩니다.',
    'Importez un projet web dans l’application : les dossiers sont créés localement et les canaux conservent leur historique sur le serveur.',
  ],
  pickHint: [
    'Pick a project, then choose where to create its folder.',
    '프로젝트를 고른 다음 폴더를 만들 위치를 선택하세요.',
    'Choisissez un projet, puis l’endroit où créer son dossier.',
  ],
  import: ['Import', '가져오기', 'Importer'],
  importing: ['Importing…', '가져오는 중…', 'Importation…'],
  imported: ['Imported', '가져옴', 'Importé'],
  loadFailed: [
    'Could not load your web projects. Are you signed in?',
    '웹 프로젝트를 불러오지 못했습니다. 로그인되어 있나요?',
    'Impossible de charger vos projets web. Êtes-vous connecté ?',
  ],
  importFailed: ['Import failed.', '가져오지 못했습니다.', 'Échec de l’importation.'],
  loadingAria: ['Loading web projects', '웹 프로젝트를 불러오는 중', 'Chargement des projets web'],
  loadingList: ['Loading your web projects…', '웹 프로젝트를 불러오는 중…', 'Chargement de vos projets web…'],
  emptyList: [
    'No projects on your web account yet.',
    '아직 웹 계정에 프로젝트가 없습니다.',
    'Aucun projet sur votre compte web pour le moment.',
  ],
  rowMeta: [
    '{{folders}} folder(s) · {{channels}} channel(s)',
    '폴더 {{folders}}개 · 채널 {{channels}}개',
    'Dossiers : {{folders}} · Canaux : {{channels}}',
  ],
} as const satisfies TextRows;
