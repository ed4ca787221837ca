// What one workspace hands to another across a navigation: the sender stores it and opens the other plugin, whose
// workspace takes it when it mounts. Each store holds one thing; the next replaces it.
import { create } from 'zustand';
import { createAccountStore } from '../../core/createAccountStore';
import { SessionStore } from '../../core/sessionStore';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';

interface PluginOfProject {
  projectId: string;
  pluginType: string;
}

interface UseInQueue {
  pending: (PluginOfProject & { output: MediaHistoryOutput }) | null;
  queue(projectId: string, pluginType: string, output: MediaHistoryOutput): void;
  /** Takes the output that was meant for this plugin; null leaves what is there for another. */
  consume(projectId: string, pluginType: string): MediaHistoryOutput | null;
}

/** An output that becomes a reference of another plugin. */
export const useInQueueStore = createAccountStore<UseInQueue>((set, get) => ({
  pending: null,
  queue: (projectId, pluginType, output) => set({ pending: { projectId, pluginType, output } }),
  consume: (projectId, pluginType) => {
    const { pending } = get();
    if (pending?.projectId !== projectId || pending.pluginType !== pluginType) return null;
    set({ pending: null });
    return pending.output;
  },
}));

interface ReuseEntry {
  /** `session` is the session epoch in which it was queued. */
  pending: (PluginOfProject & { entry: MediaHistoryEntry; session: string }) | null;
  queue(projectId: string, pluginType: string, entry: MediaHistoryEntry): void;
  consume(projectId: string, pluginType: string): MediaHistoryEntry | null;
}

const currentSession = () => String(SessionStore.getState().sessionEpoch);

/** An entry whose prompt, options and references are used again. Nothing queued under one account reaches another. */
export const reuseEntryStore = create<ReuseEntry>()((set, get) => ({
  pending: null,
  queue: (projectId, pluginType, entry) =>
    set({ pending: { projectId, pluginType, entry, session: currentSession() } }),
  consume: (projectId, pluginType) => {
    const { pending } = get();
    const isMeant =
      pending?.projectId === projectId && pending.pluginType === pluginType && pending.session === currentSession();
    if (!isMeant) return null;
    set({ pending: null });
    return pending.entry;
  },
}));

SessionStore.subscribe((next, previous) => {
  if (next.sessionEpoch !== previous.sessionEpoch) reuseEntryStore.setState({ pending: null });
});

interface SpriteEditorHandoff {
  /** The key is the sprite editor's project id and plugin type, joined by ":". */
  pending: { pluginWorkspaceKey: string; entry: MediaHistoryEntry } | null;
  stash(pending: { pluginWorkspaceKey: string; entry: MediaHistoryEntry }): void;
  consume(pluginWorkspaceKey: string): MediaHistoryEntry | null;
  clear(): void;
}

/** An entry that the sprite editor opens. */
export const spriteEditorHandoffStore = createAccountStore<SpriteEditorHandoff>((set, get) => ({
  pending: null,
  stash: (pending) => set({ pending }),
  consume: (pluginWorkspaceKey) => {
    const { pending } = get();
    if (pending?.pluginWorkspaceKey !== pluginWorkspaceKey) return null;
    set({ pending: null });
    return pending.entry;
  },
  clear: () => set({ pending: null }),
}));
