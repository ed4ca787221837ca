import { z } from 'zod';
import { createId, FolderId, ProjectId } from '../../core/ids';
import { Audit, NonEmptyText, newAudit, PositiveInt, touched } from './recordValues';

export const FOLDER_VERSION = 1;

/** A named group of work channels inside a project. */
export const Folder = z.object({
  schemaVersion: PositiveInt,
  id: FolderId,
  projectId: ProjectId,
  /** null at the top. */
  parentFolderId: FolderId.nullable(),
  name: NonEmptyText,
  color: z.string().optional(),
  iconKey: z.string().optional(),
  /** The folder's directory below the project's root, with "/" between its parts. */
  diskPath: z.string().optional(),
  /** The project on the server that the folder came from. */
  remoteProjectId: PositiveInt.optional(),
  audit: Audit,
});
export type Folder = z.infer<typeof Folder>;

export function parseFolder(value: unknown): Folder {
  return Folder.parse(value);
}

interface NewFolder {
  projectId: string;
  name: string;
  parentFolderId?: string | null;
  color?: string;
}

export function createFolder({ projectId, name, parentFolderId = null, color }: NewFolder): Folder {
  return parseFolder({
    schemaVersion: FOLDER_VERSION,
    id: createId('fld'),
    projectId,
    parentFolderId,
    name: name.trim(),
    color,
    audit: newAudit(),
  });
}

export function withFolderRemoteProject(folder: Folder, remoteProjectId: number): Folder {
  return parseFolder({ ...folder, remoteProjectId, audit: touched(folder.audit) });
}
