import { z } from 'zod';

const EditorPreferences = z.object({
  fontSize: z.number().min(8).max(32),
  tabSize: z.number().int().min(1).max(8),
  wordWrap: z.boolean(),
  minimap: z.boolean(),
  pinnedIds: z.array(z.string()),
});
export type EditorPreferences = z.infer<typeof EditorPreferences>;

export const DEFAULT_EDITOR_PREFERENCES: EditorPreferences = {
  fontSize: 13,
  tabSize: 2,
  wordWrap: false,
  minimap: true,
  pinnedIds: [],
};

const WorkbenchPanels = z.object({
  bottomHidden: z.boolean(),
  chatHidden: z.boolean(),
  /** "problems" is a former tab, which older files still name. */
  bottomTab: z.enum(['terminal', 'problems', 'assets']).transform((tab) => (tab === 'problems' ? 'terminal' : tab)),
});
export type WorkbenchPanels = z.infer<typeof WorkbenchPanels>;

/** In pixels, both ends included. */
export const WORKBENCH_PANEL_LIMITS = {
  left: [180, 520],
  right: [280, 640],
  bottom: [120, 520],
} as const;

export type WorkbenchSide = keyof typeof WORKBENCH_PANEL_LIMITS;

export function clampPanelSize(side: WorkbenchSide, size: number): number {
  const [least, most] = WORKBENCH_PANEL_LIMITS[side];
  return Math.min(most, Math.max(least, size));
}

/** How people left the workbench of one plugin. */
export const CodeWorkspaceState = z.object({
  panels: WorkbenchPanels.optional(),
  editor: EditorPreferences.optional(),
  openFileIds: z.array(z.string()),
  activeFileId: z.string().nullable(),
  leftWidth: z.number(),
  rightWidth: z.number(),
  bottomHeight: z.number(),
});
export type CodeWorkspaceState = z.infer<typeof CodeWorkspaceState>;
