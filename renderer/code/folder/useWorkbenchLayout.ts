import { useEffect, useRef, useState } from 'react';
import type { CodeWorkspaceScope, CodeWorkspaceStates } from '../model/codeServices';
import {
  type CodeWorkspaceState,
  clampPanelSize,
  DEFAULT_EDITOR_PREFERENCES,
  type EditorPreferences,
  WORKBENCH_PANEL_LIMITS,
  type WorkbenchPanels,
  type WorkbenchSide,
} from '../model/codeWorkspaceState';
import type { OpenFile } from '../model/openFile';

const SAVE_DELAY_MS = 400;

const DEFAULT_PANELS: WorkbenchPanels = { bottomHidden: false, chatHidden: false, bottomTab: 'terminal' };
const DEFAULT_SIZES: Readonly<Record<WorkbenchSide, number>> = { left: 248, right: 360, bottom: 220 };

type RestoredTabs = Pick<CodeWorkspaceState, 'openFileIds' | 'activeFileId'>;

export interface WorkbenchLayout {
  /** The explorer, the chat, and the panel below the editor. */
  leftWidth: number;
  rightWidth: number;
  bottomHeight: number;
  /** Stays within the limits of the panel. */
  resize(side: WorkbenchSide, size: number): void;
  /** What the `Splitter` beside a panel needs. */
  splitter(side: WorkbenchSide): { value: number; min: number; max: number; onChange(size: number): void };
  panels: WorkbenchPanels;
  setPanels(panels: WorkbenchPanels): void;
  editor: EditorPreferences;
  setEditor(editor: EditorPreferences): void;
  /** The tabs of the last visit, until the workbench has opened them again and says so; null without any. */
  pendingRestore: RestoredTabs | null;
  /** The open tabs are those to remember: from now on changes are saved. */
  finishRestore(): void;
}

/** Keeps how people leave the workbench, with the tabs that are open in it. */
export function useWorkbenchLayout(
  states: CodeWorkspaceStates,
  { projectId, pluginType, legacyWorkChannelId }: CodeWorkspaceScope,
  openFiles: readonly Pick<OpenFile, 'id'>[],
  activeFileId: string | null,
): WorkbenchLayout {
  const [panels, setPanels] = useState(DEFAULT_PANELS);
  const [editor, setEditor] = useState(DEFAULT_EDITOR_PREFERENCES);
  const [sizes, setSizes] = useState(DEFAULT_SIZES);
  const [restore, setRestore] = useState<'loading' | 'done' | RestoredTabs>('loading');

  useEffect(() => {
    let isCurrent = true;
    setPanels(DEFAULT_PANELS);
    setEditor(DEFAULT_EDITOR_PREFERENCES);
    setRestore('loading');
    const load = async () => {
      const stored = await states.load({ projectId, pluginType, legacyWorkChannelId }).catch(() => null);
      if (!isCurrent) return;
      if (stored) {
        if (stored.panels) setPanels(stored.panels);
        if (stored.editor) setEditor(stored.editor);
        setSizes({ left: stored.leftWidth, right: stored.rightWidth, bottom: stored.bottomHeight });
      }
      const tabs = stored && stored.openFileIds.length > 0 ? stored : null;
      // Who has opened another folder meanwhile wants none of the old tabs.
      setRestore((now) =>
        now !== 'loading' ? now : tabs ? { openFileIds: tabs.openFileIds, activeFileId: tabs.activeFileId } : 'done',
      );
    };
    void load();
    return () => {
      isCurrent = false;
    };
  }, [states, projectId, pluginType, legacyWorkChannelId]);

  const resize = (side: WorkbenchSide, size: number) =>
    setSizes((now) => ({ ...now, [side]: clampPanelSize(side, size) }));
  const layout = {
    panels,
    editor,
    openFileIds: openFiles.map(({ id }) => id),
    activeFileId,
    leftWidth: sizes.left,
    rightWidth: sizes.right,
    bottomHeight: sizes.bottom,
  };
  useSavedLayout(states, { projectId, pluginType, legacyWorkChannelId }, restore === 'done' ? layout : null);

  return {
    ...layout,
    resize,
    splitter: (side) => {
      const [min, max] = WORKBENCH_PANEL_LIMITS[side];
      return { value: sizes[side], min, max, onChange: (size) => resize(side, size) };
    },
    setPanels,
    setEditor,
    pendingRestore: typeof restore === 'object' ? restore : null,
    finishRestore: () => setRestore('done'),
  };
}

/** Saves every change once it has rested, and the last one when the workbench is left. null is a layout that isn't known. */
function useSavedLayout(
  states: CodeWorkspaceStates,
  { projectId, pluginType, legacyWorkChannelId }: CodeWorkspaceScope,
  layout: CodeWorkspaceState | null,
): void {
  const text = layout && JSON.stringify(layout);
  const saved = useRef<string | null>(null);
  const due = useRef<(() => void) | null>(null);

  useEffect(() => {
    due.current = null;
    // The first one is what the disk has.
    if (text === null || saved.current === null) saved.current = text;
    if (text === null || text === saved.current) return;
    const save = () => {
      due.current = null;
      saved.current = text;
      states.save({ projectId, pluginType, legacyWorkChannelId }, JSON.parse(text)).catch(() => {});
    };
    due.current = save;
    const timer = setTimeout(save, SAVE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [text, states, projectId, pluginType, legacyWorkChannelId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another workbench has a layout of its own.
  useEffect(
    () => () => {
      due.current?.();
      saved.current = null;
    },
    [states, projectId, pluginType, legacyWorkChannelId],
  );
}
