/*
 * Names the kinds of output that work can produce.
 */
import type { TextRows } from './rows';

/**
 * Two labels differ from their keys: json is shown as Data, and unknown as the neutral word
 * Output, which fits a result of no listed kind.
 */
export const outputKind = {
  image: ['Image', '이미지', 'Image'],
  model3d: ['3D Model', '3D 모델', 'Modèle 3D'],
  texture: ['Texture', '텍스처', 'Texture'],
  audio: ['Audio', '오디오', 'Audio'],
  spritesheet: ['Sprite Sheet', '스프라이트 시트', 'Feuille de sprites'],
  document: ['Document', '문서', 'Document'],
  code: ['Source Code', '소스 코드', 'Code source'],
  archive: ['Archive', '아카이브', 'Archive'],
  json: ['Data', '데이터', 'Données'],
  unknown: ['Output', '출력', 'Résultat'],
} as const satisfies TextRows;
