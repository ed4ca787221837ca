/*
 * Labels for the states of a queued task.
 */
import type { TextRows } from './rows';

/**
 * result_unconfirmed is an ordinary key despite its underscore: only an _other ending gets a
 * plural copy in French.
 */
export const queueStatus = {
  result_unconfirmed: ['Result needs confirmation', '결과 확인 필요', 'Résultat à confirmer'],
  running: ['Running', '실행 중', 'En cours'],
  queued: ['Queued', '대기', 'En attente'],
  succeeded: ['Done', '완료', 'Terminé'],
  failed: ['Failed', '실패', 'Échec'],
  canceled: ['Canceled', '취소됨', 'Annulé'],
} as const satisfies TextRows;
