// Each is done when every file has reached `downloadBlobs`, and fails with the first error. The files show the open
// animation as it was at the start.
import { downloadBlobs } from '../archive/downloadBlobs';
import { fileStem, type SpriteProject } from '../document/spriteProject';
import type { DownloadedFile } from '../state/hostOptions';
import { makeSpriteFiles } from './makeSpriteFiles';
import type { SpriteExport } from './spriteFiles';

async function makeNamedFiles(kind: SpriteExport, project: SpriteProject): Promise<DownloadedFile[]> {
  const files = await makeSpriteFiles(kind, project);
  return files.map(({ ending, content }) => ({ name: fileStem(project) + ending, content }));
}

const deliver = (kind: SpriteExport, project: SpriteProject) => downloadBlobs(makeNamedFiles(kind, project));

export const exportApng = (project: SpriteProject) => deliver('apng', project);
export const exportPngSequence = (project: SpriteProject) => deliver('sequence', project);
export const exportSpriteSheet = (project: SpriteProject) => deliver('sheet', project);
export const exportMetadataOnly = (project: SpriteProject) => deliver('metadata', project);
export const exportSpritePackage = (project: SpriteProject) => deliver('package', project);

export interface SpriteExportBundle {
  sheetPng: Blob;
  apng: Blob;
  metaJson: string;
  /** The project file. */
  document: Blob;
  /** Of the animation: the files are named after it. */
  name: string;
}

/** What is kept of an edited animation in the history. */
export async function buildSpriteExportBundle(project: SpriteProject): Promise<SpriteExportBundle> {
  const files = await makeSpriteFiles('history', project);
  const [apng, sheetPng, metadata, document] = files.map(({ content }) => content);
  if (!apng || !sheetPng || !metadata || !document) throw new Error('The files could not be made');
  return { sheetPng, apng, metaJson: await metadata.text(), document, name: fileStem(project) };
}
