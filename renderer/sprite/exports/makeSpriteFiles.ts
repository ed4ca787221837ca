import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { SpriteProject } from '../document/spriteProject';
import { settle } from '../state/unfinishedWork';
import type { SpriteExport, SpriteFile } from './spriteFiles';

export interface ExportRequest {
  kind: SpriteExport;
  project: SpriteProject;
  bitmaps: ReadonlyMap<string, ImageBitmap>;
}

export type ExportAnswer = { files: SpriteFile[] } | { failure: string };

/** Made in a worker, from a snapshot of the open animation. */
export async function makeSpriteFiles(kind: SpriteExport, project: SpriteProject): Promise<SpriteFile[]> {
  settle();
  const request = { kind, project, bitmaps: await copyBitmaps(project) };
  const worker = new Worker(new URL('./spriteExport.worker.ts', import.meta.url), { type: 'module' });
  try {
    const answer = await new Promise<ExportAnswer>((resolve, reject) => {
      worker.addEventListener('message', ({ data }: MessageEvent<ExportAnswer>) => resolve(data));
      worker.addEventListener('error', ({ message }) => reject(new Error(message || 'The files could not be made')));
      worker.postMessage(request, [...request.bitmaps.values()]);
    });
    if ('failure' in answer) throw new Error(answer.failure);
    return answer.files;
  } finally {
    worker.terminate();
  }
}

/** Cheap: the browser copies pixels on write. */
async function copyBitmaps({ frames }: SpriteProject): Promise<Map<string, ImageBitmap>> {
  const copies = frames.flatMap(({ id }) => {
    const bitmap = FrameBitmapStore.get(id);
    return bitmap ? [createImageBitmap(bitmap).then((copy): [string, ImageBitmap] => [id, copy])] : [];
  });
  return new Map(await Promise.all(copies));
}
