/*
 * Builds purchase titles: credits takes {{amount}}, while the annual and monthly subscriptions
 * take {{plan}}.
 */
import type { TextRows } from './rows';

export const checkoutTitle = {
  credits: ['Buy {{amount}} credits', '{{amount}} 크레딧 구매', 'Achat de {{amount}} crédits'],
  annual: ['{{plan}} annual subscription', '{{plan}} 연간 구독', 'Abonnement annuel {{plan}}'],
  monthly: ['{{plan}} monthly subscription', '{{plan}} 월간 구독', 'Abonnement mensuel {{plan}}'],
} as const satisfies TextRows;
