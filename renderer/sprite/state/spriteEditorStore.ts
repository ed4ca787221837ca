// The state of the one open animation and of the tools that change it. Its pixels lie in the `FrameBitmapStore`, what can
// be taken back in the `UndoHistory`; all three outlive the editor's screen, which keeps the tools as they were.
import { create, type StateCreator } from 'zustand';
import { createCanvas, type FrameCanvas, type FramePixels } from '../document/canvas';
import { type FrameBitmap, FrameBitmapStore } from '../document/frameBitmapStore';
import { findFrameLimit } from '../document/frameLimits';
import {
  bumpRevision,
  clampIndex,
  createSpriteFrame,
  DEFAULT_EXPORT_SETTINGS,
  type ExportSettings,
  newSpriteId,
  type Point,
  type Rect,
  type SpriteFrame,
  type SpriteProject,
  UNTITLED,
} from '../document/spriteProject';
import {
  type AlphaFixSettings,
  type CleanupSettings,
  type ColorKeySettings,
  type DeAliasSettings,
  defaultCleanupSettings,
} from './cleanupSettings';
import { abandonLoads } from './loads';
import type { PixelEdit } from './pixelEdit';
import { UndoHistory } from './undoHistory';
import { settle } from './unfinishedWork';

export type SpriteTool = 'brush' | 'eraser' | 'eyedropper' | 'marquee' | 'move' | 'pan' | 'pivot' | 'socket' | 'hitbox';

export interface SpriteQaIssue {
  id: string;
  severity: 'error' | 'warning' | 'info';
  code: string;
  /** null: the whole animation. */
  frameIndex: number | null;
  message: string;
  dismissed: boolean;
}

interface Brush {
  color: string;
  opacity: number;
  size: number;
  hard: boolean;
}

/** In the coordinates of the frame's bitmap. */
export interface SpriteSelection {
  rect: Rect | null;
  floating: FloatingPixels | null;
}

/** Pixels that were lifted out of their frame and are being moved. From lifting to putting down it is one undo step. */
interface FloatingPixels {
  frameId: string;
  canvas: FrameCanvas;
  x: number;
  y: number;
  /** The rounding error of the centre: rotated back, the pixels lie where they were. */
  drift: Point;
  /** The edit that cut them out. */
  edit: PixelEdit;
}

interface View {
  zoom: number;
  pan: Point;
  showGrid: boolean;
  showPixelGrid: boolean;
  showGuides: boolean;
  background: 'checker' | 'dark' | 'light' | 'custom';
  customBackground: string;
  showGroundLine: boolean;
}

interface OnionSkin {
  enabled: boolean;
  before: number;
  after: number;
  opacity: number;
  tint: boolean;
}

interface Playback {
  playing: boolean;
  loop: boolean;
  speed: number;
  playIndex: number;
}

interface SpriteEditorData {
  project: SpriteProject | null;
  currentIndex: number;
  /** Ascending, never empty. */
  selectedIndices: number[];
  tool: SpriteTool;
  brush: Brush;
  selection: SpriteSelection;
  view: View;
  onion: OnionSkin;
  compare: 'off' | 'overlay-prev' | 'overlay-next' | 'blink';
  compareOpacity: number;
  playback: Playback;
  cleanup: CleanupSettings;
  /** The cleaned copy of a frame, shown in its place. */
  cleanupPreview: { frameId: string; canvas: FramePixels } | null;
  /** Raised to ask the stage to fit the view; also before there is a stage. */
  fitRequest: number;
  qaIssues: SpriteQaIssue[];
  /** Raised with every change of a bitmap. */
  bitmapEpoch: number;
  statusMessage: string;
  dirty: boolean;
}

interface SpriteEditorActions {
  /** The frames' bitmaps must be in the store already. */
  loadProject(project: SpriteProject): void;
  newBlankProject(width: number, height: number): void;
  renameProject(name: string): void;
  setMode(mode: SpriteProject['mode']): void;
  markDirty(): void;
  setStatus(statusMessage: string): void;

  setCurrentIndex(index: number): void;
  selectFrames(indices: readonly number[], currentIndex?: number): void;
  toggleSelectFrame(index: number): void;
  extendSelectTo(index: number): void;

  reorderFrame(from: number, to: number): void;
  duplicateFrames(indices: readonly number[]): void;
  deleteFrames(indices: readonly number[]): void;
  insertBlankFrame(position: number): void;
  /** `goesOn`: merges with the last undo step, as while somebody types or holds a key. */
  setFrameDuration(indices: readonly number[], milliseconds: number, goesOn?: boolean): void;
  setFrameOffset(indices: readonly number[], dx: number, dy: number, goesOn?: boolean): void;
  updateFrame(index: number, change: Partial<SpriteFrame>, label?: string): void;
  updateFrames(
    indices: readonly number[],
    change: (frame: SpriteFrame) => SpriteFrame,
    label: string,
    goesOn?: boolean,
  ): void;

  /** After painting into a frame's bitmap, anywhere or only in this area. */
  touchBitmap(frameId: string, area?: Rect): void;

  setTool(tool: SpriteTool): void;
  setBrush(change: Partial<Brush>): void;
  setSelection(change: Partial<SpriteSelection>): void;
  setView(change: Partial<View>): void;
  setOnion(change: Partial<OnionSkin>): void;
  setPlayback(change: Partial<Playback>): void;
  setCompare(compare: SpriteEditorData['compare']): void;
  setCompareOpacity(opacity: number): void;
  requestFit(): void;
  setCleanup(change: Partial<CleanupSettings>): void;
  setDeAlias(change: Partial<DeAliasSettings>): void;
  setColorKey(change: Partial<ColorKeySettings>): void;
  setAlphaFix(change: Partial<AlphaFixSettings>): void;
  setCleanupPreview(preview: SpriteEditorData['cleanupPreview']): void;
  setExportSettings(change: Partial<ExportSettings>): void;
  setQaIssues(issues: SpriteQaIssue[]): void;
  dismissQaIssue(id: string): void;
}

export type SpriteEditorState = SpriteEditorData & SpriteEditorActions;

export const NO_SELECTION: SpriteSelection = { rect: null, floating: null };

/** Of an animation that hasn't been checked since it was opened. */
export const NOT_CHECKED: SpriteQaIssue[] = [];

/** What belongs to the open animation; the rest are the tools. */
const emptyDocument = () => ({
  project: null,
  currentIndex: 0,
  selectedIndices: [0],
  selection: NO_SELECTION,
  qaIssues: NOT_CHECKED,
  cleanupPreview: null,
  bitmapEpoch: 0,
  statusMessage: 'Ready',
  dirty: false,
});

const initialData = (): SpriteEditorData => ({
  ...emptyDocument(),
  tool: 'brush',
  brush: { color: '#e8eef8', opacity: 1, size: 2, hard: true },
  view: {
    zoom: 4,
    pan: { x: 0, y: 0 },
    showGrid: false,
    showPixelGrid: false,
    showGuides: true,
    background: 'checker',
    customBackground: '#20262f',
    showGroundLine: false,
  },
  onion: { enabled: false, before: 1, after: 1, opacity: 0.35, tint: true },
  compare: 'off',
  compareOpacity: 0.5,
  playback: { playing: false, loop: true, speed: 1, playIndex: 0 },
  cleanup: defaultCleanupSettings(),
  fitRequest: 0,
});

const currentFrameId = ({ project, currentIndex }: SpriteEditorData) => project?.frames[currentIndex]?.id;

/** A selection belongs to its frame: whatever shows another one drops it. Pixels that float have come down before. */
function selectionOfOneFrame(actions: StateCreator<SpriteEditorState>): StateCreator<SpriteEditorState> {
  return (set, get, api) => {
    const keepToFrame: typeof set = (partial) =>
      set((state) => {
        const change = typeof partial === 'function' ? partial(state) : partial;
        const moved = currentFrameId({ ...state, ...change }) !== currentFrameId(state);
        return moved ? { ...change, selection: NO_SELECTION } : change;
      });
    api.setState = keepToFrame;
    return actions(keepToFrame, get, api);
  };
}

const ascending = (indices: Iterable<number>) => [...new Set(indices)].sort((a, b) => a - b);

const actions: StateCreator<SpriteEditorState> = (set, get) => {
  const showFrames = (frames: SpriteFrame[], index: number) => {
    const { project } = get();
    if (!project) return;
    set({
      project: { ...bumpRevision(project), frames },
      currentIndex: index,
      selectedIndices: [index],
      dirty: true,
    });
  };
  /** Replaces the list of frames, as an undo step; each side names the frame that it shows. */
  const changeFrames = (label: string, frames: SpriteFrame[], index: number, indexBefore: number) => {
    const before = get().project?.frames;
    if (!before) return;
    /** Bitmaps of the frames that only the other side has: they go when the step is forgotten. */
    const away = new Map<string, FrameBitmap>();
    const show = (list: SpriteFrame[], at: number) => {
      const left = get().project?.frames ?? [];
      for (const [id, bitmap] of away) FrameBitmapStore.restore(id, bitmap);
      away.clear();
      showFrames(list, at);
      const shown = new Set(list.map(({ id }) => id));
      for (const { id } of left) {
        const bitmap = shown.has(id) ? undefined : FrameBitmapStore.delete(id);
        if (bitmap) away.set(id, bitmap);
      }
    };
    show(frames, index);
    UndoHistory.push({
      label,
      undo: () => show(before, indexBefore),
      redo: () => show(frames, index),
      bytes: () => [...away.values()].reduce((sum, { canvas }) => sum + canvas.width * canvas.height * 4, 0),
    });
  };
  /** Past the limits a project could be saved, but not opened again. */
  const hasRoomFor = (added: number): boolean => {
    const { project } = get();
    const limit = project && findFrameLimit(project.canvasWidth, project.canvasHeight, project.frames.length + added);
    if (limit) set({ statusMessage: limit });
    return !limit;
  };
  const changeProject = (change: Partial<SpriteProject>) =>
    set(({ project }) => (project ? { project: { ...bumpRevision(project), ...change }, dirty: true } : {}));

  return {
    ...initialData(),

    loadProject: (project) => {
      settle();
      UndoHistory.clear();
      set((state) => ({
        ...emptyDocument(),
        project,
        bitmapEpoch: state.bitmapEpoch,
        playback: { ...state.playback, playing: false },
        statusMessage: `Loaded "${project.name}" · ${project.frames.length} ${project.frames.length === 1 ? 'frame' : 'frames'}`,
      }));
    },
    newBlankProject: (width, height) => {
      const frame = createSpriteFrame();
      const project: SpriteProject = {
        schemaVersion: 1,
        id: newSpriteId('prj'),
        name: UNTITLED,
        canvasWidth: width,
        canvasHeight: height,
        mode: 'pixel',
        frames: [frame],
        source: {
          fileName: null,
          kind: 'blank',
          importedAt: Date.now(),
          originalFrameCount: 1,
          originalLoopCount: 0,
        },
        exportSettings: { ...DEFAULT_EXPORT_SETTINGS },
        revision: 0,
      };
      showLoadedProject(project, new Map([[frame.id, createCanvas(width, height)]]));
    },
    renameProject: (name) => changeProject({ name }),
    setMode: (mode) => changeProject({ mode }),
    markDirty: () => set({ dirty: true }),
    setStatus: (statusMessage) => set({ statusMessage }),

    setCurrentIndex: (index) => {
      const { project } = get();
      if (!project) return;
      settle();
      const currentIndex = clampIndex(index, project.frames.length);
      set({ currentIndex, selectedIndices: [currentIndex], selection: NO_SELECTION });
    },
    selectFrames: (indices, current) => {
      const count = get().project?.frames.length ?? 0;
      const selectedIndices = ascending(indices).filter((index) => index >= 0 && index < count);
      const first = selectedIndices[0];
      if (first === undefined) return;
      const currentIndex = clampIndex(current ?? first, count);
      if (currentIndex !== get().currentIndex) settle();
      set({ selectedIndices, currentIndex });
    },
    toggleSelectFrame: (index) => {
      const { selectedIndices: selected, currentIndex } = get();
      const next = selected.includes(index)
        ? selected.filter((each) => each !== index)
        : ascending([...selected, index]);
      const first = next[0];
      if (first === undefined) return;
      const stays = next.includes(currentIndex);
      if (!stays) settle();
      set({ selectedIndices: next, currentIndex: stays ? currentIndex : first });
    },
    extendSelectTo: (index) =>
      set(({ currentIndex }) => {
        const from = Math.min(currentIndex, index);
        return { selectedIndices: Array.from({ length: Math.abs(currentIndex - index) + 1 }, (_, i) => from + i) };
      }),

    reorderFrame: (from, to) => {
      settle();
      const frames = get().project?.frames;
      const moved = frames?.[from];
      if (!frames || !moved || from === to) return;
      changeFrames('Reorder frame', frames.toSpliced(from, 1).toSpliced(to, 0, moved), to, from);
    },
    duplicateFrames: (indices) => {
      settle();
      const frames = get().project?.frames;
      const sources = ascending(indices).filter((index) => frames?.[index]);
      const [first, last] = [sources[0], sources.at(-1)];
      if (!frames || first === undefined || last === undefined || !hasRoomFor(sources.length)) return;
      const copies = sources.flatMap((index) => (frames[index] ? [copyFrame(frames[index])] : []));
      const label = `Duplicate ${copies.length} frame(s)`;
      changeFrames(label, frames.toSpliced(last + 1, 0, ...copies), last + 1, first);
    },
    deleteFrames: (indices) => {
      settle();
      const frames = get().project?.frames;
      if (!frames || indices.length === 0) return;
      if (indices.length >= frames.length) {
        set({ statusMessage: 'Cannot delete every frame — a sprite needs at least one.' });
        return;
      }
      const left = frames.filter((_, index) => !indices.includes(index));
      const shown = clampIndex(Math.min(...indices), left.length);
      changeFrames(`Delete ${indices.length} frame(s)`, left, shown, clampIndex(indices[0] ?? 0, frames.length));
    },
    insertBlankFrame: (position) => {
      settle();
      const { project } = get();
      if (!project || !hasRoomFor(1)) return;
      const { frames, canvasWidth, canvasHeight } = project;
      const frame = createSpriteFrame(frames[clampIndex(position - 1, frames.length)]?.durationMs);
      FrameBitmapStore.ensure(frame.id, canvasWidth, canvasHeight);
      const before = clampIndex(position, frames.length);
      changeFrames('Insert blank frame', frames.toSpliced(position, 0, frame), position, before);
    },
    setFrameDuration: (indices, milliseconds, goesOn) => {
      const durationMs = Math.max(10, Math.min(10_000, Math.floor(milliseconds + 0.5)));
      get().updateFrames(indices, (frame) => ({ ...frame, durationMs }), 'Change duration', goesOn);
    },
    setFrameOffset: (indices, dx, dy, goesOn) => {
      const move = ({ x, y }: Point) => ({ x: x + dx, y: y + dy });
      get().updateFrames(indices, (frame) => ({ ...frame, offset: move(frame.offset) }), 'Nudge frame', goesOn);
    },
    updateFrame: (index, change, label = 'Edit frame') =>
      get().updateFrames([index], (frame) => ({ ...frame, ...change }), label),
    updateFrames: (indices, change, label, goesOn) => {
      settle();
      const before = get().project?.frames;
      if (!before) return;
      const frames = before.map((frame, index) => (indices.includes(index) ? change(frame) : frame));
      changeProject({ frames });
      const undo = () => changeProject({ frames: before });
      const frameIds = before.flatMap(({ id }, index) => (indices.includes(index) ? [id] : []));
      UndoHistory.push({ label, undo, redo: () => changeProject({ frames }), frameIds }, goesOn);
    },

    touchBitmap: (frameId, area) => {
      FrameBitmapStore.touch(frameId, area);
      set(({ bitmapEpoch, cleanupPreview }) => ({
        bitmapEpoch: bitmapEpoch + 1,
        dirty: true,
        // A stale preview would hide the stroke.
        cleanupPreview: cleanupPreview?.frameId === frameId ? null : cleanupPreview,
      }));
    },

    setTool: (tool) => set({ tool }),
    setBrush: (change) => set(({ brush }) => ({ brush: { ...brush, ...change } })),
    setSelection: (change) => set(({ selection }) => ({ selection: { ...selection, ...change } })),
    setView: (change) => set(({ view }) => ({ view: { ...view, ...change } })),
    setOnion: (change) => set(({ onion }) => ({ onion: { ...onion, ...change } })),
    setPlayback: (change) => set(({ playback }) => ({ playback: { ...playback, ...change } })),
    setCompare: (compare) => set({ compare }),
    setCompareOpacity: (opacity) => set({ compareOpacity: Math.max(0.05, Math.min(1, opacity)) }),
    requestFit: () => set(({ fitRequest }) => ({ fitRequest: fitRequest + 1 })),
    setCleanup: (change) => set(({ cleanup }) => ({ cleanup: { ...cleanup, ...change } })),
    setDeAlias: (change) =>
      set(({ cleanup }) => ({ cleanup: { ...cleanup, deAlias: { ...cleanup.deAlias, ...change } } })),
    setColorKey: (change) =>
      set(({ cleanup }) => ({ cleanup: { ...cleanup, colorKey: { ...cleanup.colorKey, ...change } } })),
    setAlphaFix: (change) =>
      set(({ cleanup }) => ({ cleanup: { ...cleanup, alphaFix: { ...cleanup.alphaFix, ...change } } })),
    setCleanupPreview: (cleanupPreview) => set({ cleanupPreview }),
    setExportSettings: (change) => {
      const { project } = get();
      if (project) changeProject({ exportSettings: { ...project.exportSettings, ...change } });
    },
    setQaIssues: (qaIssues) => set({ qaIssues }),
    dismissQaIssue: (id) =>
      set(({ qaIssues }) => ({
        qaIssues: qaIssues.map((issue) => (issue.id === id ? { ...issue, dismissed: true } : issue)),
      })),
  };
};

export const SpriteEditorStore = create<SpriteEditorState>()(selectionOfOneFrame(actions));

/** Undo and redo go to a frame that they change, unless one is in view. If it is selected, the selection stays. */
UndoHistory.showFramesWith((frameIds) => {
  const { project, currentIndex, selectedIndices, selectFrames, setCurrentIndex } = SpriteEditorStore.getState();
  const frames = project?.frames ?? [];
  if (frameIds.includes(frames[currentIndex]?.id ?? '')) return;
  const changed = frameIds.map((frameId) => frames.findIndex(({ id }) => id === frameId)).filter((index) => index >= 0);
  const selected = changed.find((index) => selectedIndices.includes(index));
  if (selected !== undefined) selectFrames(selectedIndices, selected);
  else if (changed[0] !== undefined) setCurrentIndex(changed[0]);
});

/** Whether nobody has changed the open animation meanwhile, nor moved pixels that float. */
export const isSameWork = (one: SpriteEditorState, other: SpriteEditorState): boolean =>
  one.project === other.project &&
  one.bitmapEpoch === other.bitmapEpoch &&
  one.selection.floating === other.selection.floating;

/** Shows an animation with its pixels. Everything must be decoded: until then the open one stays as it is. */
export function showLoadedProject(project: SpriteProject, bitmaps: ReadonlyMap<string, FrameCanvas>): void {
  abandonLoads();
  settle();
  FrameBitmapStore.clear();
  for (const frame of project.frames) {
    FrameBitmapStore.set(frame.id, bitmaps.get(frame.id) ?? createCanvas(project.canvasWidth, project.canvasHeight));
  }
  SpriteEditorStore.getState().loadProject(project);
}

/** The document goes, its pixels and its history with it; the tools stay as they are. */
export function resetSpriteEditor(): void {
  abandonLoads();
  settle();
  UndoHistory.clear();
  FrameBitmapStore.clear();
  SpriteEditorStore.setState(emptyDocument());
}

/** For tools while they drag: no step, no revision. The end of the drag pushes one step for all of it. */
export function patchFrameDirect(index: number, change: Partial<SpriteFrame>): void {
  SpriteEditorStore.setState(({ project }) =>
    project
      ? {
          project: {
            ...project,
            frames: project.frames.map((frame, at) => (at === index ? { ...frame, ...change } : frame)),
          },
          dirty: true,
        }
      : {},
  );
}

function copyFrame(frame: SpriteFrame): SpriteFrame {
  const copy = structuredClone(frame);
  const renew = <T extends { id: string }>(parts: T[], prefix: string) =>
    parts.map((part) => ({ ...part, id: newSpriteId(prefix) }));
  const id = newSpriteId('frm');
  FrameBitmapStore.clone(frame.id, id);
  return {
    ...copy,
    id,
    sockets: renew(copy.sockets, 'sock'),
    hitboxes: renew(copy.hitboxes, 'hb'),
    events: renew(copy.events, 'evt'),
  };
}
