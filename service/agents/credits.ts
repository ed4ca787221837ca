// Agents are paid for what they have written, when it is there.
import { balanceOf, takeCredits } from '../credits';
import { refuse } from '../http';
import { pluginOfKey } from '../pluginCatalog';
import type { Account } from '../records';

const WORDS_A_CREDIT = 40;

export function checkBalance(account: Account): void {
  if (balanceOf(account) <= 0) refuse(402, 'There are no credits left.');
}

/** Answers how many credits were taken: never more than there are. */
export function payForWords(account: Account, pluginKey: string, text: string): number {
  return takeCredits(account, pluginOfKey(pluginKey)!, Math.ceil(text.split(/\s+/).length / WORDS_A_CREDIT)).taken;
}
