// @vitest-environment node
import { expect, it } from 'vitest';
import { localizeStatusMessage } from './localizeStatusMessage';

it.each([
  [
    "Import failed: 2001 frame(s) of 12×12 pixels don't fit into the editor",
    '가져오기 실패: 12×12픽셀 프레임 2001개는 편집기에 들어가지 않습니다',
    'Échec de l’importation : 2001 image(s) de 12×12 pixels ne tiennent pas dans l’éditeur',
  ],
  ['Undo: Paint', '[Undo]: [Paint]', '[Undo] : [Paint]'],
  ['Ready', '[Ready]', '[Ready]'],
])('says in every language: %s', (english, korean, french) => {
  const say = (language: string) => localizeStatusMessage(english, (text) => `[${text}]`, language);
  expect([say('ko'), say('fr-FR'), say('en')]).toEqual([korean, french, `[${english}]`]);
});
