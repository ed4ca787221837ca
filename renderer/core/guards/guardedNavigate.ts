// The guards of unsaved work, as one question: every navigation passes the code editor's, then the plugin workspace's.
import { useCodeEditorGuard } from './useCodeEditorGuard';
import { usePluginWorkspaceGuard } from './usePluginWorkspaceGuard';

/** Runs the action now, or when the user has saved or discarded; never, when the user cancels. */
export function guardedNavigate(action: () => void): void {
  useCodeEditorGuard.getState().tryNavigate(() => pluginGuardedNavigate(action));
}

export function pluginGuardedNavigate(action: () => void): void {
  usePluginWorkspaceGuard.getState().tryNavigate(action);
}

/** For the end of a session. Only code files are asked about: a drawing is kept for its account, and is there when it's back. */
export function guardedLeave(action: () => void): void {
  useCodeEditorGuard.getState().tryNavigate(action);
}

/** Whether closing the page now would lose work. */
export function hasUnsavedWork(): boolean {
  return useCodeEditorGuard.getState().hasUnsaved() || usePluginWorkspaceGuard.getState().hasUnsaved();
}
