// Import first in tests that draw: real canvases and pixels outside a browser.
import { Canvas, ImageData, loadImage } from '@napi-rs/canvas';

/** An image from a file, or a copy of a canvas. */
async function createImageBitmap(source: Blob | Canvas) {
  const file = source instanceof Canvas ? source.toBuffer('image/png') : Buffer.from(await source.arrayBuffer());
  const image = await loadImage(file);
  // On a busy machine it is there before its pixels are.
  await image.decode();
  return Object.assign(image, { close: () => {} });
}

Object.assign(globalThis, { OffscreenCanvas: Canvas, ImageData, createImageBitmap });
