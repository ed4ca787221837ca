/** Why people close their account; `account.withdrawReasons.<code>` is the text of each. */
export const WITHDRAWAL_REASONS = [
  'NOT_USING_SERVICE',
  'PRICE_TOO_HIGH',
  'MISSING_FEATURES',
  'POOR_QUALITY',
  'SWITCHED_TO_OTHER_SERVICE',
  'ETC',
] as const;
