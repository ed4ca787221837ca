import type { SpriteProject } from '../document/spriteProject';
import { StoredZipWriter } from './storedZip';

export const DOCUMENT = 'project.json';

/** A project with its frames' pictures, as one file that `loadProjectFile` reads back. */
export async function packProject(project: SpriteProject, pictures: ReadonlyMap<string, Blob>): Promise<Blob> {
  const zip = new StoredZipWriter();
  zip.addText(DOCUMENT, JSON.stringify(project, null, 2));
  for (const [index, { id }] of project.frames.entries()) {
    const picture = pictures.get(id);
    if (picture) zip.add(`frames/${String(index).padStart(4, '0')}_${id}.png`, await picture.arrayBuffer());
  }
  return zip.toBlob();
}
