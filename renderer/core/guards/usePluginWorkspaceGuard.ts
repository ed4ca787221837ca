import { create } from 'zustand';
import { createConfirmedPass } from './confirmedPass';

interface PluginWorkspaceGuardHandlers {
  isDirty(): boolean;
  /** People have said that the changes may go with the workspace. */
  discard?(): void;
}

interface PluginWorkspaceGuardState {
  /** The registered workspace: its project id and plugin type, joined by ":". */
  pluginWorkspaceKey: string | null;
  handlers: PluginWorkspaceGuardHandlers | null;
  promptOpen: boolean;
  /** The navigation that waits for the answer. */
  pendingAction: (() => void) | null;
  /** Registering again closes the prompt: what was asked may no longer be true. */
  register(key: string, handlers: PluginWorkspaceGuardHandlers): void;
  unregister(key: string): void;
  hasUnsaved(): boolean;
  tryNavigate(action: () => void): void;
  cancelPrompt(): void;
  /** The workspace loses its changes when the navigation unmounts it. */
  confirmDiscard(): void;
}

const CLOSED = { promptOpen: false, pendingAction: null };
const IDLE = { ...CLOSED, pluginWorkspaceKey: null, handlers: null };

/** Guards a workspace whose changes can only be discarded on leaving: the sprite editor. */
export const usePluginWorkspaceGuard = create<PluginWorkspaceGuardState>()((set, get) => {
  const pass = createConfirmedPass();
  return {
    ...IDLE,
    register: (pluginWorkspaceKey, handlers) => set({ ...CLOSED, pluginWorkspaceKey, handlers }),
    unregister: (key) => set((state) => (state.pluginWorkspaceKey === key ? IDLE : state)),
    hasUnsaved: () => get().handlers?.isDirty() ?? false,
    tryNavigate: (action) => {
      if (pass.isOpen() || !get().hasUnsaved()) action();
      else set({ promptOpen: true, pendingAction: action });
    },
    cancelPrompt: () => set(CLOSED),
    confirmDiscard: () => {
      const { pendingAction, handlers } = get();
      if (!pendingAction) return;
      set(CLOSED);
      handlers?.discard?.();
      pass.run(pendingAction);
    },
  };
});
