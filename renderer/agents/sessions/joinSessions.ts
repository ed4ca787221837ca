import type { ChatMessage } from './chatMessage';
import type { ChatSession } from './chatSession';

/**
 * Joins the sessions of a file with somebody's own. Both come from `base`: what they have changed since then counts, and what
 * they lack of it they have deleted.
 */
export function joinSessions(
  stored: readonly ChatSession[],
  own: readonly ChatSession[],
  base: readonly ChatSession[],
): ChatSession[] {
  return joinLists({ stored, own, base }, ({ id }) => id, joinSession);
}

function joinSession(stored: ChatSession, own: ChatSession, base: ChatSession | undefined): ChatSession {
  const names = Object.keys({ ...base, ...own }) as (keyof ChatSession)[];
  const changed = names.filter((name) => own[name] !== base?.[name]).map((name) => [name, own[name]]);
  const messages = { stored: stored.messages, own: own.messages, base: base?.messages };
  const blocks = { stored: stored.conversationBlocks, own: own.conversationBlocks, base: base?.conversationBlocks };
  const conversationBlocks = joinLists(blocks, ({ blockId }) => blockId);
  return {
    ...stored,
    ...Object.fromEntries(changed),
    createdAt: stored.createdAt,
    messages: joinLists(messages, identityOf),
    ...(conversationBlocks.length > 0 && { conversationBlocks }),
  };
}

/** The service's copy of a text is the same message, and so are its questions, whoever tells them. */
function identityOf(message: ChatMessage): string {
  if (message.kind === 'curation') return message.park.parkId;
  const { id, role, kind, text, workChannelMessageId: turn } = message;
  return kind === 'text' && turn !== undefined ? `${turn} ${role} ${text.trim()}` : id;
}

interface Lists<T> {
  stored: readonly T[] | undefined;
  own: readonly T[] | undefined;
  base: readonly T[] | undefined;
}

/** In their own order. What only the file has stands behind what it follows there. */
function joinLists<T>(
  { stored = [], own = [], base = [] }: Lists<T>,
  idOf: (entry: T) => string,
  join: (stored: T, own: T, base: T | undefined) => T = (_, entry) => entry,
): T[] {
  const byId = (list: readonly T[]) => new Map(list.map((entry) => [idOf(entry), entry]));
  const [inFile, ownIds, before] = [byId(stored), byId(own), byId(base)];
  const added = new Map<string, T[]>();
  let last = '';
  for (const [id, entry] of inFile) {
    if (ownIds.has(id)) last = id;
    else if (!before.has(id)) added.set(last, [...(added.get(last) ?? []), entry]);
  }
  const joined = own.flatMap((entry) => {
    const id = idOf(entry);
    const [theirs, earlier] = [inFile.get(id), before.get(id)];
    const isChanged = entry !== earlier;
    const now = theirs && (isChanged ? join(theirs, entry, earlier) : theirs);
    const behind = added.get(id) ?? [];
    added.delete(id);
    return [now ?? entry, ...behind];
  });
  return [...(added.get('') ?? []), ...joined];
}
