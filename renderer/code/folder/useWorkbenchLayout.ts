import type { CodeWorkspaceScope, CodeWorkspaceStates } from '../model/codeServices';
import type {
  CodeWorkspaceState,
  EditorPreferences,
  WorkbenchPanels,
  WorkbenchSide,
} from '../model/codeWorkspaceState';
import type { OpenFile } from '../model/openFile';

export interface WorkbenchLayout {
  leftWidth: number;
  rightWidth: number;
  bottomHeight: number;
  /** What a `Splitter` needs to size a panel. */
  splitter(side: WorkbenchSide): { value: number; min: number; max: number; onChange(size: number): void };
  panels: WorkbenchPanels;
  setPanels(panels: WorkbenchPanels): void;
  editor: EditorPreferences;
  setEditor(editor: EditorPreferences): void;
  /** The tabs of the last visit, until the workbench has opened them again and says so; null without any. */
  pendingRestore: Pick<CodeWorkspaceState, 'openFileIds' | 'activeFileId'> | null;
  /** From now on changes are saved. */
  finishRestore(): void;
}

/** Keeps how people leave the workbench, with the tabs that are open in it. */
export function useWorkbenchLayout(
  _states: CodeWorkspaceStates,
  _scope: CodeWorkspaceScope,
  _openFiles: readonly OpenFile[],
  _activeFileId: string | null,
): WorkbenchLayout {
  throw new Error('Not built yet.');
}
