// Keeps the documents of the planning agent in the project: one file for each version.
import { isDesktop } from '../../core/desktopBridge';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { safeFolderName } from '../../projects/model/files/fileNames';
import { joinPath } from '../../projects/model/files/paths';
import { assertProjectFolder } from '../../projects/model/files/projectFolder';
import { replaceFile } from '../../projects/model/files/replaceFile';
import { localRoot, type Project } from '../../projects/model/project';

interface DocumentVersion {
  id: string;
  version: number;
}

interface NamedDocument extends DocumentVersion {
  name: string;
}

const LONGEST_NAME = 80;
/** Disks take 255 bytes, and the name of the temporary file beside a new one is longer by some. */
const LONGEST_FILE_NAME_BYTES = 220;

const utf8 = (text: string) => new TextEncoder().encode(text);

/** The end of the file's name says which version it holds. What stands before it is for people. */
export function planningDocumentFileSuffix({ id, version }: DocumentVersion): string {
  const hex = Array.from(utf8(id), (byte) => byte.toString(16).padStart(2, '0'));
  return `__${hex.join('')}_v${version}.md`;
}

export function planningDocumentFileName({ name, ...version }: NamedDocument): string {
  const suffix = planningDocumentFileSuffix(version);
  const characters = [...safeFolderName(name.replace(/\.md$/i, ''), 'game-plan')].slice(0, LONGEST_NAME);
  while (characters.length > 1 && utf8(characters.join('') + suffix).length > LONGEST_FILE_NAME_BYTES) characters.pop();
  return characters.join('') + suffix;
}

/** Where the folder has this version, under whatever name; null when it hasn't. */
export async function findSavedPlanningDocument(
  fs: ScopedFileSystem,
  folder: string,
  document: DocumentVersion,
): Promise<string | null> {
  return (await readSavedVersions(fs, folder))(document);
}

/** Reads the folder once, and tells of any version where it has it. */
export async function readSavedVersions(
  fs: ScopedFileSystem,
  folder: string,
): Promise<(document: DocumentVersion) => string | null> {
  const files = (await fs.listDir(folder)).filter(({ kind }) => kind === 'file');
  return (document) => {
    const suffix = planningDocumentFileSuffix(document);
    // A number in brackets makes a copy's name unique.
    const isVersion = (name: string) => name.replace(/ \(\d+\)\.md$/, '.md').endsWith(suffix);
    return files.find(({ name }) => isVersion(name))?.path ?? null;
  };
}

/** Writes the versions that the project doesn't have yet. Those that it has belong to the user. */
export async function autosavePlanningDocuments(
  fs: ScopedFileSystem,
  project: Project | null,
  documents: readonly (NamedDocument & { markdown: string })[],
): Promise<void> {
  const root = project?.settings.autoSaveResults && localRoot(project);
  if (!isDesktop() || !root || documents.length === 0) return;
  await assertProjectFolder(fs, root);
  const folder = joinPath(root, 'game-design');
  await fs.mkdir(folder);
  for (const document of documents) {
    if (await findSavedPlanningDocument(fs, folder, document)) continue;
    // Half a document under its final name would count as saved for ever.
    await replaceFile(fs, joinPath(folder, planningDocumentFileName(document)), document.markdown);
  }
}

/** Newer documents take the place of those with their id; others follow at the end. */
export function mergeDocumentsById<Document extends { id: string }>(
  current: readonly Document[],
  incoming: readonly Document[],
): Document[] {
  return [...new Map([...current, ...incoming].map((document) => [document.id, document])).values()];
}
