/*
 * Holds the texts of the form that creates a project, from its name, description and categories to
 * its storage, location and automatic saving. The remaining rows cover the create button, its busy
 * state and the two ways creation can fail.
 */
import type { TextRows } from './rows';

/**
 * The English autoSaveDesc stands in double quotes because it contains a straight apostrophe;
 * French must use the curved one, which the punctuation test enforces. createFailed is the general
 * failure, while serverCreateFailed names the server and asks for another try. New Project is also
 * a row of home and must keep the same French there. The text of autoSaveDesc promises that the
 * choice can be changed later in the project settings, so it depends on that setting staying
 * available.
 */
export const newProject = {
  title: ['New Project', '새 프로젝트', 'Nouveau projet'],
  subtitle: [
    'A project is the root of your asset production work.',
    '프로젝트는 에셋 제작 작업의 시작점입니다.',
    'Un projet est la base de votre travail de production de ressources.',
  ],
  create: ['Create Project', '프로젝트 만들기', 'Créer le projet'],
  creating: ['Creating…', '만드는 중…', 'Création…'],
  nameLabel: ['Project name', '프로젝트 이름', 'Nom du projet'],
  namePlaceholder: ['e.g. Skyforge', '예: Skyforge', 'p. ex. Skyforge'],
  descLabel: ['Description', '설명', 'Description'],
  descPlaceholder: ['What is this project about?', '어떤 프로젝트인가요?', 'De quoi parle ce projet ?'],
  categories: ['Categories', '카테고리', 'Catégories'],
  categoriesDesc: [
    'Choose what this project will produce.',
    '이 프로젝트에서 제작할 항목을 선택하세요.',
    'Choisissez ce que ce projet produira.',
  ],
  storage: ['Storage', '저장 위치', 'Stockage'],
  onDevice: ['On this device', '이 기기', 'Sur cet appareil'],
  onDeviceDesc: [
    'Everything is kept in a QUORVEL project folder on your disk.',
    '모든 항목이 디스크의 QUORVEL 프로젝트 폴더에 보관됩니다.',
    'Tout est conservé dans un dossier de projet QUORVEL sur votre disque.',
  ],
  location: ['Location', '위치', 'Emplacement'],
  locationPlaceholder: ['Choose where to create it', '만들 위치를 선택하세요', 'Choisissez où le créer'],
  browse: ['Browse…', '찾아보기…', 'Parcourir…'],
  autoSave: [
    'Auto-save generation results',
    '생성 결과 자동 저장',
    'Enregistrer automatiquement les résultats générés',
  ],
  autoSaveDesc: [
    "Save completed results into each WorkChannel's folder automatically. You can change this later in project settings.",
    '완료된 결과를 각 워크채널 폴더에 자동으로 저장합니다. 나중에 프로젝트 설정에서 변경할 수 있습니다.',
    'Enregistrez automatiquement les résultats terminés dans le dossier de chaque canal de travail. Vous pourrez modifier ce choix dans les paramètres du projet.',
  ],
  createFailed: ['Could not create the project.', '프로젝트를 만들지 못했습니다.', 'Impossible de créer le projet.'],
  serverCreateFailed: [
    'Could not create the project on the server. Please try again.',
    '서버에 프로젝트를 만들지 못했습니다. 다시 시도해 주세요.',
    'Impossible de créer le projet sur le serveur. Veuillez réessayer.',
  ],
} as const satisfies TextRows;
