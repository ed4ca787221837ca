/*
 * Names the export formats by their identifiers.
 */
import type { TextRows } from './rows';

/**
 * Format names such as glTF and FBX stay as they are in every language; only the word around them
 * is translated, as in Lot glTF.
 */
export const exportAdapter = {
  raw_files: ['Raw Files', '원본 파일', 'Fichiers bruts'],
  image_pack: ['Image Pack', '이미지 팩', 'Pack d’images'],
  sprite_atlas: ['Sprite Atlas', '스프라이트 아틀라스', 'Atlas de sprites'],
  icon_set: ['Icon Set', '아이콘 세트', 'Jeu d’icônes'],
  gltf_bundle: ['glTF Bundle', 'glTF 번들', 'Lot glTF'],
  fbx_bundle: ['FBX Bundle', 'FBX 번들', 'Lot FBX'],
  audio_pack: ['Audio Pack', '오디오 팩', 'Pack audio'],
  source_bundle: ['Source Bundle', '소스 번들', 'Lot de sources'],
  design_doc: ['Design Doc', '기획 문서', 'Document de conception'],
} as const satisfies TextRows;
