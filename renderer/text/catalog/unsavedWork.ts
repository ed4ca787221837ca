import type { TextRows } from './rows';

/** What the frame asks about the unsaved work of other rooms. */
export const unsavedWork = {
  code: {
    saveChanges: ['Save changes?', '변경 사항을 저장할까요?', 'Enregistrer les modifications ?'],
    dontSave: ["Don't Save", '저장 안 함', 'Ne pas enregistrer'],
    subjectFile: ['"{{name}}"', '"{{name}}"', '« {{name}} »'],
    subjectFiles: ['{{count}} open files', '열린 파일 {{count}}개', '{{count}} fichiers ouverts'],
    subjectFiles_one: ['{{count}} open file', '열린 파일 {{count}}개', '{{count}} fichier ouvert'],
    subjectFiles_other: ['{{count}} open files', '열린 파일 {{count}}개', '{{count}} fichiers ouverts'],
    unsavedBody: [
      "Your changes to {{subject}} will be lost if you don't save them.",
      '저장하지 않으면 {{subject}}의 변경 사항이 사라집니다.',
      'Vos modifications dans {{subject}} seront perdues si vous ne les enregistrez pas.',
    ],
    patchUnsavedTitle: [
      'Resolve unsaved changes',
      '저장하지 않은 변경 사항 처리',
      'Traiter les modifications non enregistrées',
    ],
    patchUnsavedBody: [
      'The Agent patch also changes {{subject}}. Save or discard your local edits before applying it.',
      '에이전트 패치가 {{subject}}도 변경합니다. 적용하기 전에 로컬 편집 내용을 저장하거나 버리세요.',
      'Le correctif de l’agent modifie aussi {{subject}}. Enregistrez ou abandonnez vos modifications locales avant de l’appliquer.',
    ],
    saveAndApplyPatch: ['Save & Apply', '저장하고 적용', 'Enregistrer et appliquer'],
    discardAndApplyPatch: ['Discard & Apply', '버리고 적용', 'Abandonner et appliquer'],
    cancelPatch: ['Cancel Patch', '패치 취소', 'Annuler le correctif'],
  },
  sessionEnd: {
    reason: ['You have been signed out.', '로그아웃되었습니다.', 'Vous avez été déconnecté.'],
    notice: [
      'You have been signed out. What is open here stays until you sign in again.',
      '로그아웃되었습니다. 다시 로그인할 때까지 열린 작업은 그대로 있습니다.',
      'Vous avez été déconnecté. Ce qui est ouvert ici reste jusqu’à votre prochaine connexion.',
    ],
  },
  unsavedCopy: {
    unread: [
      "What you had not saved last time can't be read at the moment.",
      '지난번에 저장하지 않은 작업을 지금 읽을 수 없습니다.',
      'Ce que vous n’aviez pas enregistré la dernière fois est illisible pour le moment.',
    ],
    again: ['Try again', '다시 시도', 'Réessayer'],
    without: ['Begin without it', '이 작업 없이 시작', 'Commencer sans'],
    incomplete: [
      'Some of what you had not saved last time is damaged. The rest is back.',
      '지난번에 저장하지 않은 작업의 일부가 손상되었습니다. 나머지는 복원했습니다.',
      'Une partie de ce que vous n’aviez pas enregistré la dernière fois est endommagée. Le reste est de retour.',
    ],
  },
  spriteEditor: {
    discardTitle: ['Leave Sprite Editor?', '스프라이트 에디터에서 나갈까요?', 'Quitter l’éditeur de sprites ?'],
    discardMessage: [
      'You have unsaved changes. Leave and discard them?',
      '저장하지 않은 변경 사항이 있습니다. 버리고 나갈까요?',
      'Vous avez des modifications non enregistrées. Quitter et les abandonner ?',
    ],
    discard: ['Leave without saving', '저장하지 않고 나가기', 'Quitter sans enregistrer'],
  },
} as const satisfies TextRows;
