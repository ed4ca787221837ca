import type { Member } from './member';

/**
 * Tells the account's id of each member, and the other one that they may be known by: their address until they have bought
 * something, a customer key afterwards. Whoever gets the key while the application runs keeps the id of before until it
 * ends, since everything that runs and waits for them knows it. The next start finds by both what is kept.
 */
export function memberIds(): (member: Member) => [accountId: string, otherId: string | null] {
  const knownByAddress = new Set<string>();
  return ({ email, customerKey }) => {
    if (!customerKey) knownByAddress.add(email);
    return knownByAddress.has(email) ? [email, customerKey || null] : [customerKey, email];
  };
}
