/*
 * Texts for a project's settings: its name and save state, the defaults for new outputs, and the
 * part for unlinking or deleting it. The English column is also the lookup key under which
 * compile/french.ts finds the French, so its wording is more than display text.
 */
import type { TextRows } from './rows';

/**
 * dangerHint has a Canadian form in frCaOverrides, filed under the complete English text. If one
 * character changes here and not there, no error is raised: the lookup finds nothing and Canada
 * gets this row's French, with "carte cloud" in place of "carte infonuagique". unsavedChanges has
 * the same English as a row in spriteEditor, and the dictionary keeps one French per English text,
 * so both rows must carry the same French.
 */
export const projectSettings = {
  title: ['Project settings', '프로젝트 설정', 'Paramètres du projet'],
  hint: [
    'Manage project details and result storage.',
    '프로젝트 정보와 결과 저장 방식을 관리합니다.',
    'Gérez les informations du projet et l’enregistrement des résultats.',
  ],
  nameLabel: ['Project name', '프로젝트 이름', 'Nom du projet'],
  unsavedChanges: ['Unsaved changes', '저장하지 않은 변경 사항', 'Modifications non enregistrées'],
  upToDate: ['All changes are saved', '모든 변경 사항이 저장되었습니다', 'Toutes les modifications sont enregistrées'],
  saveChanges: ['Save changes', '변경 사항 저장', 'Enregistrer les modifications'],
  advanced: ['Advanced', '고급', 'Avancé'],
  advancedHint: [
    'Defaults for new outputs of this project.',
    '이 프로젝트의 새 결과물에 적용되는 기본값입니다.',
    'Valeurs par défaut des nouveaux résultats de ce projet.',
  ],
  autoSaveDesc: [
    'Save completed results into the project folder. History is always kept.',
    '완료된 결과 파일을 프로젝트 폴더에 저장합니다. 기록은 항상 유지됩니다.',
    'Enregistrez les résultats terminés dans le dossier du projet. L’historique est toujours conservé.',
  ],
  defaultExportAdapter: ['Default export format', '기본 내보내기 형식', 'Format d’export par défaut'],
  schemaVersion: ['Schema version', '스키마 버전', 'Version du schéma'],
  dangerZone: ['Danger zone', '위험 구역', 'Zone de danger'],
  dangerHint: [
    'Remove the app registration and server links while keeping the files. You can then delete the server project from its cloud card in Projects.',
    '파일은 그대로 두고 앱 등록과 서버 연결을 제거합니다. 그런 다음 프로젝트 화면의 클라우드 카드에서 서버 프로젝트를 삭제할 수 있습니다.',
    'Retirez l’inscription dans l’application et les liens avec le serveur tout en conservant les fichiers. Vous pourrez ensuite supprimer le projet du serveur depuis sa carte cloud dans Projets.',
  ],
  deleteThisProject: ['Delete this project', '이 프로젝트 삭제', 'Supprimer ce projet'],
  deleteDesc: [
    'The project and everything in it will be deleted.',
    '프로젝트와 그 안의 모든 내용이 삭제됩니다.',
    'Le projet et tout son contenu seront supprimés.',
  ],
  deleteProject: ['Delete project', '프로젝트 삭제', 'Supprimer le projet'],
  saveFailed: [
    'Could not save the project settings.',
    '프로젝트 설정을 저장하지 못했습니다.',
    'Impossible d’enregistrer les paramètres du projet.',
  ],
} as const satisfies TextRows;
