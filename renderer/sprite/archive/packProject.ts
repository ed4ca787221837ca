import { pngCrc32 } from '../codec/crc32';
import type { Bytes } from '../codec/pngChunks';
import type { SpriteProject } from '../document/spriteProject';
import { readStoredZip, StoredZipWriter } from './storedZip';

export const DOCUMENT = 'project.json';
const ANIMATION = 'animation.txt';

const fingerprint = (file: Bytes) => `${file.length} ${pngCrc32(file)}`;

/**
 * A project with its frames' pictures, as one file that `loadProjectFile` reads back. Kept beside an animation, it notes the
 * size and the checksum of that file.
 */
export async function packProject(
  project: SpriteProject,
  pictures: ReadonlyMap<string, Blob>,
  animation?: Blob,
): Promise<Blob> {
  const zip = new StoredZipWriter();
  if (animation) zip.addText(ANIMATION, fingerprint(new Uint8Array(await animation.arrayBuffer())));
  zip.addText(DOCUMENT, JSON.stringify(project, null, 2));
  for (const [index, { id }] of project.frames.entries()) {
    const picture = pictures.get(id);
    if (picture) zip.add(`frames/${String(index).padStart(4, '0')}_${id}.png`, await picture.arrayBuffer());
  }
  return zip.toBlob();
}

/** Whether the animation is as it was when the project was kept beside it. Older projects say nothing of it. */
export function matchesAnimation(project: Bytes, animation: Bytes): boolean {
  const noted = readStoredZip(project).get(ANIMATION);
  return !noted || new TextDecoder().decode(noted) === fingerprint(animation);
}
