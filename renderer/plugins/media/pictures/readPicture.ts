import type { AppServices } from '../../../core/services';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { usablePicture } from './referencePicture';

type Files = Pick<AppServices, 'scopedFs' | 'remoteAssets'>;

/** As it can be sent, from an address or a file. */
export async function readPicture({ scopedFs, remoteAssets }: Files, name: string, place = ''): Promise<File> {
  if (/^(https?|data):/.test(place)) {
    const blob = await remoteAssets.readBlob(place);
    return usablePicture(new File([blob], name, { type: blob.type || 'image/png' }));
  }
  const { contentsBase64, mimeHint } = await scopedFs.readFileBase64(place);
  const bytes = Uint8Array.from(atob(contentsBase64), (character) => character.charCodeAt(0));
  return usablePicture(new File([bytes], name, { type: mimeHint || 'image/png' }));
}

/** As people have it in the project: they may have retouched it. Where there is no such picture, the service's is taken. */
export function readOutputPicture(files: Files, { name, url, localPath }: MediaHistoryOutput): Promise<File> {
  return readPicture(files, name, localPath ?? url).catch((error: unknown) => {
    if (!url || !localPath) throw error;
    return readPicture(files, name, url);
  });
}
