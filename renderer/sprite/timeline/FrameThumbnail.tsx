import { memo, useEffect, useRef, useState } from 'react';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { watchNearness } from './watchNearness';

const SIDE = 56;

/** Pictures that are due. Each screen frame draws a few: many at once would hold up the page. */
const due = new Set<() => void>();
const PAINTING_MS = 3;

function paintDue(): void {
  const end = performance.now() + PAINTING_MS;
  try {
    for (const paint of due) {
      due.delete(paint);
      paint();
      if (performance.now() > end) break;
    }
  } finally {
    // One that fails doesn't leave the others behind.
    if (due.size > 0) requestAnimationFrame(paintDue);
  }
}

function paintSoon(paint: () => void): () => void {
  // Two frames later: the first shows people's change without delay.
  if (due.size === 0) requestAnimationFrame(() => requestAnimationFrame(paintDue));
  due.add(paint);
  return () => due.delete(paint);
}

interface FrameThumbnailProps {
  frameId: string;
  /** Of the frame's bitmap: it is drawn again only when this changes. */
  version: number;
  canvasW: number;
  canvasH: number;
  offsetX: number;
  offsetY: number;
}

export const FrameThumbnail = memo(function FrameThumbnail(props: FrameThumbnailProps) {
  const surface = useRef<HTMLCanvasElement>(null);
  // Drawn lazily: hundreds of pictures at once would delay the opening of a long animation.
  const [isNear, setIsNear] = useState(false);
  useEffect(() => (surface.current ? watchNearness(surface.current, setIsNear) : undefined), []);
  useEffect(() => {
    const context = isNear && surface.current?.getContext('2d');
    return context ? paintSoon(() => paintFrame(context, props)) : undefined;
  }, [props, isNear]);
  return <canvas ref={surface} width={SIDE} height={SIDE} className="sprite-frame__picture" />;
});

function paintFrame(context: CanvasRenderingContext2D, frame: FrameThumbnailProps): void {
  const { frameId, canvasW, canvasH, offsetX, offsetY } = frame;
  context.clearRect(0, 0, SIDE, SIDE);
  const bitmap = FrameBitmapStore.get(frameId);
  if (!bitmap) return;
  const scale = Math.min(SIDE / canvasW, SIDE / canvasH);
  const [width, height] = [canvasW * scale, canvasH * scale];
  const [left, top] = [(SIDE - width) / 2, (SIDE - height) / 2];
  context.save();
  context.beginPath();
  context.rect(left, top, width, height);
  context.clip();
  context.imageSmoothingEnabled = false;
  context.drawImage(bitmap, left + offsetX * scale, top + offsetY * scale, width, height);
  context.restore();
}
