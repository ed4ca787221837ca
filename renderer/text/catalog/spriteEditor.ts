/*
 * Texts for the Sprite Editor: opening it and loading an animation, the introduction for a first
 * sprite, the save state, and hints for the tools. The question asked on leaving with unsaved
 * changes is kept in unsavedWork.
 */
import type { TextRows } from './rows';

/**
 * The placeholders in brushSize and propagateHint stand inside parentheses that belong to the row,
 * so the values should come without their own. In Korean, {{region}} and {{add}} sit in the middle
 * of a verb form, which works because they are filled in by name and not by position. unsaved
 * shares its English with unsavedChanges in projectSettings; a new French text in only one of them
 * would leave the later dictionary entry to decide for both.
 */
export const spriteEditor = {
  loadingAnimation: ['Loading animation…', '애니메이션을 불러오는 중…', 'Chargement de l’animation…'],
  loadEntryFailed: [
    "Could not load this entry's animation.",
    '이 항목의 애니메이션을 불러오지 못했습니다.',
    'Impossible de charger l’animation de cette entrée.',
  ],
  openFailed: [
    'Could not open the Sprite Editor.',
    '스프라이트 에디터를 열지 못했습니다.',
    'Impossible d’ouvrir l’éditeur de sprites.',
  ],
  backToProject: ['Back to Project', '프로젝트로 돌아가기', 'Retour au projet'],
  breadcrumb: ['Sprite Editor', '스프라이트 에디터', 'Éditeur de sprites'],
  helpTitle: ['Edit your sprites', '스프라이트를 편집하세요', 'Modifiez vos sprites'],
  helpDescription: [
    'Clean up frames, align them, check the result, then export the animation.',
    '프레임을 정리하고 정렬한 뒤, 결과를 확인하고 애니메이션을 내보내세요.',
    'Nettoyez et alignez les images, vérifiez le résultat, puis exportez l’animation.',
  ],
  firstEntryTitle: ['Open your first sprite', '첫 스프라이트를 열어 보세요', 'Ouvrez votre premier sprite'],
  saved: ['Saved', '저장됨', 'Enregistré'],
  unsaved: ['Unsaved changes', '저장하지 않은 변경 사항', 'Modifications non enregistrées'],
  firstEntryDescription: [
    'Import a PNG, APNG, or GIF file, or choose an animation from the history.',
    'PNG, APNG, GIF 파일을 가져오거나 히스토리에서 애니메이션을 선택하세요.',
    'Importez un fichier PNG, APNG ou GIF, ou choisissez une animation dans l’historique.',
  ],
  brushSize: [
    'Brush size ( {{smaller}} and {{larger}} )',
    '브러시 크기 ( {{smaller}} 및 {{larger}} )',
    'Taille du pinceau ( {{smaller}} et {{larger}} )',
  ],
  propagateHint: [
    'Select a region ({{region}}) on this frame, multi-select frames in the timeline ({{add}}), then propagate.',
    '이 프레임에서 영역을 선택({{region}})하고 타임라인에서 여러 프레임을 선택({{add}})한 뒤 복사하세요.',
    'Sélectionnez une zone ({{region}}) sur cette image, puis plusieurs images dans la chronologie ({{add}}), et propagez.',
  ],
} as const satisfies TextRows;
