import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** The folders that the user ever picked in a folder dialog, as physical paths. Entries are only added. */
export class GrantedFolders {
  readonly #file: string;

  constructor(file: string) {
    this.#file = file;
    mkdirSync(dirname(file), { recursive: true });
  }

  list(): string[] {
    try {
      const folders: unknown = JSON.parse(readFileSync(this.#file, 'utf8'));
      return Array.isArray(folders) ? folders.filter((folder) => typeof folder === 'string') : [];
    } catch {
      // No record yet, or an unreadable one: the user picks the folder again.
      return [];
    }
  }

  add(folder: string): void {
    const folders = this.list();
    if (folders.includes(folder)) return;
    const draft = `${this.#file}.tmp`;
    writeFileSync(draft, `${JSON.stringify([...folders, folder], null, 2)}\n`);
    renameSync(draft, this.#file);
  }
}
