// Makes small copies of large pictures: decoded here, they cost the page neither time nor memory.
import { LARGE_FILE, type ThumbnailAnswer, type ThumbnailRequest } from './thumbnailMessages';

const scope = self as unknown as {
  postMessage(message: ThumbnailAnswer): void;
  addEventListener(type: 'message', listener: (event: MessageEvent<ThumbnailRequest>) => void): void;
};

scope.addEventListener('message', async ({ data: { id, source, size } }) => {
  try {
    scope.postMessage({ id, picture: await findOrMake(source, size) });
  } catch {
    scope.postMessage({ id });
  }
});

/** Copies that were made before, also by earlier runs of the application: the pictures behind them never change. */
const CACHE = 'quorvel-thumbnails-1';
const KEPT = 4000;

async function findOrMake(source: string, size: number): Promise<Blob> {
  const make = async () => shrink(await (await fetch(source)).blob(), size);
  if (!/^https?:/.test(source)) return make();
  const cache = await caches.open(CACHE);
  const key = `/thumbnails/${size}/${encodeURIComponent(source)}`;
  const known = await cache.match(key);
  if (known) return known.blob();
  const picture = await make();
  await cache.put(key, new Response(picture)).catch(() => {}); // a full disk
  void forgetOldest(cache);
  return picture;
}

let made = 0;

async function forgetOldest(cache: Cache): Promise<void> {
  made += 1;
  if (made % 100 !== 1) return;
  const keys = await cache.keys();
  for (const key of keys.slice(0, Math.max(0, keys.length - KEPT))) await cache.delete(key);
}

async function shrink(picture: Blob, size: number): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const scale = Math.min(1, size / Math.max(bitmap.width, bitmap.height));
  // Pixel art stays as it is.
  if (scale === 1 && picture.size <= LARGE_FILE) return picture;
  const canvas = new OffscreenCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
  const context = canvas.getContext('2d');
  if (!context) return picture;
  context.imageSmoothingQuality = 'high';
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.85 });
}
