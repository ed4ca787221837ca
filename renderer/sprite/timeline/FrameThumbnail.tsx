import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { FrameBitmapStore } from '../document/frameBitmapStore';

const SIDE = 56;

const watched = new WeakMap<Element, (isNear: boolean) => void>();
let observer: IntersectionObserver | null = null;

/** Tells whenever the element comes near to what is shown, or is scrolled away. */
function watchNearness(element: Element, tell: (isNear: boolean) => void): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) watched.get(target)?.(isIntersecting);
    },
    { scrollMargin: '600px' },
  );
  watched.set(element, tell);
  observer.observe(element);
  return () => {
    observer?.unobserve(element);
    watched.delete(element);
  };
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
  // Hundreds of pictures at once would keep everybody waiting who opens a long animation.
  const [isNear, setIsNear] = useState(false);
  useEffect(() => (surface.current ? watchNearness(surface.current, setIsNear) : undefined), []);
  useLayoutEffect(() => {
    if (!isNear) return;
    const { frameId, canvasW, canvasH, offsetX, offsetY } = props;
    const context = surface.current?.getContext('2d');
    if (!context) return;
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
  }, [props, isNear]);
  return <canvas ref={surface} width={SIDE} height={SIDE} className="sprite-frame__picture" />;
});
