import type { RefObject } from 'react';
import { type Shortcut, shortcutText, useShortcuts } from '../../ui';
import { spriteTools } from '../stage/spriteTools';
import { clampZoom } from '../stage/stageGeometry';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { NO_SELECTION, SpriteEditorStore, type SpriteTool } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { settle } from '../state/unfinishedWork';
import { deleteSelectionPixels, nudgeSelectionOrFrames } from './editingCommands';
import { togglePlayback } from './playback';

const editor = () => SpriteEditorStore.getState();

function undoStep(): void {
  const label = UndoHistory.undo();
  editor().setStatus(label === undefined ? 'Nothing to undo' : `Undo: ${label}`);
}

function redoStep(): void {
  const label = UndoHistory.redo();
  editor().setStatus(label === undefined ? 'Nothing to redo' : `Redo: ${label}`);
}

export const duplicateSelectedFrames = (): void => editor().duplicateFrames(editor().selectedIndices);
export const insertFrameAfterCurrent = (): void => editor().insertBlankFrame(editor().currentIndex + 1);

/** Earlier or later in the animation. */
export function moveFrame(index: number, places: number): void {
  const to = index + places;
  if (editor().project?.frames[index] && editor().project?.frames[to]) editor().reorderFrame(index, to);
}

export const deleteSelectedFrames = (): void => editor().deleteFrames(editor().selectedIndices);

export const toggleOnionSkin = (): void => editor().setOnion({ enabled: !editor().onion.enabled });
export const showActualPixels = (): void => editor().setView({ zoom: 1, pan: { x: 0, y: 0 } });

const zoomBy = (factor: number) => editor().setView({ zoom: clampZoom(editor().view.zoom * factor) });

const changeBrushSize = (change: number) => {
  const { brush, setBrush } = editor();
  setBrush({ size: Math.max(1, Math.min(64, brush.size + change)) });
};

const step = (frames: number) => () => editor().setCurrentIndex(editor().currentIndex + frames);

const nudge = (dx: number, dy: number) => (event: KeyboardEvent) => {
  const distance = event.shiftKey ? 10 : 1;
  nudgeSelectionOrFrames(dx * distance, dy * distance, event.repeat);
};

function commitOrPlay(): void {
  if (!editor().selection.floating) {
    togglePlayback();
    return;
  }
  settle();
  editor().setStatus('Selection committed');
}

function deleteWhatIsSelected(): void {
  const { rect, floating } = editor().selection;
  if (rect || floating) deleteSelectionPixels();
  // Embedded, the key deletes no frames: it is too easily pressed by accident.
  else if (!SpriteEditorHostOptions.embedded) deleteSelectedFrames();
}

function leave(): void {
  settle();
  if (editor().playback.playing) togglePlayback();
  else editor().setSelection(NO_SELECTION);
}

/** Ignores key repeat: dozens of copies would push older steps out of the undo history. */
const once = (run: () => void) => (event: KeyboardEvent) => {
  if (!event.repeat) run();
};

/** The same keys as for moving tabs in the code editor. */
const withControl = (key: string) => [`Mod+Shift+${key}`, `Ctrl+Shift+${key}`];
const arrow = (key: string) => [key, `Shift+${key}`];

const toolKeyMap = Object.fromEntries<Shortcut>(
  Object.entries(spriteTools).map(([tool, { key }]) => [
    tool,
    { keys: key, run: () => editor().setTool(tool as SpriteTool) },
  ]),
) as Record<SpriteTool, Shortcut>;

/** Every key of the editor but Space, which pans: that is the stage's own. Menus and tooltips read it too. */
export const editorShortcuts = {
  undo: { keys: ['Mod+Z', 'Ctrl+Z'], run: undoStep },
  redo: { keys: ['Mod+Shift+Z', 'Ctrl+Shift+Z'], run: redoStep },
  duplicate: { keys: ['Mod+D', 'Ctrl+D'], run: once(duplicateSelectedFrames) },
  ...toolKeyMap,
  smallerBrush: { keys: '[', run: () => changeBrushSize(-1) },
  largerBrush: { keys: ']', run: () => changeBrushSize(1) },
  previousFrame: { keys: ',', run: step(-1) },
  nextFrame: { keys: '.', run: step(1) },
  fiveFramesBack: { keys: '<', run: step(-5) },
  fiveFramesOn: { keys: '>', run: step(5) },
  moveFrameBack: { keys: withControl('PageUp'), run: () => moveFrame(editor().currentIndex, -1) },
  moveFrameOn: { keys: withControl('PageDown'), run: () => moveFrame(editor().currentIndex, 1) },
  commitOrPlay: { keys: 'Enter', run: once(commitOrPlay) },
  onionSkin: { keys: ['O', 'Shift+O'], run: toggleOnionSkin },
  left: { keys: arrow('ArrowLeft'), run: nudge(-1, 0) },
  right: { keys: arrow('ArrowRight'), run: nudge(1, 0) },
  up: { keys: arrow('ArrowUp'), run: nudge(0, -1) },
  down: { keys: arrow('ArrowDown'), run: nudge(0, 1) },
  delete: { keys: ['Delete', 'Backspace'], run: deleteWhatIsSelected },
  leave: { keys: 'Escape', run: leave },
  fit: { keys: '0', run: () => editor().requestFit() },
  actualPixels: { keys: '1', run: showActualPixels },
  zoomIn: { keys: ['+', '='], run: () => zoomBy(1.25) },
  zoomOut: { keys: '-', run: () => zoomBy(1 / 1.25) },
} satisfies Record<string, Shortcut>;

type ShortcutName = keyof typeof editorShortcuts;

export const keysOf = (name: ShortcutName): string => shortcutText(editorShortcuts[name]);
/** For tooltips: "Play / pause (Enter)". */
export const withKeys = (label: string, name: ShortcutName): string => `${label} (${keysOf(name)})`;

export function useEditorShortcuts(scope: RefObject<HTMLElement | null>): void {
  const hasProject = SpriteEditorStore((state) => state.project !== null);
  useShortcuts(hasProject ? editorShortcuts : {}, scope);
}
