import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';

const IMAGE_PREVIEW_MAX_BYTES = 20 * 1024 * 1024;

const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['apng', 'image/apng'],
]);

/** The type of a picture that the editor shows as one; null for everything that it opens as a text. */
export const isPreviewableImage = (fileName: string): string | null =>
  MIME_TYPES.get(/\.([^.]*)$/.exec(fileName)?.[1]?.toLowerCase() ?? '') ?? null;

/** A picture of the code folder as a data URL. */
export async function readImagePreview(
  fs: Pick<ScopedFileSystem, 'stat' | 'readFileBase64'>,
  path: string,
  fileName: string,
): Promise<string> {
  const type = isPreviewableImage(fileName);
  if (!type) throw new Error('This image format is not supported for preview.');
  const { isFile, size } = await fs.stat(path);
  if (!isFile || size > IMAGE_PREVIEW_MAX_BYTES) throw new Error('Image preview is limited to files up to 20 MB.');
  return `data:${type};base64,${(await fs.readFileBase64(path)).contentsBase64}`;
}
