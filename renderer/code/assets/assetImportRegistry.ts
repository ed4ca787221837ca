import { z } from 'zod';

const STORAGE_KEY = 'quorvel.code.assetImports.v1';

/** The copies' paths by the assets' ids, for each target. */
const Entries = z.record(z.string(), z.record(z.string(), z.string()));
type Entries = z.infer<typeof Entries>;
const StoredImports = z.object({ version: z.literal(1), entries: Entries });

/** Names a folder of a project's code; the folder by its node's id. */
export const assetTargetKey = (projectId: string, pluginType: string, folderId: string): string =>
  `${projectId}:${pluginType}:${folderId}`;

/** Remembers which assets were copied into which folder, so that nobody gets the same file twice without asking. */
export const AssetImportRegistry = {
  read(): Entries {
    try {
      return StoredImports.parse(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '')).entries;
    } catch {
      return {};
    }
  },
  list(target: string): Readonly<Record<string, string>> {
    const entries = this.read();
    return Object.hasOwn(entries, target) ? (entries[target] ?? {}) : {};
  },
  record(target: string, assetId: string, path: string): void {
    const entries = { ...this.read(), [target]: { ...this.list(target), [assetId]: path } };
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify({ version: 1, entries }));
    } catch {
      // A full or closed storage costs a second copy at most.
    }
  },
};
