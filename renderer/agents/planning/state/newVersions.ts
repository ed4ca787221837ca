import type { PlanningDocument } from '../planningAgent';

export const versionKey = (id: string, version: number): string => `${id}:${version}`;

/** Every version of the documents, as "<id>:<version>". */
export function versionKeys(documents: readonly PlanningDocument[]): Set<string> {
  return new Set(
    documents.flatMap(({ id, version, versions = [] }) =>
      [version, ...versions.map((each) => each.version)].map((each) => versionKey(id, each)),
    ),
  );
}

/** The versions that were there at a moment; where nobody knows it, all but the latest. */
export function earlierVersionKeys(documents: readonly PlanningDocument[], moment?: number): Set<string> {
  const earlier = documents.flatMap(({ id, version: latest, updatedAt, versions = [] }) => {
    // A new name changes the date of the document alone.
    const dates = new Map([[latest, updatedAt], ...versions.map((each) => [each.version, each.createdAt] as const)]);
    const isEarlier = (version: number, date: string) =>
      moment === undefined ? version !== latest : Date.parse(date) < moment;
    return [...dates].flatMap(([version, date]) => (isEarlier(version, date) ? versionKey(id, version) : []));
  });
  return new Set(earlier);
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
