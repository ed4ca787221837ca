import type { Folder } from '../model/folder';
import type { FolderRepository } from '../model/repositories';
import { LocalRecordRepository } from './localRecordRepository';

export class LocalFolderRepository extends LocalRecordRepository<Folder> implements FolderRepository {
  protected readonly name = 'LocalFolderRepository';

  protected readAll(root: string): Promise<Folder[]> {
    return this.store.listFolders(root);
  }

  protected write(root: string, folder: Folder): Promise<Folder> {
    return this.store.writeFolder(root, folder);
  }
}
