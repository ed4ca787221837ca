import { useEffect, useRef } from 'react';
import { useServices } from '../../core/services';
import { LimitedRuns } from '../../projects/model/files/limitedRuns';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { watchNearness } from '../timeline/watchNearness';
import { animationOf, readEntryAnimation } from './readEntryAnimation';

/** Twice the row's picture, for sharp screens. */
const SIDE = 72;
/** Animations can be large: the first rows have their pictures before the last ones are read. */
const readings = new LimitedRuns(2);

/** Of 20 KB each, by entry and state of its file: large animations aren't read whenever the tab is opened. */
const previews = new Map<string, ImageBitmap>();

/** The middle of the animation's first frame, as a square. */
async function makePreview(animation: Uint8Array<ArrayBuffer>): Promise<ImageBitmap> {
  const picture = await createImageBitmap(new Blob([animation]));
  const side = Math.min(picture.width, picture.height);
  const [left, top] = [(picture.width - side) / 2, (picture.height - side) / 2];
  const size = { resizeWidth: SIDE, resizeHeight: SIDE, resizeQuality: 'medium' } as const;
  return createImageBitmap(picture, left, top, side, side, size).finally(() => picture.close());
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
      if (!isNear) return;
      const path = animationOf(entry)?.localPath;
      const state = JSON.stringify([entry.id, path && (await scopedFs.stat(path))]);
      const preview =
        previews.get(state) ?? (await makePreview((await readEntryAnimation(scopedFs, remoteAssets, entry)).bytes));
      previews.set(state, preview);
      const context = canvas.getContext('2d');
      context?.clearRect(0, 0, SIDE, SIDE);
      context?.drawImage(preview, 0, 0);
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
