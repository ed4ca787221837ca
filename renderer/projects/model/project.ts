import { z } from 'zod';
import { CoverImageId, createId, ProjectId } from '../../core/ids';
import { PluginCategory } from './pluginDefinition';
import { Audit, JsonMap, NonEmptyText, newAudit, PositiveInt, touched, upgradeWith } from './recordValues';

/** Ties a plugin of the project to a work channel on the server. */
export const PluginBinding = z.object({
  remoteWorkspaceId: PositiveInt,
  remotePluginKey: NonEmptyText.optional(),
});
export type PluginBinding = z.infer<typeof PluginBinding>;

export const ProjectSettings = z.object({
  defaultExportAdapter: z.string().optional(),
  /** Whether finished results are saved into the project's folder. */
  autoSaveResults: z.boolean().default(true),
  extra: JsonMap.default({}),
});
export type ProjectSettings = z.infer<typeof ProjectSettings>;

export const PROJECT_VERSION = 2;

export const Project = z.preprocess(
  upgradeWith(upgradeProject),
  z.object({
    schemaVersion: PositiveInt,
    id: ProjectId,
    name: NonEmptyText,
    description: z.string().default(''),
    status: z.enum(['active', 'archived']),
    starred: z.boolean().default(false),
    /** A built-in cover, shown unless there is an uploaded one. */
    coverKey: z.string().optional(),
    coverImageId: CoverImageId.optional(),
    storageMode: z.enum(['local', 'cloud']).default('cloud'),
    /** The folder of a local project. */
    quorvelRootPath: z.string().optional(),
    /** Whether the application made that folder, and may therefore delete all of it. */
    managedRoot: z.boolean().default(true),
    /** A legacy server link: kept or cleared, never set. */
    cloudProjectId: z.string().optional(),
    syncState: z.enum(['unlinked', 'link_pending', 'linked', 'conflict']).default('unlinked'),
    installedPluginCategories: z.array(PluginCategory).default([]),
    /** By plugin type. */
    pluginBindings: z.record(z.string(), PluginBinding).default({}),
    /** The code folder of each plugin type that has one of its own. */
    codeSourceRoots: z.record(z.string(), NonEmptyText).default({}),
    /** The project on the server, and the account that owns it there. */
    remoteProjectId: PositiveInt.optional(),
    remoteAccountId: NonEmptyText.optional(),
    settings: ProjectSettings,
    audit: Audit,
  }),
);

/** Why the signed-in account may not use a project's server links. */
export type RemoteConnectionAccess = 'signed-out' | 'other-account' | 'unverified';

export type Project = z.infer<typeof Project> & {
  /** Set on the records that are handed out, never stored: the schema drops it. */
  remoteConnectionAccess?: RemoteConnectionAccess;
};

function upgradeProject({ localRootPath, ...project }: Record<string, unknown>): Record<string, unknown> {
  if (project.quorvelRootPath === undefined && typeof localRootPath === 'string' && localRootPath.trim() !== '') {
    project.quorvelRootPath = localRootPath.trim();
  }
  if (project.schemaVersion === 1) project.schemaVersion = PROJECT_VERSION;
  return project;
}

export function parseProject(value: unknown): Project {
  return Project.parse(value);
}

/** The folder that the project's results go into; null for a project without one. */
export function localRoot({ storageMode, quorvelRootPath }: Project): string | null {
  return storageMode === 'local' ? quorvelRootPath || null : null;
}

export interface NewProject {
  name: string;
  description?: string;
  coverKey?: string;
  storageMode?: Project['storageMode'];
  /** Callers make sure that a local project has one. */
  quorvelRootPath?: string;
  autoSaveResults?: boolean;
  installedPluginCategories?: PluginCategory[];
}

export function createProject({
  name,
  description = '',
  storageMode = 'cloud',
  quorvelRootPath,
  autoSaveResults,
  ...given
}: NewProject): Project {
  const isLocal = storageMode === 'local';
  return parseProject({
    ...given,
    schemaVersion: PROJECT_VERSION,
    id: createId('prj'),
    name: name.trim(),
    description: description.trim(),
    status: 'active',
    storageMode,
    quorvelRootPath: isLocal ? quorvelRootPath?.trim() : undefined,
    managedRoot: isLocal,
    settings: { autoSaveResults },
    audit: newAudit(),
  });
}

function change(project: Project, changes: Partial<Project>): Project {
  return parseProject({ ...project, ...changes, audit: touched(project.audit) });
}

export function withPluginBinding(project: Project, pluginType: string, binding: PluginBinding): Project {
  return change(project, { pluginBindings: { ...project.pluginBindings, [pluginType]: binding } });
}

export function withCodeSourceRoot(project: Project, pluginType: string, rootPath: string): Project {
  return change(project, { codeSourceRoots: { ...project.codeSourceRoots, [pluginType]: rootPath } });
}

export interface ProjectDetailChanges {
  name?: string;
  description?: string;
  coverKey?: string;
  /** null removes the uploaded cover. */
  coverImageId?: string | null;
}

/** What isn't given stays. */
export function withProjectDetails(project: Project, details: ProjectDetailChanges): Project {
  const { name = project.name, description = project.description, coverKey = project.coverKey } = details;
  const { coverImageId = project.coverImageId } = details;
  return change(project, {
    name: name.trim(),
    description: description.trim(),
    coverKey,
    coverImageId: coverImageId ?? undefined,
  });
}

export function withRemoteProject(
  project: Project,
  remoteProjectId: number,
  remoteAccountId = project.remoteAccountId,
): Project {
  return change(project, { remoteProjectId, remoteAccountId });
}

/** Whether it has a side on the server. */
export const hasLinks = ({ remoteProjectId, cloudProjectId, pluginBindings }: Project): boolean =>
  remoteProjectId !== undefined || cloudProjectId !== undefined || Object.keys(pluginBindings).length > 0;

export const linksOf = ({ remoteProjectId, cloudProjectId, remoteAccountId, pluginBindings }: Project) => ({
  remoteProjectId,
  cloudProjectId,
  remoteAccountId,
  pluginBindings,
});

export function withProjectSettings(project: Project, settings: Partial<ProjectSettings>): Project {
  return change(project, { settings: { ...project.settings, ...settings } });
}
