import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { safeFolderName } from '../../model/files/fileNames';
import { uniqueFolderPath } from '../../model/files/freeNames';

/** Where the user wants a new project to lie. */
export interface ProjectPlace {
  parentFolder: string;
  /** The project's name when the first folder was chosen. While it is empty, the folder is named as the project is. */
  folderName: string;
}

/** The folder that the project gets if it is created now: one that doesn't exist yet. */
export function freeProjectFolder(
  fs: Pick<ScopedFileSystem, 'exists'>,
  { parentFolder, folderName }: ProjectPlace,
  projectName: string,
): Promise<string> {
  return uniqueFolderPath((path) => fs.exists(path), parentFolder, safeFolderName(folderName || projectName));
}
