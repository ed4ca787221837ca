import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { SpriteExportBundle } from '../exports/spriteExports';

type Store = Pick<MediaHistory, 'saveOutputFile' | 'archiveEntry' | 'keepDocument'>;

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

interface SavedEdit {
  /** What to tell people. */
  status: string;
  /** Whether all of it can be opened again. */
  isKept: boolean;
}

/** Saves sheet, animation and metadata into the project and notes them in its history, with all that they can't hold. */
export async function saveToHistory(
  history: Store,
  context: GenerationContext,
  { sheetPng, apng, metaJson, document, name }: SpriteExportBundle,
): Promise<SavedEdit> {
  const id = `edit_${Date.now().toString(36)}`;
  const save = (fileName: string, bytes: Uint8Array) => history.saveOutputFile(context, fileName, bytes);
  const sheetPath = sheetPng && (await save(`${name}_sheet.png`, await bytesOf(sheetPng)));
  const apngPath = await save(`${name}.png`, await bytesOf(apng));
  await save(`${name}_sheet.json`, new TextEncoder().encode(metaJson));

  const output = (part: string, path: string | null, fallback: string): MediaHistoryOutput => ({
    id: `${id}_${part}`,
    name: path?.split(/[\\/]/).at(-1) || fallback,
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
      ...(sheetPng ? [output('sheet', sheetPath, `${name}_sheet.png`)] : []),
    ],
    creditCost: 0,
  };
  const isKept = await history.keepDocument(context, id, await bytesOf(document));
  await history.archiveEntry(context, entry);
  if (!isKept) return { isKept, status: 'Edited sheet recorded (no local project folder — files not saved)' };
  const status = sheetPng
    ? 'Edited sheet added to history'
    : 'Animation added to history, without its sheet: that would be too large for one picture.';
  return { isKept, status };
}

/** Fails when nothing could be saved: an export without a file is none. */
export async function saveExportFile(
  history: Pick<Store, 'saveOutputFile'>,
  context: GenerationContext,
  file: Blob,
  fileName: string,
): Promise<string> {
  const path = await history.saveOutputFile(context, fileName, await bytesOf(file));
  if (!path) throw new Error('No local project folder — nothing saved');
  return `Saved ${fileName} to the channel folder`;
}
