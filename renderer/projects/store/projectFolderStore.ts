import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { LEGACY_PROJECT_FILE, METADATA_FOLDER, safeFolderName } from '../model/files/fileNames';
import { takenNames, uniqueMirrorName } from '../model/files/freeNames';
import { joinStorePath } from '../model/files/paths';
import { assertProjectFolder, holdsProjectRecord, ProjectFolderMissingError } from '../model/files/projectFolder';
import { projectPaths } from '../model/files/projectPaths';
import { StoredDocument } from '../model/files/storedDocument';
import { FOLDER_VERSION, Folder, parseFolder } from '../model/folder';
import { PROJECT_VERSION, Project } from '../model/project';
import { parseWorkChannel, WORK_CHANNEL_VERSION, WorkChannel } from '../model/workChannel';

/** People share their projects by git, and all of this would differ at each merge. */
const GITIGNORE = `# Belongs to one computer. Everything else can be shared.
chat.json
agent-task.json
workspace.json
code-graph-cache.json
*.bak
*.tmp-*
*.unreadable-*
*.version-*
`;

/**
 * The records in a project's hidden folder, and the directories that people see for its folders and work channels
 * ("mirrors"), which are named after them. Paths of mirrors are relative to the root, with "/" between their parts.
 */
export class ProjectFolderStore {
  private readonly registered = new Set<string>();
  private readonly nameTests = new Map<string, ReturnType<typeof takenNames>>();

  constructor(
    private readonly fs: ScopedFileSystem,
    /** Whether nobody else knows the folders: what they hold then needs to be looked up only once. */
    private readonly isAlone = false,
  ) {}

  async ensureSkeleton(root: string): Promise<void> {
    await this.ensureScoped(root);
    // The host never makes a project's own folder in passing.
    await this.fs.mkdir(root);
    await this.fs.mkdir(projectPaths.metadata(root));
  }

  async rootExists(root: string): Promise<boolean> {
    await this.ensureScoped(root);
    return this.fs.exists(root);
  }

  /** Whether a project lies in the folder. False for a disk that isn't there, which the host may refuse to look at. */
  async isReachable(root: string): Promise<boolean> {
    try {
      await this.ensureScoped(root);
      return await holdsProjectRecord(this.fs, root);
    } catch {
      return false;
    }
  }

  /** Whether there is anything in the folder but, at most, an empty one for the records. */
  async isEmpty(root: string): Promise<boolean> {
    await this.ensureScoped(root);
    const [files, records] = await Promise.all([this.fs.listDir(root), this.fs.listDir(projectPaths.metadata(root))]);
    return records.length === 0 && files.every(({ name }) => name === METADATA_FOLDER);
  }

  /**
   * Whether a project other than the given one lies in the folder, in the list or not. It looks as deep as people put
   * projects: folders of code can hold tens of thousands.
   */
  async holdsOtherProject(folder: string, projectId: string, levelsBelow = 3): Promise<boolean> {
    const entries = await this.fs.listDir(folder);
    const mayBeProject = entries.some(({ name }) => name === METADATA_FOLDER || name === LEGACY_PROJECT_FILE);
    if (mayBeProject && (await this.isReachable(folder)) && (await this.readProject(folder))?.id !== projectId) {
      return true;
    }
    if (levelsBelow === 0) return false;
    const below = entries.filter(({ kind, name }) => kind === 'directory' && !name.startsWith('.'));
    const found = below.map(({ path }) => this.holdsOtherProject(path, projectId, levelsBelow - 1));
    return (await Promise.all(found)).includes(true);
  }

  async readProject(root: string): Promise<Project | null> {
    await this.ensureScoped(root);
    const file = this.projectFile(projectPaths.project(root));
    const project = await recordIn(file);
    if (project) return project;

    const legacyPath = projectPaths.legacyProject(root);
    const legacy = await recordIn(this.projectFile(legacyPath));
    if (legacy) {
      const move = async () => {
        await file.write(legacy);
        await this.fs.delete(legacyPath);
      };
      // The next read tries again.
      await move().catch(() => {});
    }
    return legacy;
  }

  /** Into a folder that holds the project already, or is made for it. */
  async writeProject(root: string, project: Project): Promise<void> {
    if (!(await this.rootExists(root))) throw new ProjectFolderMissingError(root);
    const isNew = !(await holdsProjectRecord(this.fs, root));
    await write(this.projectFile(projectPaths.project(root)), project);
    // Best effort: the project works without the file.
    if (isNew) await this.fs.writeTextFile(projectPaths.gitignore(root), GITIGNORE).catch(() => {});
  }

  /** What people put into the folder stays. */
  async deleteProjectMetadata(root: string): Promise<void> {
    await this.ensureScoped(root);
    for (const path of [projectPaths.importOwner(root), projectPaths.legacyProject(root)]) {
      await this.fs.delete(path).catch(() => {});
    }
    await this.fs.delete(projectPaths.metadata(root)).catch(() => {});
  }

  async deleteProjectRoot(root: string): Promise<void> {
    await this.ensureScoped(root);
    await this.fs.delete(root);
    this.registered.delete(root);
  }

  async readFolder(root: string, folderId: string): Promise<Folder | null> {
    await this.ensureScoped(root);
    return recordIn(this.folderFile(projectPaths.folder(root, folderId)));
  }

  async writeFolder(root: string, folder: Folder): Promise<Folder> {
    await this.requireProject(root);
    const current = (await this.readFolder(root, folder.id))?.diskPath;
    const parent = folder.parentFolderId === null ? null : await this.readFolder(root, folder.parentFolderId);
    const diskPath = await this.resolveMirror(root, parent?.diskPath ?? '', folder.name, current);
    if (current !== undefined && current !== diskPath) await this.cascadeDiskPath(root, current, diskPath);
    const written = parseFolder({ ...folder, diskPath });
    await write(this.folderFile(projectPaths.folder(root, folder.id)), written);
    return written;
  }

  async listFolders(root: string): Promise<Folder[]> {
    await this.ensureScoped(root);
    const entries = await this.fs.listDir(projectPaths.folders(root));
    const files = entries.filter(({ kind, name }) => kind === 'file' && name.endsWith('.json'));
    return recordsIn(files.map(({ name }) => this.folderFile(joinStorePath(projectPaths.folders(root), name))));
  }

  async readLegacyWorkChannel(root: string, channelId: string): Promise<WorkChannel | null> {
    await this.ensureScoped(root);
    return recordIn(this.channelFile(projectPaths.workChannel(root, channelId)));
  }

  async writeLegacyWorkChannel(root: string, channel: WorkChannel): Promise<WorkChannel> {
    await this.requireProject(root);
    const current = (await this.readLegacyWorkChannel(root, channel.id))?.channelMirrorPath;
    const channelMirrorPath = await this.resolveMirror(root, '', channel.name, current);
    const written = parseWorkChannel({ ...channel, channelMirrorPath });
    await write(this.channelFile(projectPaths.workChannel(root, channel.id)), written);
    return written;
  }

  async listLegacyWorkChannels(root: string): Promise<WorkChannel[]> {
    await this.ensureScoped(root);
    const entries = await this.fs.listDir(projectPaths.workChannels(root));
    const folders = entries.filter(({ kind }) => kind === 'directory');
    return recordsIn(
      folders.map(({ name }) => this.channelFile(joinStorePath(projectPaths.workChannels(root), name, 'channel.json'))),
    );
  }

  /** With its mirror and the files in it. */
  async deleteLegacyWorkChannel(root: string, channelId: string): Promise<void> {
    const mirror = (await this.readLegacyWorkChannel(root, channelId))?.channelMirrorPath;
    if (mirror !== undefined) await this.fs.delete(mirrorPath(root, mirror)).catch(() => {});
    await this.fs.delete(projectPaths.workChannelFolder(root, channelId)).catch(() => {});
  }

  /** Gives the record's mirror its name and place, and moves what is in it along. */
  private async resolveMirror(root: string, parent: string, name: string, current?: string): Promise<string> {
    const [ownName = ''] = current?.split('/').slice(-1) ?? [];
    const isInPlace = current === below(parent, ownName);
    const folder = mirrorPath(root, parent);
    const isTaken = this.nameTests.get(folder) ?? takenNames(this.fs, folder);
    if (this.isAlone) this.nameTests.set(folder, isTaken);
    const leaf = await uniqueMirrorName(name, isTaken, isInPlace ? ownName : undefined);
    const target = below(parent, leaf);
    if (current !== undefined && current !== target && (await this.fs.exists(mirrorPath(root, current)))) {
      await this.fs.rename(mirrorPath(root, current), mirrorPath(root, target));
    } else {
      await this.fs.mkdir(mirrorPath(root, target));
    }
    return target;
  }

  /** Mirrors below one that has moved have moved with it. */
  private async cascadeDiskPath(root: string, from: string, to: string): Promise<void> {
    const moved = (path = '') => (path.startsWith(`${from}/`) ? to + path.slice(from.length) : null);
    for (const folder of await this.listFolders(root)) {
      const diskPath = moved(folder.diskPath);
      if (diskPath) await write(this.folderFile(projectPaths.folder(root, folder.id)), { ...folder, diskPath });
    }
    for (const channel of await this.listLegacyWorkChannels(root)) {
      const channelMirrorPath = moved(channel.channelMirrorPath);
      if (!channelMirrorPath) continue;
      await write(this.channelFile(projectPaths.workChannel(root, channel.id)), { ...channel, channelMirrorPath });
    }
  }

  /** The host refuses folders that weren't registered in this run. */
  private async ensureScoped(root: string): Promise<void> {
    if (this.registered.has(root)) return;
    await this.fs.registerProjectRoot(root);
    this.registered.add(root);
  }

  private async requireProject(root: string): Promise<void> {
    await this.ensureScoped(root);
    await assertProjectFolder(this.fs, root);
  }

  private projectFile(path: string) {
    return new StoredDocument(this.fs, path, Project, PROJECT_VERSION);
  }

  private folderFile(path: string) {
    return new StoredDocument(this.fs, path, StoredFolder, FOLDER_VERSION);
  }

  private channelFile(path: string) {
    return new StoredDocument(this.fs, path, StoredWorkChannel, WORK_CHANNEL_VERSION);
  }
}

/** null where there is none that can be understood. Rejects when it can't be reached, for it may be sound. */
async function recordIn<T>(file: StoredDocument<T>): Promise<T | null> {
  const contents = await file.read();
  return contents.state === 'ready' ? contents.value : null;
}

const recordsIn = async <T>(files: StoredDocument<T>[]): Promise<T[]> =>
  (await Promise.all(files.map(recordIn))).filter((value) => value !== null);

/** Reads first: only then does the document set aside what this write would lose. */
async function write<T>(file: StoredDocument<T>, value: T): Promise<void> {
  await file.read();
  await file.write(value);
}

const below = (parent: string, leaf: string) => (parent === '' ? leaf : `${parent}/${leaf}`);
const mirrorPath = (root: string, mirror: string) => joinStorePath(root, ...mirror.split('/'));

/**
 * Against path traversal: project folders come from elsewhere too, and a record must lead neither out of them nor to
 * the other records.
 */
function ownMirror(mirror: string | undefined): string | undefined {
  return mirror?.split('/').every((name) => safeFolderName(name) === name) ? mirror : undefined;
}

const StoredFolder = Folder.transform((folder) => ({ ...folder, diskPath: ownMirror(folder.diskPath) }));
const StoredWorkChannel = WorkChannel.transform((channel) => ({
  ...channel,
  channelMirrorPath: ownMirror(channel.channelMirrorPath),
}));
