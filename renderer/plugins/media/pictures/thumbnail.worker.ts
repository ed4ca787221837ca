// Makes small copies of large pictures: decoded here, they cost the page neither time nor memory.
import type { ThumbnailAnswer, ThumbnailRequest } from './thumbnails';

const scope = self as unknown as {
  postMessage(message: ThumbnailAnswer): void;
  addEventListener(type: 'message', listener: (event: MessageEvent<ThumbnailRequest>) => void): void;
};

scope.addEventListener('message', async ({ data: { id, source, size } }) => {
  try {
    scope.postMessage({ id, picture: await shrink(await (await fetch(source)).blob(), size) });
  } catch {
    scope.postMessage({ id });
  }
});

async function shrink(picture: Blob, size: number): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const scale = size / Math.max(bitmap.width, bitmap.height);
  // Pixel art stays as it is.
  if (scale >= 1) return picture;
  const canvas = new OffscreenCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
  const context = canvas.getContext('2d');
  if (!context) return picture;
  context.imageSmoothingQuality = 'high';
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.85 });
}
