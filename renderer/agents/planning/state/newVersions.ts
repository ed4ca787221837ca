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

export function olderVersionKeys(documents: readonly PlanningDocument[]): Set<string> {
  const latest = new Set(documents.map(({ id, version }) => versionKey(id, version)));
  return new Set([...versionKeys(documents)].filter((key) => !latest.has(key)));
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
