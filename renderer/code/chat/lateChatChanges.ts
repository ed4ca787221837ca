// What ends after its workbench has been left still reaches the conversation: in the workbench that shows it now, or else
// where it is stored.
import {
  type ChatContext,
  type ChatSession,
  type ChatSessionStore,
  chatScopeKey,
} from '../../agents/sessions/chatSession';
import { TaskChains } from '../../projects/model/files/taskChains';

export type ChangeSessions = (sessions: ChatSession[]) => ChatSession[];

const shown = new Map<string, (change: ChangeSessions) => void>();
const writes = new TaskChains();

/** From now on late changes come to `take`, until the answer is called. */
export function receiveLateChanges(scope: string, take: (change: ChangeSessions) => void): () => void {
  shown.set(scope, take);
  return () => {
    if (shown.get(scope) === take) shown.delete(scope);
  };
}

/** Until then the stored conversation may lack what came while nobody showed it. */
export const lateChangesStored = (scope: string): Promise<void> => writes.run(scope, async () => {});

export function changeChatLate(store: ChatSessionStore, context: ChatContext, change: ChangeSessions): void {
  const scope = chatScopeKey(context);
  const take = shown.get(scope);
  if (take) {
    take(change);
    return;
  }
  const write = async () => {
    const stored = await store.load(context);
    if (stored) await store.save(context, { ...stored, sessions: change(stored.sessions) });
  };
  writes.run(scope, write).catch((error: unknown) => console.warn('Could not complete the stored chat.', error));
}
