import type { AppServices } from '../../../core/services';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { savedPath } from '../../generation/keepResult';
import { usablePicture } from './referencePicture';

type Files = Pick<AppServices, 'scopedFs' | 'remoteAssets'>;

/** As it can be sent, from the first of these addresses and files that can be read. */
export async function readPicture(files: Files, name: string, ...places: (string | undefined)[]): Promise<File> {
  const [place = '', ...others] = [...new Set(places)].filter((each) => each !== undefined);
  try {
    return await readPlace(files, name, place);
  } catch (error) {
    if (others.length === 0) throw error;
    return readPicture(files, name, ...others);
  }
}

/** As people have it in the project: they may have retouched it. Where there is no such picture, the service's is taken. */
export const readOutputPicture = (files: Files, output: MediaHistoryOutput): Promise<File> =>
  readPicture(files, output.name, output.localPath, output.url).catch(async (error: unknown) => {
    // Not every address lets pages read it, and the file may be on its way.
    const arrived = await savedPath(output);
    if (!arrived) throw error;
    return readPicture(files, output.name, arrived);
  });

async function readPlace({ scopedFs, remoteAssets }: Files, name: string, place: string): Promise<File> {
  if (/^(https?|data):/.test(place)) {
    const blob = await remoteAssets.readBlob(place);
    return usablePicture(new File([blob], name, { type: blob.type || 'image/png' }));
  }
  const { contentsBase64, mimeHint } = await scopedFs.readFileBase64(place);
  const bytes = Uint8Array.from(atob(contentsBase64), (character) => character.charCodeAt(0));
  return usablePicture(new File([bytes], name, { type: mimeHint || 'image/png' }));
}
