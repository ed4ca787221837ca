/*
 * Texts for choosing or removing a project's cover image.
 */
import type { TextRows } from './rows';

/**
 * Canadian French for hint and upload is found by their exact English. Rewording "Upload image"
 * here alone would turn "Téléverser une image" into "Importer une image" for Canada.
 */
export const projectCover = {
  banner: ['Cover / banner', '커버 / 배너', 'Couverture / bannière'],
  hint: [
    'Upload an image or pick a gradient preset. PNG, JPEG, WebP, or GIF up to 5 MB.',
    '이미지를 업로드하거나 그라데이션 프리셋을 선택하세요. PNG, JPEG, WebP, GIF 형식, 최대 5MB.',
    'Importez une image ou choisissez un dégradé prédéfini. PNG, JPEG, WebP ou GIF, jusqu’à 5 Mo.',
  ],
  upload: ['Upload image', '이미지 업로드', 'Importer une image'],
  remove: ['Remove image', '이미지 제거', 'Retirer l’image'],
  coverAria: ['Cover {{name}}', '커버 {{name}}', 'Couverture {{name}}'],
} as const satisfies TextRows;
