import type { AppServices } from '../../../core/services';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { savedPath } from '../../generation/keepResult';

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

/** Not every address lets pages read it: then the project's file stands in. */
export async function copyImageAsPng(
  { remoteAssets, scopedFs }: Pick<AppServices, 'remoteAssets' | 'scopedFs'>,
  source: string,
  output: MediaHistoryOutput,
): Promise<void> {
  const picture = await remoteAssets.readBlob(source).catch(async (error: unknown) => {
    const place = await savedPath(output);
    if (!place) throw error;
    const { mimeHint, contentsBase64 } = await scopedFs.readFileBase64(place);
    return remoteAssets.readBlob(`data:${mimeHint || 'image/png'};base64,${contentsBase64}`);
  });
  const png = picture.type === 'image/png' ? picture : await convertToPng(picture);
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
}
