import type { RemoteAssets } from '../../generation/remoteAssets';

/** Clipboards take no other pictures. */
async function convertToPng(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  try {
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('Canvas 2D context unavailable');
    context.drawImage(bitmap, 0, 0);
    return await canvas.convertToBlob({ type: 'image/png' });
  } finally {
    bitmap.close();
  }
}

export async function copyImageAsPng(remoteAssets: Pick<RemoteAssets, 'readBlob'>, source: string): Promise<void> {
  const picture = await remoteAssets.readBlob(source);
  const png = picture.type === 'image/png' ? picture : await convertToPng(picture);
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
}
