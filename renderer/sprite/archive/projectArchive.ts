import { type Bytes, isPng } from '../codec/pngChunks';
import { assertFramesFit } from '../document/frameLimits';
import type { LoadedSprite } from '../document/loadedSprite';
import { fileStem, type SpriteProject } from '../document/spriteProject';
import type { DownloadedFile } from '../state/hostOptions';
import { settle } from '../state/unfinishedWork';
import { downloadBlobs } from './downloadBlobs';
import { decodeBitmaps, encodeBitmaps } from './framePictures';
import { DOCUMENT, packProject } from './packProject';
import { parseStoredProject } from './storedProject';
import { readStoredZip } from './storedZip';

async function makeProjectFile(project: SpriteProject): Promise<DownloadedFile[]> {
  const content = await packProject(project, await encodeBitmaps(project));
  return [{ name: `${fileStem(project)}.quorvel.zip`, content }];
}

export async function saveProjectFile(project: SpriteProject): Promise<void> {
  settle();
  await downloadBlobs(makeProjectFile(project));
}

export async function loadProjectFile(file: Blob): Promise<LoadedSprite> {
  const entries = readStoredZip(new Uint8Array(await file.arrayBuffer()));
  const document = entries.get(DOCUMENT);
  if (!document) throw new Error('project.json missing from archive');
  const project = parseStoredProject(new TextDecoder().decode(document));
  assertFramesFit(project.canvasWidth, project.canvasHeight, project.frames.length);
  const pictures = new Map([...entries].flatMap(([name, data]) => framePicture(name, data)));
  return { project, bitmaps: await decodeBitmaps(project, pictures) };
}

/** Matches the frame's whole id: one id may be a prefix of another. */
function framePicture(name: string, data: Bytes): [id: string, picture: Blob][] {
  const id = /^frames\/\d+_(.+)\.png$/.exec(name)?.[1];
  if (id === undefined) return [];
  if (!isPng(data)) throw new Error('Not a PNG file');
  return [[id, new Blob([data], { type: 'image/png' })]];
}
