import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { replace } from './patiently';

/** The folders that the user ever picked in a folder dialog, as physical paths. Entries are only added. */
export class GrantedFolders {
  readonly #file: string;

  constructor(file: string) {
    this.#file = file;
    mkdirSync(dirname(file), { recursive: true });
  }

  list(): string[] {
    if (!existsSync(this.#file)) return [];
    const text = readFileSync(this.#file, 'utf8');
    try {
      const folders: unknown = JSON.parse(text);
      return Array.isArray(folders) ? folders.filter((folder) => typeof folder === 'string') : [];
    } catch {
      // A damaged record: the user picks the folders again.
      return [];
    }
  }

  async add(folder: string): Promise<void> {
    const folders = this.list();
    if (folders.includes(folder)) return;
    const draft = `${this.#file}.tmp`;
    writeFileSync(draft, `${JSON.stringify([...folders, folder], null, 2)}\n`, { flush: true });
    await replace(draft, this.#file);
  }
}
