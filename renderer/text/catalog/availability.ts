/*
 * Labels four availability states; the underscore in coming_soon is part of the key
 * availability.coming_soon.
 */
import type { TextRows } from './rows';

export const availability = {
  available: ['Available', '사용 가능', 'Disponible'],
  experimental: ['Experimental', '실험적', 'Expérimental'],
  coming_soon: ['Coming soon', '출시 예정', 'Bientôt disponible'],
  disabled: ['Unavailable', '사용 불가', 'Indisponible'],
} as const satisfies TextRows;
