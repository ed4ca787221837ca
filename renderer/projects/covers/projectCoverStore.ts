import { createId } from '../../core/ids';
import { COVER_ACCEPT_TYPES, loadUploadedCovers, readFileAsDataUrl, saveUploadedCovers } from '../model/projectCovers';
import type { ProjectCovers } from '../model/projectServices';

const MAX_FILE_BYTES = 5 * 1024 ** 2;

/**
 * `localStorage` holds about 5 million characters for the whole application; some of them are for other things. A cover
 * takes a small part of the room that is left, so that hundreds of projects can have one.
 */
const ROOM_FOR_COVERS = 4_500_000;
const LARGEST_PART = 1 / 30;
/** Animated covers are stored as they are, since scaling would stop them. Few people have one. */
const LARGEST_ANIMATED_PART = 1 / 4;
/** The longer side of a cover that has to be scaled down. */
const SMALLER_SIZES = [800, 400, 200];

export function validateCoverFile({ type, size }: Pick<File, 'type' | 'size'>): void {
  if (!type.startsWith('image/')) throw new Error('Cover must be an image file (PNG, JPEG, WebP, or GIF).');
  if (!COVER_ACCEPT_TYPES.split(',').includes(type)) throw new Error('Cover must be PNG, JPEG, WebP, or GIF.');
  if (size > MAX_FILE_BYTES) throw new Error('Cover image must be 5 MB or smaller.');
}

/** The covers that people upload, in the browser's storage of every runtime. */
export class ProjectCoverStore implements ProjectCovers {
  constructor(private readonly pictures = { shrink: shrinkImage, isAnimated }) {}

  /** The project's earlier cover goes only in the moment in which the new one is stored. */
  async storeFromFile(projectId: string, file: File): Promise<string> {
    validateCoverFile(file);
    const used = [...coversOfOthers(projectId).values()].reduce((sum, { dataUrl }) => sum + dataUrl.length, 0);
    let dataUrl = await readFileAsDataUrl(file);
    const fits = (part: number) => dataUrl.length <= (ROOM_FOR_COVERS - used) * part;
    const stays = fits(LARGEST_ANIMATED_PART) && !fits(LARGEST_PART) && (await this.pictures.isAnimated(file));
    for (const size of stays ? [] : SMALLER_SIZES) {
      if (!fits(LARGEST_PART)) dataUrl = await this.pictures.shrink(file, size);
    }
    const id = createId('pcv');
    const mimeType = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? file.type;
    const cover = { projectId, dataUrl, mimeType, fileName: file.name, updatedAt: Date.now() };
    saveUploadedCovers(coversOfOthers(projectId).set(id, cover));
    return id;
  }

  resolveUrl(coverId: string): string | null {
    return loadUploadedCovers().get(coverId)?.dataUrl ?? null;
  }

  remove(coverId: string): void {
    const covers = loadUploadedCovers();
    covers.delete(coverId);
    saveUploadedCovers(covers);
  }

  removeByProject(projectId: string): void {
    saveUploadedCovers(coversOfOthers(projectId));
  }
}

function coversOfOthers(projectId: string) {
  return new Map([...loadUploadedCovers()].filter(([, cover]) => cover.projectId !== projectId));
}

/** Whether the image has several frames. One that can't be decoded counts as still. */
async function isAnimated(file: Blob): Promise<boolean> {
  try {
    const decoder = new ImageDecoder({ data: await file.arrayBuffer(), type: file.type });
    try {
      await Promise.all([decoder.tracks.ready, decoder.completed]);
      return (decoder.tracks.selectedTrack?.frameCount ?? 1) > 1;
    } finally {
      decoder.close();
    }
  } catch {
    return false;
  }
}

/** The image as a data URL, its longer side no longer than the size. Of a moving image only the first picture stays. */
async function shrinkImage(file: Blob, size: number): Promise<string> {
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
