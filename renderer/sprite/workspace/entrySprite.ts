import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import type { RemoteAssets } from '../../plugins/generation/remoteAssets';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { matchesAnimation } from '../archive/packProject';
import { loadProjectFile } from '../archive/projectArchive';
import { importAnimationBytes, type StillCurrent } from '../codec/importAnimation';
import { type Bytes, isPng, parsePngChunks } from '../codec/pngChunks';
import type { LoadedSprite } from '../document/loadedSprite';
import { animationOf, type NamedBytes, readEntryAnimation } from './readEntryAnimation';

interface Sources {
  scopedFs: Pick<ScopedFileSystem, 'readFileBytes'>;
  remoteAssets: Pick<RemoteAssets, 'readArrayBuffer'>;
  mediaHistory: Pick<MediaHistory, 'readDocument'>;
}

/**
 * What `saveToHistory` has kept of the animation: all that people have made of it. Where there is nothing, or another program
 * has changed the animation since, only how it looks.
 */
export async function readEntrySprite(
  { scopedFs, remoteAssets, mediaHistory }: Sources,
  context: GenerationContext,
  entry: Pick<MediaHistoryEntry, 'outputs'>,
): Promise<NamedBytes> {
  const output = animationOf(entry);
  // Handed over by another workspace, an output comes without its entry, but knows it.
  const document = output && (await mediaHistory.readDocument(context, output.seed));
  const animation = readEntryAnimation(scopedFs, remoteAssets, entry);
  if (!document) return animation;
  const isUnchanged = animation.then(
    ({ bytes }) => matchesAnimation(document, bytes) || !isWhole(bytes),
    () => true,
  );
  // What can't be read, such as a file that is still being synchronised, matches nothing.
  return (await isUnchanged.catch(() => false)) ? { bytes: document, name: output.name } : animation;
}

/** False while a colleague's file is still being copied, and for the pointer that git may leave in its place. */
const isWhole = (picture: Bytes) => isPng(picture) && parsePngChunks(picture).at(-1)?.type === 'IEND';

export function loadEntrySprite({ bytes, name }: NamedBytes, isStillCurrent: StillCurrent): Promise<LoadedSprite> {
  const isProjectFile = bytes[0] === 0x50 && bytes[1] === 0x4b;
  return isProjectFile ? loadProjectFile(new Blob([bytes])) : importAnimationBytes(bytes, name, isStillCurrent);
}
