import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { savedPath } from '../../plugins/generation/keepResult';
import type { RemoteAssets } from '../../plugins/generation/remoteAssets';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';

export interface NamedBytes {
  bytes: Uint8Array<ArrayBuffer>;
  name: string;
}

export const animationOf = ({ outputs }: Pick<MediaHistoryEntry, 'outputs'>) =>
  outputs.find(({ animated }) => animated) ?? outputs[0];

/** The animation of a history entry: from the project's folder, else from where the service has it. */
export async function readEntryAnimation(
  scopedFs: Pick<ScopedFileSystem, 'readFileBytes'>,
  remoteAssets: Pick<RemoteAssets, 'readArrayBuffer'>,
  entry: Pick<MediaHistoryEntry, 'outputs'>,
): Promise<NamedBytes> {
  const output = animationOf(entry);
  if (!output || (!output.localPath && !output.url)) throw new Error('This entry has no editable animation file.');
  if (output.localPath) {
    try {
      return { bytes: await scopedFs.readFileBytes(output.localPath), name: output.name };
    } catch {
      // It was moved or deleted; the service may still have it.
    }
  }
  if (!output.url) throw new Error('No readable animation source.');
  const { name } = output;
  try {
    return { bytes: new Uint8Array(await remoteAssets.readArrayBuffer(output.url)), name };
  } catch (error) {
    // Not every address lets pages read it, and the file may be on its way.
    const arrived = await savedPath(output);
    if (!arrived) throw error;
    return { bytes: await scopedFs.readFileBytes(arrived), name };
  }
}
