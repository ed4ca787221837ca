// The files of each export. Runs in a worker, on copies of the bitmaps.
import { safeFileName } from '../../projects/model/files/fileNames';
import { packProject } from '../archive/packProject';
import { StoredZipWriter } from '../archive/storedZip';
import { canvasToPng, encodeApng } from '../codec/encodeApng';
import { type FrameCanvas, paintCanvas } from '../document/canvas';
import { fileStem, type SpriteProject } from '../document/spriteProject';
import { type FindBitmap, packSpriteSheet, renderInTurn } from './renderSprite';
import { buildSpriteMetadata, type SheetPlacement } from './spriteMetadata';

export interface SpriteFile {
  /** Follows the animation's name. */
  ending: string;
  content: Blob;
}

const encodePicture = (canvas: FrameCanvas) => canvasToPng(canvas, 'PNG encode failed');

function metadataFile(project: SpriteProject, ending: string, placements?: SheetPlacement[]): SpriteFile {
  const json = JSON.stringify(buildSpriteMetadata(project, placements), null, 2);
  return { ending, content: new Blob([json], { type: 'application/json' }) };
}

async function apngFile(project: SpriteProject, find: FindBitmap, plays: number): Promise<SpriteFile> {
  const frames = renderInTurn(project, project.exportSettings.scale, find);
  return { ending: '.png', content: await encodeApng(frames, plays) };
}

async function sheetFiles(project: SpriteProject, find: FindBitmap): Promise<SpriteFile[]> {
  const { canvas, placements } = packSpriteSheet(project, project.exportSettings, find);
  return [
    { ending: '_sheet.png', content: await encodePicture(canvas) },
    metadataFile(project, '_sheet.json', placements),
  ];
}

async function sequenceFiles(project: SpriteProject, find: FindBitmap): Promise<SpriteFile[]> {
  const files: SpriteFile[] = [];
  for (const { canvas } of renderInTurn(project, project.exportSettings.scale, find)) {
    files.push({ ending: `_${String(files.length).padStart(3, '0')}.png`, content: await encodePicture(canvas) });
  }
  return [...files, metadataFile(project, '.meta.json')];
}

/** Safe names: no entry may unpack outside the archive's folder, whatever the animation is called. */
async function zipFile(project: SpriteProject, ending: string, files: readonly SpriteFile[]): Promise<SpriteFile> {
  const zip = new StoredZipWriter();
  for (const file of files) zip.add(safeFileName(fileStem(project)) + file.ending, await file.content.arrayBuffer());
  return { ending, content: zip.toBlob() };
}

/** Keeps what the animation can't hold, for editing it again. */
async function projectFile(project: SpriteProject, find: FindBitmap, animation: SpriteFile): Promise<SpriteFile> {
  const pictures = new Map<string, Blob>();
  for (const { id } of project.frames) {
    const bitmap = find(id);
    if (!bitmap) continue;
    const copy = paintCanvas(bitmap.width, bitmap.height, (context) => context.drawImage(bitmap, 0, 0));
    pictures.set(id, await encodePicture(copy));
  }
  return { ending: '.quorvel.zip', content: await packProject(project, pictures, animation.content) };
}

type MakeFiles = (project: SpriteProject, find: FindBitmap) => Promise<SpriteFile[]>;

const playsOfSource = ({ source }: SpriteProject) => source.originalLoopCount;

export const spriteFiles = {
  apng: async (project, find) => [await apngFile(project, find, playsOfSource(project))],
  sequence: async (project, find) => [await zipFile(project, '_sequence.zip', await sequenceFiles(project, find))],
  sheet: sheetFiles,
  metadata: async (project) => [metadataFile(project, '.meta.json')],
  // Its animation plays for ever.
  package: async (project, find) => {
    const files = [await apngFile(project, find, 0), ...(await sheetFiles(project, find))];
    return [await zipFile(project, '_package.zip', files)];
  },
  history: async (project, find) => {
    const animation = await apngFile(project, find, playsOfSource(project));
    return [animation, ...(await sheetFiles(project, find)), await projectFile(project, find, animation)];
  },
} satisfies Record<string, MakeFiles>;

export type SpriteExport = keyof typeof spriteFiles;
