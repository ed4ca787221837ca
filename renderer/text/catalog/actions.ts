/*
 * Supplies the texts of the menus and dialogs that delete, rename, move or disconnect projects and
 * WorkChannels. A row holds English, Korean and French in that order, and the position alone tells
 * the languages apart. The catalog index mounts the group under its own name, so the row move is
 * reached as actions.move.
 */
import type { TextRows } from './rows';

/**
 * The const assertion keeps the literal texts in the type while satisfies checks the shape.
 * Placeholders must have the same names in all three languages, though their place may differ:
 * Korean puts {{name}} first in unlinkLocalConfirm. Keep the strong and code tags in step by hand,
 * since the placeholder test compares only the names in braces. localFolderWarnPath differs from
 * localFolderWarn in needing a {{path}} value. Disconnecting promises that the files stay on disk,
 * while the folder warnings announce their deletion, so these texts must not be swapped.
 */
export const actions = {
  unlinkLocal: ['Disconnect local project', '로컬 프로젝트 연결 해제', 'Déconnecter le projet local'],
  unlinkLocalConfirm: [
    'Remove {{name}} from this app and clear its server links? The folder and files stay on disk.',
    '{{name}} 프로젝트를 이 앱에서 제거하고 서버 연결을 해제할까요? 폴더와 파일은 디스크에 그대로 남습니다.',
    'Retirer {{name}} de cette application et effacer ses liens avec le serveur ? Le dossier et les fichiers restent sur le disque.',
  ],
  deleteLocalFiles: ['Delete local files', '로컬 파일 삭제', 'Supprimer les fichiers locaux'],
  projectSettings: ['Project settings', '프로젝트 설정', 'Paramètres du projet'],
  delete: ['Delete', '삭제', 'Supprimer'],
  rename: ['Rename', '이름 변경', 'Renommer'],
  moveToFolder: ['Move to folder', '폴더로 이동', 'Déplacer vers un dossier'],
  projectDeleteConfirm: [
    'Delete <strong>{{name}}</strong>? This permanently removes the project along with all of its folders, WorkChannels, run history, kept outputs, and queued jobs.',
    '<strong>{{name}}</strong> 프로젝트를 삭제할까요? 프로젝트와 그 안의 모든 폴더, 워크채널, 실행 히스토리, 유지한 결과물, 대기 중인 작업이 영구적으로 삭제됩니다.',
    'Supprimer <strong>{{name}}</strong> ? Le projet sera définitivement supprimé, avec tous ses dossiers, ses canaux de travail, son historique d’exécution, ses résultats conservés et ses tâches en attente.',
  ],
  localFolderWarnPath: [
    'The local project folder (<code>{{path}}</code>) and everything inside it will be deleted from your device.',
    '로컬 프로젝트 폴더(<code>{{path}}</code>)와 그 안의 모든 내용이 이 기기에서 삭제됩니다.',
    'Le dossier local du projet (<code>{{path}}</code>) et tout son contenu seront supprimés de votre appareil.',
  ],
  localFolderWarn: [
    'The local project folder and everything inside it will be deleted from your device.',
    '로컬 프로젝트 폴더와 그 안의 모든 내용이 이 기기에서 삭제됩니다.',
    'Le dossier local du projet et tout son contenu seront supprimés de votre appareil.',
  ],
  cannotBeUndone: ['This action cannot be undone.', '이 작업은 되돌릴 수 없습니다.', 'Cette action est irréversible.'],
  renameChannelTitle: ['Rename WorkChannel', '워크채널 이름 변경', 'Renommer le canal de travail'],
  moveChannelTitle: ['Move WorkChannel', '워크채널 이동', 'Déplacer le canal de travail'],
  move: ['Move', '이동', 'Déplacer'],
  moving: ['Moving…', '이동 중…', 'Déplacement…'],
  destination: ['Destination', '이동할 위치', 'Destination'],
  destinationHint: [
    'Choose a folder of this project.',
    '이 프로젝트의 폴더를 선택하세요.',
    'Choisissez un dossier de ce projet.',
  ],
  noFolder: ['No folder', '폴더 없음', 'Aucun dossier'],
  deleteChannelTitle: ['Delete WorkChannel', '워크채널 삭제', 'Supprimer le canal de travail'],
  deleteConfirmLabel: ['Delete permanently', '영구 삭제', 'Supprimer définitivement'],
  channelDeleteConfirm: [
    'Delete <strong>{{name}}</strong>? This removes the WorkChannel along with its run history and selected outputs.',
    '<strong>{{name}}</strong> 워크채널을 삭제할까요? 실행 히스토리와 선택한 결과물이 함께 삭제됩니다.',
    'Supprimer <strong>{{name}}</strong> ? Le canal de travail sera supprimé avec son historique d’exécution et ses résultats sélectionnés.',
  ],
} as const satisfies TextRows;
