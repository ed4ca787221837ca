// How people leave the workbench of a plugin: the sizes and panels, the editor's settings and the open tabs.
import { createStore } from 'zustand';
import type { CodeWorkspaceScope, CodeWorkspaceStates } from '../model/codeServices';
import {
  type CodeWorkspaceState,
  clampPanelSize,
  DEFAULT_EDITOR_PREFERENCES,
  WORKBENCH_PANEL_LIMITS,
  type WorkbenchPanels,
  type WorkbenchSide,
} from '../model/codeWorkspaceState';

const SAVE_DELAY_MS = 400;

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
    if (await this.states.save(this.scope, layout).catch(() => false)) this.saved = JSON.stringify(layout);
  }

  private async load(): Promise<OpenTabs | null> {
    const stored = await this.states.load(this.scope);
    if (!stored) return null;
    const { openFileIds, activeFileId, ...layout } = stored;
    this.state.setState(layout);
    this.saved = JSON.stringify({ ...this.state.getState(), openFileIds, activeFileId });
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
