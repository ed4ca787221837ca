/*
 * Names the asset categories; categoryBlurb describes them under the same seven keys, so a renamed
 * key concerns both.
 */
import type { TextRows } from './rows';

export const categories = {
  planning: ['Game planning', '게임 기획', 'Planification du jeu'],
  image: ['Image', '이미지', 'Image'],
  sprite: ['Sprite', '스프라이트', 'Sprite'],
  ui_icon: ['UI / Icon', 'UI / 아이콘', 'UI / Icône'],
  three_d: ['3D', '3D', '3D'],
  sound: ['Sound', '사운드', 'Son'],
  code: ['Code', '코드', 'Code'],
} as const satisfies TextRows;
