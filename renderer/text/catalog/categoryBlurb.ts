/*
 * Describes each asset category in a short phrase, under the same keys that categories uses for
 * the names.
 */
import type { TextRows } from './rows';

/**
 * One category key can select both its name and its description: three_d gives 3D in categories
 * and the phrase about generation and curation here. A key present in only one of the groups would
 * leave the other without a text.
 */
export const categoryBlurb = {
  planning: [
    'Game design docs and production planning.',
    '게임 기획 문서와 제작 계획.',
    'Documents de conception du jeu et planification de la production.',
  ],
  image: [
    'Concept art, standing images, and illustrations.',
    '컨셉 아트, 스탠딩 이미지, 일러스트.',
    'Concept art, portraits en pied et illustrations.',
  ],
  sprite: [
    'Animation sprite sheets and frame sets.',
    '애니메이션 스프라이트 시트와 프레임 세트.',
    'Feuilles de sprites d’animation et séries d’images.',
  ],
  ui_icon: ['UI panels and icon sets.', 'UI 패널과 아이콘 세트.', 'Panneaux d’interface et jeux d’icônes.'],
  three_d: [
    '3D generation and library curation.',
    '3D 생성과 라이브러리 큐레이션.',
    'Génération 3D et curation de bibliothèque.',
  ],
  sound: ['Music and sound effects.', '음악과 효과음.', 'Musique et effets sonores.'],
  code: ['Gameplay scripts and logic.', '게임플레이 스크립트와 로직.', 'Scripts et logique de jeu.'],
} as const satisfies TextRows;
