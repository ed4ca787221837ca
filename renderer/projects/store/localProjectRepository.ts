import { isSignedIn } from '../../core/sessionStore';
import { comparablePath, isAtOrBelow, movedPath } from '../model/files/paths';
import { ProjectFolderMissingError } from '../model/files/projectFolder';
import type { TaskChains } from '../model/files/taskChains';
import type { ProjectIndexEntry } from '../model/files/userDataFiles';
import { linksOf, type Project, parseProject } from '../model/project';
import type { ProjectRepository } from '../model/repositories';
import type { ProjectFolderStore } from './projectFolderStore';
import type { ProjectIndex } from './projectIndex';

/** The record of a project whose folder was moved, or came from another computer, says where it was before. */
export function placedAt(rootPath: string, project: Project): Project {
  const { quorvelRootPath: earlierRoot, codeSourceRoots } = project;
  if (earlierRoot === rootPath) return project;
  const moved = (folder: string) => (earlierRoot ? movedPath(folder, earlierRoot, rootPath) : folder);
  const codeRoots = Object.entries(codeSourceRoots).map(([pluginType, folder]) => [pluginType, moved(folder)]);
  return {
    ...project,
    quorvelRootPath: rootPath,
    managedRoot: false,
    codeSourceRoots: Object.fromEntries(codeRoots),
  };
}

/** People who share a project by git have it in different places: the record keeps those that it names. */
function placedAsIn(stored: Project, project: Project): Project {
  const { quorvelRootPath, managedRoot } = stored;
  if (!quorvelRootPath || quorvelRootPath === project.quorvelRootPath) return project;
  return { ...withCodeOutsideOf(stored, placedAt(quorvelRootPath, project)), managedRoot };
}

/** A code folder in the project goes with it. One outside belongs to a computer: what `own` says of those counts. */
function withCodeOutsideOf(own: Project, project: Project): Project {
  const foldersOf = ({ codeSourceRoots }: Project, inside: boolean) =>
    Object.entries(codeSourceRoots).filter(
      ([, folder]) => isAtOrBelow(folder, project.quorvelRootPath ?? '') === inside,
    );
  return { ...project, codeSourceRoots: Object.fromEntries([...foldersOf(project, true), ...foldersOf(own, false)]) };
}

/**
 * People who share a folder may each have connected it to their own account, and its record holds the connection of whoever
 * saved last. The list of each computer remembers its own, or that there is none.
 */
function connectedAsIn(listed: Project, project: Project): Project {
  const isOfSame = project.remoteAccountId === listed.remoteAccountId;
  return isOfSame || isSignedIn(project.remoteAccountId) ? project : { ...project, ...linksOf(listed) };
}

/** The projects that have a folder on this computer. */
export class LocalProjectRepository implements ProjectRepository {
  /** Projects that were last given from the list, since nobody could reach their own record. */
  private readonly unreached = new Set<string>();

  constructor(
    private readonly index: ProjectIndex,
    private readonly store: ProjectFolderStore,
    /** One chain for each project, shared by everything that changes its files. */
    private readonly turns: TaskChains,
  ) {}

  /** Projects whose folder can't be reached are left out; they are back when their disk is. */
  async list({ includeUnreachable = false } = {}): Promise<Project[]> {
    const entries = await this.index.load();
    if (includeUnreachable) return entries.map(({ project }) => project);
    const isReachable = await Promise.all(entries.map(({ rootPath }) => this.store.isReachable(rootPath)));
    return entries.filter((_, position) => isReachable[position]).map(({ project }) => project);
  }

  getById(id: string): Promise<Project | null> {
    return this.turns.run(id, async () => {
      const entry = await this.index.find(id);
      if (!entry) return null;
      const { rootPath } = entry;
      this.unreached.delete(id);
      const stored = await this.store.readProject(rootPath).catch(() => undefined);
      // A record that is damaged or held by another program is no reason to keep the project from the user.
      if (!stored) {
        if (!(await this.store.isReachable(rootPath))) return null;
        if (stored === undefined) this.unreached.add(id);
        return entry.project;
      }
      if (stored.id !== id) return null;
      const project = withCodeOutsideOf(entry.project, placedAt(rootPath, stored));
      const remembered = connectedAsIn(entry.project, project);
      await this.index.refresh({ project: remembered, rootPath });
      const { remoteAccountId } = remembered;
      // The connection in the list may be a colleague's too: it keeps nobody from a project that was disconnected
      // since.
      return remoteAccountId === undefined || isSignedIn(remoteAccountId) ? remembered : project;
    });
  }

  async save(project: Project): Promise<Project> {
    const givenRoot = project.quorvelRootPath;
    if (!givenRoot) throw new Error('LocalProjectRepository.save requires project.quorvelRootPath.');
    // An invalid record would make the whole list unreadable.
    const given = parseProject(project);
    return this.turns.run(given.id, async () => {
      // A late save must not bring back what was just deleted or disconnected.
      if (this.index.wasRemoved(given.id)) throw new Error('The project is no longer in the list.');
      const rootPath = await this.index.rootFor(given.id);
      return rootPath === null ? this.add(given, givenRoot) : this.update(placedAt(rootPath, given), rootPath);
    });
  }

  delete(id: string): Promise<void> {
    return this.turns.run(id, async () => {
      const entry = await this.index.find(id);
      if (!entry || !(await this.store.rootExists(entry.rootPath))) return this.index.remove(id);
      const ownsFolder = await this.ownsFolder(entry);
      // In this order an interrupted removal leaves an orphaned folder, which can be opened again, and no entry without
      // a folder.
      await this.index.remove(id);
      if (!ownsFolder) return this.store.deleteProjectMetadata(entry.rootPath);
      await this.store.deleteProjectRoot(entry.rootPath).catch(async (failure: unknown) => {
        await this.index.upsert(entry);
        throw failure;
      });
    });
  }

  private async add(project: Project, rootPath: string): Promise<Project> {
    if (!(await this.store.isEmpty(rootPath))) {
      // Files that people had there before stay theirs, also if the folder was meant to be made for the project.
      const isItsOwn = (await this.store.readProject(rootPath))?.id === project.id;
      return this.enter(isItsOwn ? project : { ...project, managedRoot: false }, rootPath);
    }
    try {
      await this.store.ensureSkeleton(rootPath);
      return await this.enter(project, rootPath);
    } catch (failure) {
      await this.store.deleteProjectRoot(rootPath).catch(() => {});
      throw failure;
    }
  }

  private async enter(project: Project, rootPath: string): Promise<Project> {
    await this.write(project, rootPath);
    await this.index.upsert({ project, rootPath });
    return project;
  }

  private async update(project: Project, rootPath: string): Promise<Project> {
    if (!(await this.store.isReachable(rootPath))) throw new ProjectFolderMissingError(rootPath);
    // Its own record was never read: this save would overwrite what only that one holds.
    if (this.unreached.has(project.id)) throw new Error("The project's record could not be read. Try again.");
    await this.write(project, rootPath);
    await this.index.refresh({ project, rootPath });
    return project;
  }

  private async write(project: Project, rootPath: string): Promise<void> {
    const stored = await this.store.readProject(rootPath);
    if (stored && stored.id !== project.id) throw new Error(`The folder holds another project: ${rootPath}`);
    await this.store.writeProject(rootPath, stored ? placedAsIn(stored, project) : project);
  }

  /** Whether all of the folder goes with the project: the application made it, and no other project lies in it. */
  private async ownsFolder({ project, rootPath }: ProjectIndexEntry): Promise<boolean> {
    const stored = await this.store.readProject(rootPath);
    const isOfThisPlace = comparablePath(stored?.quorvelRootPath ?? '') === comparablePath(rootPath);
    const isVerified = stored
      ? // The record of a folder that people have opened may say where it lies on another computer.
        stored.id === project.id && (isOfThisPlace || !project.managedRoot)
      : // A removal that was cut off may have left no more than this.
        await this.store.isEmpty(rootPath);
    if (!isVerified) throw new Error('Project ownership could not be verified. The folder was not deleted.');
    const isManaged = project.managedRoot && stored?.managedRoot !== false;
    if (!isManaged) return false;
    const others = (await this.index.projectsIn(rootPath)).filter((other) => other.project.id !== project.id);
    if ((await Promise.all(others.map((other) => this.liesIn(rootPath, other)))).includes(true)) return false;
    // A disconnected project in the folder keeps its files.
    return !(await this.store.holdsOtherProject(rootPath, project.id));
  }

  /** "Sky" and "sky" are two folders on some disks. Then the other one's projects aren't found on the way through this one. */
  private async liesIn(folder: string, { project, rootPath }: ProjectIndexEntry): Promise<boolean> {
    if (rootPath.startsWith(folder)) return true;
    const stored = await this.store.readProject(folder + rootPath.slice(folder.length));
    return stored?.id === project.id;
  }
}
