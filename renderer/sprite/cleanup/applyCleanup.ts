import { landSelection, samePlaceIn } from '../commands/floatingSelection';
import type { FrameCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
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
  frameId: string;
  change: FrameChange | null;
  /** The bitmap that it was made from, and its version then. */
  source: FrameCanvas;
  version: number;
}

const isCurrent = ({ frameId, source, version }: CleanFrame) =>
  FrameBitmapStore.get(frameId) === source && FrameBitmapStore.version(frameId) === version;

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
  const areas = new Map(
    frames.map((frame) => [frame.id, selected && current ? samePlaceIn(frame, selected, current) : null]),
  );
  const areaIn = (frameId: string) => areas.get(frameId) ?? null;
  const begin = (frameId: string) => {
    const source = FrameBitmapStore.get(frameId);
    return source && { frameId, source, version: FrameBitmapStore.version(frameId) };
  };

  const pixels = frames.length * project.canvasWidth * project.canvasHeight;
  let cleaned: CleanFrame[] = [];
  if (pixels <= MOST_PIXELS_AT_ONCE) {
    cleaned = frames.flatMap(({ id: frameId }) => {
      const start = begin(frameId);
      if (!start) return [];
      return [{ ...start, change: findCleanupChange(start.source, cleanup, areaIn(frameId)) }];
    });
  } else {
    let open = frames.map(({ id }) => id);
    while (open.length > 0) {
      const results = await Promise.all(
        open.map(async (frameId): Promise<CleanFrame | null> => {
          let start = begin(frameId);
          if (!start) return null;
          const change = await findCleanupChangeInWorker(
            () => {
              // Read again: somebody may have painted while this task waited for a worker.
              start = begin(frameId) ?? start;
              if (!start) throw new Error('The frame is gone.');
              return start.source;
            },
            cleanup,
            areaIn(frameId),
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
      open = cleaned.filter((frame) => !isCurrent(frame)).map(({ frameId }) => frameId);
      cleaned = cleaned.filter(isCurrent);
      open = open.filter((frameId) => FrameBitmapStore.get(frameId));
    }
  }

  const edit = new PixelEdit();
  for (const { frameId, change } of cleaned) if (change) edit.replace(frameId, change);
  edit.commit(`Cleanup ${cleaned.length} frame(s)`);
  clearCleanupPreview();
  const where = selected ? ' inside the selection' : '';
  setStatus(`Cleanup applied to ${cleaned.length} frame(s)${where} — Ctrl+Z undoes all of it`);
}
