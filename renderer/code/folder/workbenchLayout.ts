// How people leave the workbench of a plugin: the sizes and panels, the editor's settings and the open tabs.
import { z } from 'zod';
import { createStore } from 'zustand';
import type { CodeWorkspaceScope, CodeWorkspaceStates } from '../model/codeServices';
import {
  CodeWorkspaceState,
  clampPanelSize,
  DEFAULT_EDITOR_PREFERENCES,
  type EditorPreferences,
  WORKBENCH_PANEL_LIMITS,
  type WorkbenchPanels,
  type WorkbenchSide,
} from '../model/codeWorkspaceState';

const SAVE_DELAY_MS = 400;
/** Where the page leaves what it had no time to save. */
const LATE_KEY = 'quorvel_code_layouts_v1';

type LayoutState = Required<Omit<CodeWorkspaceState, 'openFileIds' | 'activeFileId'>>;
export type OpenTabs = Pick<CodeWorkspaceState, 'openFileIds' | 'activeFileId'>;

const SIZES = { left: 'leftWidth', right: 'rightWidth', bottom: 'bottomHeight' } as const;

const DEFAULT_LAYOUT: LayoutState = {
  panels: { bottomHidden: false, chatHidden: false, bottomTab: 'terminal' },
  editor: DEFAULT_EDITOR_PREFERENCES,
  leftWidth: 248,
  rightWidth: 360,
  bottomHeight: 220,
};

export class WorkbenchLayout {
  readonly state = createStore<LayoutState>(() => DEFAULT_LAYOUT);
  private reading: Promise<OpenTabs | null> | null = null;
  /** null as long as nobody knows which tabs to remember: until then nothing is saved. */
  private tabs: OpenTabs | null = null;
  /** The layout on the disk, as JSON; null when there is none. */
  private saved: string | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly states: CodeWorkspaceStates,
    private readonly scope: CodeWorkspaceScope,
  ) {
    // The sizes come with them.
    void this.lastTabs;
    this.state.subscribe(() => this.changed());
    globalThis.addEventListener?.('pagehide', () => {
      if (this.isUnsaved()) keepLate(this.scope, this.current());
    });
  }

  /** The tabs of the last visit; null without any. A layout that couldn't be read is read again for whoever asks again. */
  get lastTabs(): Promise<OpenTabs | null> {
    this.reading ??= this.load().catch(() => {
      this.reading = null;
      return null;
    });
    return this.reading;
  }

  resize(side: WorkbenchSide, size: number): void {
    this.state.setState({ [SIZES[side]]: clampPanelSize(side, size) });
  }

  /** What the `Splitter` beside a panel needs. */
  splitter(side: WorkbenchSide): { value: number; min: number; max: number; onChange(size: number): void } {
    const [min, max] = WORKBENCH_PANEL_LIMITS[side];
    const value = this.state.getState()[SIZES[side]];
    return { value, min, max, onChange: (size) => this.resize(side, size) };
  }

  setPanels(panels: WorkbenchPanels): void {
    this.state.setState({ panels });
  }

  setEditor(editor: EditorPreferences): void {
    this.state.setState({ editor });
  }

  /** From now on these are the tabs to remember. */
  keepTabs({ openFileIds, activeFileId }: OpenTabs): void {
    this.tabs = { openFileIds, activeFileId };
    // Without a change no file is written.
    this.saved ??= JSON.stringify(this.current());
    this.changed();
  }

  /** Saves a debounced change at once. */
  async flush(): Promise<void> {
    clearTimeout(this.timer);
    if (!this.isUnsaved()) return;
    const layout = this.current();
    // On a full disk the next change tries again.
    if (!(await this.states.save(this.scope, layout).catch(() => false))) return;
    this.saved = JSON.stringify(layout);
    keepLate(this.scope, null);
  }

  private async load(): Promise<OpenTabs | null> {
    const late = readLate()[keyOf(this.scope)];
    const stored = late ?? (await this.states.load(this.scope));
    if (!stored) return null;
    const { openFileIds, activeFileId, ...layout } = stored;
    this.state.setState(layout);
    this.saved = late ? '' : JSON.stringify({ ...this.state.getState(), openFileIds, activeFileId });
    return { openFileIds, activeFileId };
  }

  private changed(): void {
    clearTimeout(this.timer);
    if (this.isUnsaved()) this.timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  private isUnsaved(): boolean {
    return this.tabs !== null && JSON.stringify(this.current()) !== this.saved;
  }

  private current(): CodeWorkspaceState {
    return { ...this.state.getState(), openFileIds: [], activeFileId: null, ...this.tabs };
  }
}

const keyOf = ({ projectId, pluginType }: CodeWorkspaceScope): string => `${projectId}:${pluginType}`;

function readLate(): Record<string, CodeWorkspaceState> {
  try {
    return z.record(z.string(), CodeWorkspaceState).parse(JSON.parse(localStorage.getItem(LATE_KEY) ?? '{}'));
  } catch {
    return {};
  }
}

/** A closing page has no time to write a file: `localStorage` keeps the layout for the next visit. */
function keepLate(scope: CodeWorkspaceScope, layout: CodeWorkspaceState | null): void {
  const { [keyOf(scope)]: known, ...others } = readLate();
  if (layout) localStorage.setItem(LATE_KEY, JSON.stringify({ ...others, [keyOf(scope)]: layout }));
  else if (known) localStorage.setItem(LATE_KEY, JSON.stringify(others));
}
