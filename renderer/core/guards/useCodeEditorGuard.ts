import { create } from 'zustand';
import { errorMessage } from '../../../shared/errorMessage';
import { createConfirmedPass } from './confirmedPass';

export interface CodeEditorGuardHandlers {
  /** The names of the unsaved files. */
  getDirtyNames(): string[];
  /** Fails when a file can't be written, or changed while it was. */
  saveAll(): Promise<void>;
  /** Takes every unsaved file back to its saved text. */
  discardAll(): void;
}

interface CodeEditorGuardState {
  /** The registered workspace: its project id and plugin type, joined by ":". */
  pluginWorkspaceKey: string | null;
  handlers: CodeEditorGuardHandlers | null;
  promptOpen: boolean;
  /** The navigation that waits for the answer. */
  pendingAction: (() => void) | null;
  /** The prompt waits for the files to be saved. */
  saving: boolean;
  /** Why the last save from the prompt failed. */
  saveError: string | null;
  /** Registering again leaves an open prompt as it is. */
  register(key: string, handlers: CodeEditorGuardHandlers): void;
  unregister(key: string): void;
  hasUnsaved(): boolean;
  tryNavigate(action: () => void): void;
  /** Also while files are being saved: they are, but nothing navigates afterwards. */
  cancelPrompt(): void;
  confirmSave(): Promise<void>;
  confirmDiscard(): void;
}

const CLOSED = { promptOpen: false, pendingAction: null, saving: false, saveError: null };
const IDLE = { ...CLOSED, pluginWorkspaceKey: null, handlers: null };

/** Guards the open files of the code editor. */
export const useCodeEditorGuard = create<CodeEditorGuardState>()((set, get) => {
  const pass = createConfirmedPass();
  /** Marks the save whose end the user waits for. */
  let awaitedSave: object | null = null;

  return {
    ...IDLE,
    register: (pluginWorkspaceKey, handlers) => set({ pluginWorkspaceKey, handlers }),
    unregister: (key) => set((state) => (state.pluginWorkspaceKey === key ? IDLE : state)),
    hasUnsaved: () => (get().handlers?.getDirtyNames().length ?? 0) > 0,
    tryNavigate: (action) => {
      if (pass.isOpen() || !get().hasUnsaved()) action();
      else set({ promptOpen: true, pendingAction: action });
    },
    cancelPrompt: () => {
      awaitedSave = null;
      set(CLOSED);
    },
    confirmSave: async () => {
      const { pluginWorkspaceKey, handlers, pendingAction, saving } = get();
      if (!handlers || !pendingAction || saving) return;
      const save = {};
      awaitedSave = save;
      set({ saving: true, saveError: null });
      let saveError: string | null = null;
      try {
        await handlers.saveAll();
      } catch (error) {
        saveError = errorMessage(error);
      }
      // Cancelled, or the workspace is gone and the question with it.
      if (awaitedSave !== save || get().pluginWorkspaceKey !== pluginWorkspaceKey) return;
      // A workspace that unregistered and registered again with each saved file has closed the prompt meanwhile.
      const action = get().pendingAction ?? pendingAction;
      if (saveError !== null) {
        set({ promptOpen: true, pendingAction: action, saving: false, saveError });
      } else {
        set(CLOSED);
        pass.run(action);
      }
    },
    confirmDiscard: () => {
      const { handlers, pendingAction } = get();
      if (!handlers || !pendingAction) return;
      handlers.discardAll();
      set(CLOSED);
      pass.run(pendingAction);
    },
  };
});
