import { useEffect, useRef } from 'react';
import { useServices } from '../../core/services';
import { LimitedRuns } from '../../projects/model/files/limitedRuns';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { watchNearness } from '../timeline/watchNearness';
import { readEntryAnimation } from './readEntryAnimation';

/** Twice the row's picture, for sharp screens. */
const SIDE = 72;
const KEPT = 500;

/** Small copies by the ids of the entries, whose files never change. */
const copies = new Map<string, ImageBitmap>();
/** Sheets can be large: the first rows have theirs before the last ones are read. */
const readings = new LimitedRuns(2);

function keep(entryId: string, copy: ImageBitmap): void {
  copies.set(entryId, copy);
  const [oldest] = copies;
  if (copies.size <= KEPT || !oldest) return;
  copies.delete(oldest[0]);
  oldest[1].close();
}

/** The middle of the animation's first frame, as a square. */
async function makeCopy(bytes: Uint8Array<ArrayBuffer>): Promise<ImageBitmap> {
  const picture = await createImageBitmap(new Blob([bytes]));
  try {
    const side = Math.min(picture.width, picture.height);
    const [left, top] = [(picture.width - side) / 2, (picture.height - side) / 2];
    return await createImageBitmap(picture, left, top, side, side, {
      resizeWidth: SIDE,
      resizeHeight: SIDE,
      resizeQuality: 'medium',
    });
  } finally {
    picture.close();
  }
}

/** What a saved animation looks like. Its file is read only when the row comes near to what is shown. */
export function EntryPreview({ entry }: { entry: MediaHistoryEntry }) {
  const { scopedFs, remoteAssets } = useServices();
  const surface = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const canvas = surface.current;
    if (!canvas) return;
    let isNear = false;
    const show = () => {
      const copy = copies.get(entry.id);
      if (copy) canvas.getContext('2d')?.drawImage(copy, 0, 0);
      return copy !== undefined;
    };
    const read = async () => {
      // Rows that were scrolled past aren't read.
      if (!isNear || show()) return;
      keep(entry.id, await makeCopy((await readEntryAnimation(scopedFs, remoteAssets, entry)).bytes));
      show();
    };
    const stopWatching = watchNearness(canvas, (near) => {
      isNear = near;
      if (near && !show()) readings.run(read).catch(() => {});
    });
    return () => {
      isNear = false;
      stopWatching();
    };
  }, [scopedFs, remoteAssets, entry]);
  return <canvas ref={surface} width={SIDE} height={SIDE} className="size-9 flex-none rounded-md bg-surface-muted" />;
}
