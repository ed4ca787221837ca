import { startThumbnailWorker, type ThumbnailAnswer, type ThumbnailRequest } from './thumbnails';

/** Larger files would hold up the page on their way, and are refused by the service. In bytes. */
const LARGEST = 30_000_000;
/** No result is larger than the second, so nothing of such a picture is lost. */
const LONGEST_SIDES = [4096, 2048];

/** The picture as it can be sent: a copy of it where it is too large. Fails for a file that shows no picture. */
export async function usablePicture(file: File): Promise<File> {
  const address = URL.createObjectURL(file);
  try {
    if (file.size > LARGEST) return await makeSmaller(address, file.name);
    const image = new Image();
    image.src = address;
    await image.decode();
    return file;
  } finally {
    URL.revokeObjectURL(address);
  }
}

async function makeSmaller(source: string, name: string): Promise<File> {
  const worker = startThumbnailWorker();
  try {
    for (const size of LONGEST_SIDES) {
      const picture = await shrink(worker, { id: size, source, size });
      if (picture.size <= LARGEST) return new File([picture], webpName(name), { type: picture.type });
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
