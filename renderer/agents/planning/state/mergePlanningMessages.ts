import type { ChatMessage } from '../../sessions/chatMessage';
import { copiesOf } from './copiesOf';

/** Messages of the service's history. */
export const isFromHistory = ({ id }: ChatMessage) => id.startsWith('history_');

/** Questions, whoever tells them. */
const interactionOf = (message: ChatMessage) => (message.kind === 'curation' ? message.park.interactionId : undefined);

/** What only this computer knows of a message: the service keeps no more than its text. */
function withOwnContext(message: ChatMessage, known: ChatMessage | undefined): ChatMessage {
  if (message.role !== 'user' || known?.role !== 'user') return message;
  const { attachments = message.attachments, references = message.references } = known;
  return attachments || references
    ? { ...message, ...(attachments && { attachments }), ...(references && { references }) }
    : message;
}

/**
 * Joins messages to those that are shown. The incoming ones count: in their order, with their contents, and in place of
 * the texts that they are copies of. What they don't know stays where it was: older parts of the history before the
 * message that followed them, all else (questions, files, failures) behind its turn, or behind what stood above it.
 */
export function mergePlanningMessages(base: readonly ChatMessage[], given: readonly ChatMessage[]): ChatMessage[] {
  // Questions that are shown already may have answers, or be about to get them.
  const asked = new Set(base.map(interactionOf));
  const incoming = given.filter((message) => !interactionOf(message) || !asked.has(interactionOf(message)));
  if (incoming.length === 0) return [...base];
  const baseById = new Map(base.map((message) => [message.id, message]));
  const copies = copiesOf(base, incoming);
  const written = new Map(Array.from(copies, ([own, copy]) => [copy.id, own]));
  const known = ({ id }: ChatMessage) => baseById.get(id) ?? written.get(id);
  const canonical = new Map(incoming.map((message) => [message.id, withOwnContext(message, known(message))]));
  const lastOfTurn = new Map<number, string>();
  for (const { id, workChannelMessageId: turn } of canonical.values()) if (turn !== undefined) lastOfTurn.set(turn, id);
  const copyOf = (message: ChatMessage): string | null =>
    canonical.has(message.id) ? message.id : (copies.get(message)?.id ?? null);

  const before = new Map<string | null, ChatMessage[]>();
  const behind = new Map<string | null, ChatMessage[]>();
  const add = (places: typeof before, place: string | null, message: ChatMessage) =>
    places.set(place, [...(places.get(place) ?? []), message]);
  const next = nextOfEach(base.map(copyOf));
  let above: string | null = null;
  for (const [index, message] of base.entries()) {
    const copy = copyOf(message);
    const below = next[index] ?? null;
    if (copy !== null) above = copy;
    else if (isFromHistory(message)) {
      add(before, below, message);
      above = message.id;
    } else {
      const turn = message.workChannelMessageId;
      const isOfTurn = (id: string | null) =>
        id !== null && turn !== undefined && canonical.get(id)?.workChannelMessageId === turn;
      // A turn goes on after its questions.
      const place = (!isOfTurn(above) && turn !== undefined && lastOfTurn.get(turn)) || above;
      // What comes in may begin in the middle of a turn.
      const isFirst = place === null || (!isOfTurn(above) && isOfTurn(below));
      if (isFirst && below !== null) add(before, below, message);
      else add(behind, place, message);
    }
  }

  const place = (message: ChatMessage): ChatMessage[] => [message, ...(behind.get(message.id) ?? [])];
  const unplaced = (before.get(null) ?? []).flatMap(place);
  const isNewer = next.some((id) => id !== null);
  return [
    ...(isNewer ? [] : unplaced),
    ...[...canonical.values()].flatMap((message) => [
      ...(before.get(message.id) ?? []).flatMap(place),
      ...place(message),
    ]),
    ...(isNewer ? unplaced : []),
    ...(behind.get(null) ?? []),
  ];
}

/** For every place of a list the next value from there on. */
function nextOfEach<Value>(values: readonly (Value | null)[]): (Value | null)[] {
  let next: Value | null = null;
  return values
    .toReversed()
    .map((value) => {
      next = value ?? next;
      return next;
    })
    .toReversed();
}
