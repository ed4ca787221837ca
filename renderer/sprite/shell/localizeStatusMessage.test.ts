// @vitest-environment node
import { expect, it } from 'vitest';
import { localizeStatusMessage } from './localizeStatusMessage';

it.each([
  [
    "Import failed: 2001 frame(s) of 12×12 pixels don't fit into the editor",
    '가져오기 실패: 12×12픽셀 프레임 2001개는 편집기에 들어가지 않습니다',
    'Échec de l’importation : 2001 image(s) de 12×12 pixels ne tiennent pas dans l’éditeur',
  ],
  [
    'Keyed #ff00ff (already transparent here)',
    '#ff00ff 색을 제거했습니다 (여기는 이미 투명합니다)',
    'Couleur #ff00ff détourée (déjà transparente ici)',
  ],
  ['Undo: Paint', '[Undo]: [Paint]', '[Undo] : [Paint]'],
  ['Undo: Duplicate 2 frame(s)', '[Undo]: 프레임 2개 복제', '[Undo] : Dupliquer 2 image(s)'],
  ['Undo: Cleanup 3 frame(s)', '[Undo]: 프레임 3개 정리', '[Undo] : Nettoyer 3 image(s)'],
  ['Redo: Delete 12 frame(s)', '[Redo]: 프레임 12개 삭제', '[Redo] : Supprimer 12 image(s)'],
  ['Undo: Frame rotated -90°', '[Undo]: 프레임을 -90° 회전했습니다', '[Undo] : Image pivotée de -90°'],
  ['Undo: Frame scaled ×0.5', '[Undo]: 프레임을 0.5배로 조절했습니다', '[Undo] : Image redimensionnée ×0.5'],
  ['Ready', '[Ready]', '[Ready]'],
])('says in every language: %s', (english, korean, french) => {
  const say = (language: string) => localizeStatusMessage(english, (text) => `[${text}]`, language);
  expect([say('ko'), say('fr-FR'), say('en')]).toEqual([korean, french, `[${english}]`]);
});
