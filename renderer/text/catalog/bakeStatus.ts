/*
 * Labels the states of a bake job, from queued and running to its three possible ends.
 */
import type { TextRows } from './rows';

export const bakeStatus = {
  running: ['Baking', '베이크 중', 'Bake en cours'],
  queued: ['Queued', '대기', 'En attente'],
  succeeded: ['Completed', '완료', 'Terminé'],
  failed: ['Failed', '실패', 'Échec'],
  canceled: ['Canceled', '취소됨', 'Annulé'],
} as const satisfies TextRows;
