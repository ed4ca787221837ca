/** The image as a data URL, its longer side no longer than the size. Of a moving image only the first picture stays. */
export async function shrinkImage(file: Blob, size: number): Promise<string> {
  const image = await createImageBitmap(file).catch((cause: unknown) => {
    throw new Error('Could not read the image file.', { cause });
  });
  const scale = Math.min(1, size / Math.max(image.width, image.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(image.width * scale));
  canvas.height = Math.max(1, Math.round(image.height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Could not read the image file.');
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  image.close();
  return canvas.toDataURL('image/webp', 0.85);
}
