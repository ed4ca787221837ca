// What the Fix tab and the canvas stage share, without any screen.
import { type FrameCanvas, type FramePixels, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { askWorker } from '../workers/pixelWorkers';
import { isCleanupEnabled } from './cleanPixels';
import { rgbToHex } from './colors';
import { isLarge, runCleanupPipeline } from './runCleanupPipeline';

/**
 * Goes up with each request and each clearing. A request that finds another number here than its
 * own has been overtaken.
 */
let newest = 0;

export function clearCleanupPreview(): void {
  // Counts even when no preview is shown: a worker may still be busy with one, and its result must
  // not appear after the clearing.
  newest += 1;
  const { cleanupPreview, setCleanupPreview } = SpriteEditorStore.getState();
  if (cleanupPreview) setCleanupPreview(null);
}

/** Shows the current frame as the cleanup would leave it. Only the latest request counts. */
export function refreshCleanupPreview(): void {
  const { project, currentIndex, cleanup, playback, selection, setCleanupPreview } = SpriteEditorStore.getState();
  const frame = project?.frames[currentIndex];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  if (!bitmap || !cleanup.preview || playback.playing || !isCleanupEnabled(cleanup)) {
    clearCleanupPreview();
    return;
  }
  newest += 1;
  const own = newest;
  // Noted before the work starts, so that painting in the meantime can be noticed when the result
  // arrives.
  const version = FrameBitmapStore.version(frame.id);
  const show = (canvas: FramePixels) => {
    // A stale preview is dropped: painting has requested the next one.
    const isCurrent = own === newest && version === FrameBitmapStore.version(frame.id);
    if (isCurrent) setCleanupPreview({ frameId: frame.id, canvas });
  };
  if (!isLarge(bitmap)) {
    show(runCleanupPipeline(bitmap, cleanup, selection.rect));
    return;
  }
  // The reply comes later, when the user may have painted or asked again; show then compares both
  // numbers before it sets anything.
  askWorker({ kind: 'preview', settings: cleanup, area: selection.rect, bitmap: () => bitmap }).then(
    show,
    (error: unknown) => console.warn('[sprite-cleanup] no preview:', error),
  );
}

/** The next click on the canvas picks the colour that goes. */
export function startColorKeyPick(): void {
  const { setColorKey, setTool, setStatus } = SpriteEditorStore.getState();
  setColorKey({ picking: true });
  setTool('eyedropper');
  setStatus('Click the background on the canvas to key that color.');
}

export function pickColorKey(bitmap: FrameCanvas, x: number, y: number): void {
  const { setColorKey, setStatus } = SpriteEditorStore.getState();
  // Rounding down matters left of and above the frame: -0.3 becomes -1 and is refused, where
  // cutting off the fraction would give 0.
  const seed = { x: Math.floor(x), y: Math.floor(y) };
  if (seed.x < 0 || seed.y < 0 || seed.x >= bitmap.width || seed.y >= bitmap.height) {
    setStatus('Pick inside the frame.');
    return;
  }
  const { data, width } = readPixels(bitmap);
  // Four bytes for each pixel, row after row: in a frame 8 wide, the seed 3, 2 is pixel 19 and
  // starts at byte 76.
  const [r = 0, g = 0, b = 0, alpha = 0] = data.subarray((seed.y * width + seed.x) * 4);
  const color = rgbToHex(r, g, b);
  // The seed is kept with the colour, as the contiguous mode starts its fill there.
  setColorKey({ color, seed, picking: false, enabled: true });
  setStatus(`Keyed ${color}${alpha === 0 ? ' (already transparent here)' : ''}`);
  // Has to come after setColorKey, since it reads the settings from the store again.
  refreshCleanupPreview();
}
