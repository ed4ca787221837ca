import type { PlanningDocument } from '../planningAgent';

const versionKey = (id: string, version: number): string => `${id}:${version}`;

/** The versions of the documents, as "<id>:<version>": all, or those that were there before a moment. */
export function versionKeys(documents: readonly PlanningDocument[], moment = Number.POSITIVE_INFINITY): Set<string> {
  const keys = documents.flatMap(({ id, version: latest, updatedAt, versions = [] }) => {
    // A new name changes the date of the document alone.
    const dates = new Map([[latest, updatedAt], ...versions.map((each) => [each.version, each.createdAt] as const)]);
    return [...dates].flatMap(([version, date]) => (Date.parse(date) >= moment ? [] : versionKey(id, version)));
  });
  return new Set(keys);
}

/** The versions that weren't there before, each as a document with its text. */
export async function readNewVersions(
  documents: readonly PlanningDocument[],
  before: ReadonlySet<string>,
  readMarkdown: (url: string) => Promise<string>,
): Promise<PlanningDocument[]> {
  const isNew = (id: string, version: number) => !before.has(versionKey(id, version));
  const found = documents.map(async (document) => {
    const { id, versions = [] } = document;
    const older = versions.filter(({ version }) => version !== document.version && isNew(id, version));
    const read = older.map(async ({ version, downloadUrl }) => ({
      ...document,
      version,
      markdown: await readMarkdown(downloadUrl),
    }));
    return [...(await Promise.all(read)), ...(isNew(id, document.version) ? [document] : [])];
  });
  return (await Promise.all(found)).flat();
}
