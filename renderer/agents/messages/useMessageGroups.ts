import { useState } from 'react';

const MOST_TOGETHER = 12;

interface Group<Item> {
  key: string;
  items: Item[];
}

/**
 * Puts neighbours together that are drawn and laid out for themselves: a word at the end of a long conversation leaves all
 * other groups alone. Whoever is in a group stays in it, whatever comes in above or below.
 */
export function useMessageGroups<Item extends { key: string }>(items: readonly Item[]): Group<Item>[] {
  const [groupOf] = useState(() => new Map<string, string>());
  const groups: Group<Item>[] = [];
  const taken = new Set<string>();
  let name: string | undefined;
  for (const item of items) {
    const last = groups.at(-1);
    const hasRoom = last !== undefined && last.items.length < MOST_TOGETHER;
    const own: string = groupOf.get(item.key) ?? (hasRoom && name !== undefined ? name : item.key);
    groupOf.set(item.key, own);
    if (last && own === name) last.items.push(item);
    else groups.push({ key: taken.has(own) ? `${own} ${item.key}` : own, items: [item] });
    taken.add(own);
    name = own;
  }
  return groups;
}
