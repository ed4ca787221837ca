import { LARGE_FILE, type ThumbnailAnswer, type ThumbnailRequest } from './thumbnailMessages';
import { startThumbnailWorker } from './thumbnails';

/** No result is larger than the second. */
const LONGEST_SIDES = [4096, 2048];

/**
 * The picture as it is sent, whatever becomes of its file until then: a lighter copy of a large one, which would hold up the
 * page on its way, and be refused by the service in the end. Fails for a file that shows no picture.
 */
export async function usablePicture(given: File): Promise<File> {
  const isLarge = given.size > LARGE_FILE;
  const file = isLarge ? given : new File([await given.arrayBuffer()], given.name, { type: given.type });
  const address = URL.createObjectURL(file);
  try {
    if (isLarge) return await makeLighter(address, file.name);
    const image = new Image();
    image.src = address;
    await image.decode();
    return file;
  } finally {
    URL.revokeObjectURL(address);
  }
}

async function makeLighter(source: string, name: string): Promise<File> {
  const worker = startThumbnailWorker();
  try {
    for (const size of LONGEST_SIDES) {
      const picture = await shrink(worker, { id: size, source, size });
      if (picture.size <= LARGE_FILE) return new File([picture], webpName(name), { type: picture.type });
    }
    throw new Error('The picture is too large.');
  } finally {
    worker.terminate();
  }
}

const webpName = (name: string) => `${name.replace(/\.[^.]*$/, '')}.webp`;

function shrink(worker: Worker, request: ThumbnailRequest): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const refuse = () => reject(new Error('The picture could not be read.'));
    worker.onerror = refuse;
    worker.onmessage = ({ data: { picture } }: MessageEvent<ThumbnailAnswer>) =>
      picture ? resolve(picture) : refuse();
    worker.postMessage(request);
  });
}
