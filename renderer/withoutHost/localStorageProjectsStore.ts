import { z } from 'zod';
import { Project } from '../projects/model/project';

const StoredProjectList = z.object({ schemaVersion: z.literal(1), projects: z.array(Project) });
type StoredProjectList = z.infer<typeof StoredProjectList>;

/** The project list in the browser's storage, where there is one. */
export class LocalStorageProjectsStore {
  constructor(private readonly storageKey: string) {}

  /** null when there is none that can be understood. */
  load(): StoredProjectList | null {
    if (typeof localStorage === 'undefined') return null;
    try {
      return StoredProjectList.parse(JSON.parse(localStorage.getItem(this.storageKey) ?? ''));
    } catch {
      return null;
    }
  }

  /** Throws when the storage is full. */
  save(list: StoredProjectList): void {
    if (typeof localStorage !== 'undefined') localStorage.setItem(this.storageKey, JSON.stringify(list));
  }
}
