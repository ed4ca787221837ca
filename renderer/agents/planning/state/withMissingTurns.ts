import type { ChatMessage } from '../../sessions/chatMessage';
import { copiesOf, plain } from './copiesOf';

/**
 * What the user has said can be kept without the number that the service has given it: the application was closed, or the
 * connection lost, before the reply came. Here such messages get their numbers from the service's history, so that
 * nobody takes the two copies for two messages.
 */
export function withMissingTurns(
  shown: readonly ChatMessage[],
  history: readonly ChatMessage[],
): readonly ChatMessage[] {
  const known = new Set([...shown, ...copiesOf(shown, history).values()].map(({ id }) => id));
  const unclaimed = history.flatMap(({ id, role, text, workChannelMessageId: turn }) =>
    role === 'user' && turn !== undefined && !known.has(id) ? { text: plain(text), turn } : [],
  );
  let lastTurn = 0;
  return shown.map((message, index) => {
    const { role, workChannelMessageId: turn } = message;
    if (turn !== undefined) lastTurn = Math.max(lastTurn, turn);
    if (turn !== undefined || role !== 'user') return message;
    const later = unclaimed.filter((copy) => copy.turn >= lastTurn);
    const isLast = index === shown.length - 1;
    const copy =
      later.find(({ text }) => text === plain(message.text)) ??
      (isLast && mayBeReworded(message, shown.slice(0, index)) ? later[0] : undefined);
    if (!copy) return message;
    unclaimed.splice(unclaimed.indexOf(copy), 1);
    lastTurn = copy.turn;
    return { ...message, workChannelMessageId: copy.turn };
  });
}

/**
 * The service may word an answer, or a message that was nothing but files, in its own way. For every other message, another
 * text is what a colleague has said.
 */
function mayBeReworded(message: ChatMessage, earlier: readonly ChatMessage[]): boolean {
  const before = earlier.findLast(({ role, kind }) => role === 'user' || kind === 'curation');
  return (message.role === 'user' && message.attachments !== undefined) || before?.kind === 'curation';
}
