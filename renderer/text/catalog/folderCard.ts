/*
 * Gives a folder card its spoken label, with {{name}} inserted.
 */
import type { TextRows } from './rows';

export const folderCard = {
  aria: ['Open folder {{name}}', '{{name}} 폴더 열기', 'Ouvrir le dossier {{name}}'],
} as const satisfies TextRows;
