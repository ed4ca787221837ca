import { fileNameOf } from '../../projects/model/files/paths';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { SpriteExportBundle } from '../exports/spriteExports';
import type { DownloadedFile } from '../state/hostOptions';

type Store = Pick<MediaHistory, 'saveOutputFiles' | 'archiveEntry' | 'keepDocument'>;

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());
const withBytes = async ({ name, content }: DownloadedFile) => ({ name, bytes: await bytesOf(content) });

/**
 * Saves sheet, animation and metadata into the project and notes them in its history, with all that they can't hold. Answers
 * what to tell people.
 */
export async function saveToHistory(
  history: Store,
  context: GenerationContext,
  { sheetPng, apng, metaJson, document, name }: SpriteExportBundle,
): Promise<string> {
  const id = `edit_${Date.now().toString(36)}`;
  const files = [
    { name: `${name}_sheet.png`, content: sheetPng },
    { name: `${name}.png`, content: apng },
    { name: `${name}_sheet.json`, content: new Blob([metaJson]) },
  ];
  const paths = await history.saveOutputFiles(context, await Promise.all(files.map(withBytes)));
  const [sheetPath, apngPath] = paths ?? [];

  const output = (part: string, path: string | undefined, fallback: string): MediaHistoryOutput => ({
    id: `${id}_${part}`,
    name: path === undefined ? fallback : fileNameOf(path),
    kind: 'spritesheet',
    seed: id,
    aspect: '1:1',
    ...(path && { localPath: path }),
  });
  const entry: MediaHistoryEntry = {
    id,
    origin: 'local',
    createdAt: new Date().toISOString(),
    inputs: { prompt: 'Edited in Sprite Editor', referenceCount: 0, dropdowns: {}, curation: {} },
    outputs: [
      { ...output('apng', apngPath, `${name}.png`), animated: true },
      output('sheet', sheetPath, `${name}_sheet.png`),
    ],
    creditCost: 0,
  };
  await history.keepDocument(context, id, await bytesOf(document));
  await history.archiveEntry(context, entry);
  return paths ? 'Edited sheet added to history' : 'Edited sheet recorded (no local project folder — files not saved)';
}

/** Answers what to tell people of each file. Fails when nothing could be saved: an export without a file is none. */
export async function saveExportFiles(
  history: Pick<Store, 'saveOutputFiles'>,
  context: GenerationContext,
  files: readonly DownloadedFile[],
): Promise<string[]> {
  const paths = await history.saveOutputFiles(context, await Promise.all(files.map(withBytes)));
  if (!paths) throw new Error('No local project folder — nothing saved');
  return paths.map((path) => `Saved ${fileNameOf(path)} to the channel folder`);
}
