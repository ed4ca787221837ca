import { landSelection, samePlaceIn } from '../commands/floatingSelection';
import type { FrameCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { SpriteFrame } from '../document/spriteProject';
import { type FrameChange, PixelEdit } from '../state/pixelEdit';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { settle } from '../state/unfinishedWork';
import { MOST_PIXELS_AT_ONCE } from '../workers/pixelWorkers';
import { isCleanupEnabled } from './cleanPixels';
import { clearCleanupPreview } from './cleanupPreview';
import { findCleanupChange, findCleanupChangeInWorker } from './runCleanupPipeline';

export function cleanupScopeIndices(): number[] {
  const { project, cleanup, selectedIndices, currentIndex } = SpriteEditorStore.getState();
  if (!project) return [];
  if (cleanup.scope === 'all') return project.frames.map((_, index) => index);
  return cleanup.scope === 'selected' ? selectedIndices : [currentIndex];
}

interface CleanFrame {
  frame: SpriteFrame;
  change: FrameChange | null;
  /** The bitmap that it was made from, and its version then. */
  source: FrameCanvas;
  version: number;
}

const isCurrent = ({ frame: { id }, source, version }: CleanFrame) =>
  FrameBitmapStore.get(id) === source && FrameBitmapStore.version(id) === version;

/** Cleans the frames of the scope as one step. Nothing is written before all are done. */
export async function applyCleanupToFrames(): Promise<void> {
  const { project, currentIndex, cleanup, setStatus } = SpriteEditorStore.getState();
  if (!project) return;
  if (!isCleanupEnabled(cleanup)) {
    setStatus('Enable a cleanup stage first (De-alias, Background key or Alpha fix).');
    return;
  }
  const frames = cleanupScopeIndices().flatMap((index) => {
    const frame = project.frames[index];
    return frame && FrameBitmapStore.get(frame.id) ? [frame] : [];
  });
  if (frames.length === 0) {
    setStatus('No frames to clean up.');
    return;
  }
  const selected = landSelection();
  const current = project.frames[currentIndex];
  const areaIn = (frame: SpriteFrame) => (selected && current ? samePlaceIn(frame, selected, current) : null);
  const begin = (frame: SpriteFrame) => {
    const source = FrameBitmapStore.get(frame.id);
    return source && { frame, source, version: FrameBitmapStore.version(frame.id) };
  };

  const pixels = frames.length * project.canvasWidth * project.canvasHeight;
  let cleaned: CleanFrame[] = [];
  if (pixels <= MOST_PIXELS_AT_ONCE) {
    cleaned = frames.flatMap((frame) => {
      const start = begin(frame);
      if (!start) return [];
      return [{ ...start, change: findCleanupChange(start.source, cleanup, areaIn(frame)) }];
    });
  } else {
    let open = frames;
    while (open.length > 0) {
      const results = await Promise.all(
        open.map(async (frame): Promise<CleanFrame | null> => {
          let start = begin(frame);
          if (!start) return null;
          const change = await findCleanupChangeInWorker(
            () => {
              // Read again: somebody may have painted while this task waited for a worker.
              start = begin(frame) ?? start;
              if (!start) throw new Error('The frame is gone.');
              return start.source;
            },
            cleanup,
            areaIn(frame),
          );
          return { ...start, change };
        }),
      );
      // Another animation is open: nothing of this one is left to clean.
      if (SpriteEditorStore.getState().project?.id !== project.id) return;
      // Ends a stroke that is still being drawn: its undo step would take the cleanup with it.
      settle();
      cleaned = [...cleaned, ...results.flatMap((result) => result ?? [])];
      // Stale results, of frames that were painted on meanwhile, are computed again.
      open = cleaned.filter((each) => !isCurrent(each)).map(({ frame }) => frame);
      cleaned = cleaned.filter(isCurrent);
      open = open.filter(({ id }) => FrameBitmapStore.get(id));
    }
  }

  const edit = new PixelEdit();
  for (const { frame, change } of cleaned) if (change) edit.replace(frame.id, change);
  const hasChanged = edit.commit(`Cleanup ${cleaned.length} frame(s)`);
  clearCleanupPreview();
  if (!hasChanged) {
    // Ctrl+Z would take back what was done before.
    setStatus('No frames to clean up.');
    return;
  }
  const where = selected ? ' inside the selection' : '';
  setStatus(`Cleanup applied to ${cleaned.length} frame(s)${where} — Ctrl+Z undoes all of it`);
}
