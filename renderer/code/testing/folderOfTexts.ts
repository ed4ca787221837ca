import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { readSourceFile } from '../services/readSourceFile';
import { FolderTexts } from '../texts/folderTexts';
import { KeptTexts } from '../texts/keptTexts';

/** The texts of a folder in the memory, as the workbench has them. A second one with the same parts is the next start. */
export function folderOfTexts(
  fs = new MemoryExplorerFileSystem('/game'),
  { store = memoryUnsavedWork(), mayOverwrite = async () => false } = {},
): FolderTexts {
  const place = { projectId: 'p', editor: 'code' };
  const kept: KeptTexts = new KeptTexts(store, place, fs.root, () => texts.all());
  const texts: FolderTexts = new FolderTexts({
    kept,
    files: {
      read: ({ id }) => readSourceFile(fs, id),
      write: (id, text) => fs.writeFile(id, text),
      exists: (id) => fs.exists(id),
      stateOf: async (id) => String((await fs.stat(id)).modifiedAtMs),
    },
    mayOverwrite,
    askAboutUnread: (error) => Promise.reject(error),
    onSaved: () => {},
  });
  return texts;
}
