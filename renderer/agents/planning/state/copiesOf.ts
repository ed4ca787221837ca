import type { ChatMessage } from '../../sessions/chatMessage';

export const plain = (text: string) => text.replace(/\s+/g, ' ').trim();

/**
 * Finds the service's copies of texts that were written here: those of the same author in the same turn. A turn can have
 * several, as when its questions were answered: the same words belong together, then the latest of both sides.
 */
export function copiesOf(
  shown: readonly ChatMessage[],
  history: readonly ChatMessage[],
): ReadonlyMap<ChatMessage, ChatMessage> {
  const keyOf = ({ kind, role, workChannelMessageId: turn }: ChatMessage) =>
    kind === 'text' && turn !== undefined ? `${turn}:${role}` : null;
  const byKey = new Map<string | null, ChatMessage[]>();
  for (const message of history) byKey.set(keyOf(message), [...(byKey.get(keyOf(message)) ?? []), message]);
  byKey.delete(null);
  const known = new Set(shown.map(({ id }) => id));
  const copies = new Map<ChatMessage, ChatMessage>();
  const written = shown.filter((message) => byKey.has(keyOf(message)) && !history.some(({ id }) => id === message.id));
  for (const message of written) {
    const copy = byKey.get(keyOf(message))?.find(({ text }) => plain(text) === plain(message.text));
    if (copy) copies.set(message, copy);
  }
  const taken = new Set(copies.values());
  for (const message of written.toReversed()) {
    const left = byKey.get(keyOf(message))?.findLast((copy) => !taken.has(copy) && !known.has(copy.id));
    if (!left || copies.has(message)) continue;
    copies.set(message, left);
    taken.add(left);
  }
  return copies;
}
