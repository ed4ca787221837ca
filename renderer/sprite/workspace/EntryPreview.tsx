import { useEffect, useRef } from 'react';
import { useServices } from '../../core/services';
import { LimitedRuns } from '../../projects/model/files/limitedRuns';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { watchNearness } from '../timeline/watchNearness';
import { readEntryAnimation } from './readEntryAnimation';

/** Twice the row's picture, for sharp screens. */
const SIDE = 72;
/** Animations can be large: the first rows have their pictures before the last ones are read. */
const readings = new LimitedRuns(2);

/** The middle of the animation's first frame, as a square. */
async function drawPreview(surface: HTMLCanvasElement, animation: Uint8Array<ArrayBuffer>): Promise<void> {
  const context = surface.getContext('2d');
  if (!context) return;
  const picture = await createImageBitmap(new Blob([animation]));
  const side = Math.min(picture.width, picture.height);
  context.clearRect(0, 0, SIDE, SIDE);
  context.imageSmoothingQuality = 'medium';
  context.drawImage(picture, (picture.width - side) / 2, (picture.height - side) / 2, side, side, 0, 0, SIDE, SIDE);
  picture.close();
}

/** What a saved animation looks like now. Its file is read only when the row comes near to what is shown. */
export function EntryPreview({ entry }: { entry: MediaHistoryEntry }) {
  const { scopedFs, remoteAssets } = useServices();
  const surface = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const canvas = surface.current;
    if (!canvas) return;
    let isNear = false;
    const read = async () => {
      // Rows that were scrolled past aren't read.
      if (isNear) await drawPreview(canvas, (await readEntryAnimation(scopedFs, remoteAssets, entry)).bytes);
    };
    const stopWatching = watchNearness(canvas, (near) => {
      isNear = near;
      if (near) readings.run(read).catch(() => {});
    });
    return () => {
      isNear = false;
      stopWatching();
    };
  }, [scopedFs, remoteAssets, entry]);
  return <canvas ref={surface} width={SIDE} height={SIDE} className="size-9 flex-none rounded-md bg-surface-muted" />;
}
