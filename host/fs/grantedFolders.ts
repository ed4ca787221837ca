import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { errorCode } from '../../shared/errorCode';
import { replace } from './retry';

/** The folders that the user ever picked in a folder dialog, as physical paths. Entries are only added. */
export class GrantedFolders {
  private readonly file: string;

  constructor(file: string) {
    this.file = file;
    mkdirSync(dirname(file), { recursive: true });
  }

  /** Fails when the record can't be read: it may be sound, and nobody may write an empty one over it. */
  list(): string[] {
    try {
      const folders: unknown = JSON.parse(this.read());
      return Array.isArray(folders) ? folders.filter((folder) => typeof folder === 'string') : [];
    } catch (error) {
      // A damaged record: the user picks the folders again.
      if (error instanceof SyntaxError) return [];
      throw error;
    }
  }

  private read(): string {
    try {
      return readFileSync(this.file, 'utf8');
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return '[]';
      throw error;
    }
  }

  async add(folder: string): Promise<void> {
    const folders = this.list();
    if (folders.includes(folder)) return;
    const draft = `${this.file}.tmp`;
    writeFileSync(draft, `${JSON.stringify([...folders, folder], null, 2)}\n`, { flush: true });
    await replace(draft, this.file);
  }
}
