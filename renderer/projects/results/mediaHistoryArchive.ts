import { ProjectId } from '../../core/ids';
import { mapInSlices } from '../../core/mapInSlices';
import { serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { workspaceTabOf } from '../../core/routes/workspaceTabs';
import { SessionStore } from '../../core/sessionStore';
import {
  encodedName,
  extensionFromUrl,
  METADATA_FOLDER,
  resultFileName,
  safeFileName,
  splitFileExtension,
} from '../model/files/fileNames';
import { LimitedRuns } from '../model/files/limitedRuns';
import { comparablePath, fileNameOf } from '../model/files/paths';
import { assertProjectFolder, ProjectFolderMissingError } from '../model/files/projectFolder';
import { TaskChains } from '../model/files/taskChains';
import type { GenerationContext } from '../model/generationContext';
import type {
  MediaHistory,
  MediaHistoryEntry,
  MediaHistoryInputs,
  MediaHistoryOutput,
  OutputFile,
} from '../model/mediaHistory';
import { localRoot, type Project } from '../model/project';
import type { ProjectRepository } from '../model/repositories';
import { announceHistoryChange } from './historyChanges';
import { HistoryManifest } from './historyManifest';
import { withMovedFiles } from './withMovedFiles';
import { writeNewFile, writeNewFiles } from './writeNewFile';

type References = NonNullable<MediaHistoryInputs['references']>;

interface Ports {
  fs: ScopedFileSystem;
  projects: Pick<ProjectRepository, 'getById'>;
}

/** What belongs to one project plugin on disk. */
interface PluginFiles {
  root: string;
  /** The hidden folder with the history and the reference images. */
  folder: string;
  resultsFolder: string;
  autoSave: boolean;
  manifest: HistoryManifest;
  /** The project's side on the server. */
  remoteProjectId: number | undefined;
}

const MOST_DOWNLOADS = 6;

/** Histories hold these paths, with "/" on every system. */
const pathBelow = (folder: string, ...names: string[]) => [folder.replace(/[/\\]+$/, ''), ...names].join('/');
const pluginFolder = (root: string, name: string) => pathBelow(root, METADATA_FOLDER, 'plugins', name);

/**
 * Keeps the history of each project plugin in the project's folder, and its results where people find them. Fails for a
 * project that can't be reached: nobody may believe that a result is safe there.
 *
 * Here a result is saved by itself and belongs to an entry, beside the inputs that it was made from. What people save
 * file by file, where they choose, is the work of `ArtifactPersistCoordinator`.
 */
export class MediaHistoryArchive implements MediaHistory {
  /** One chain for each entry: results wait for nothing but what changes the same entry. */
  private readonly changes = new TaskChains();
  private readonly manifests = new Map<string, HistoryManifest>();
  private readonly lookups = new Map<string, Promise<Project | null>>();
  private readonly downloads = new LimitedRuns(MOST_DOWNLOADS);

  constructor(private readonly ports: Ports) {}

  async listEntries(context: GenerationContext): Promise<MediaHistoryEntry[]> {
    const files = await this.filesOf(context);
    return files ? readEntries(files) : [];
  }

  async archiveEntry(
    context: GenerationContext,
    entry: MediaHistoryEntry,
    referenceFiles: readonly File[] = [],
  ): Promise<MediaHistoryEntry> {
    const archived = await this.change(context, entry.id, async (files) => {
      const earlier = await findEntry(files, entry.id);
      const names = resultNames(context.pluginType, entry);
      const references =
        referenceFiles.length > 0
          ? await this.saveReferences(files, entry.id, referenceFiles)
          : (entry.inputs.references ?? earlier?.inputs.references ?? []);
      const inputs = references.length > 0 ? { ...entry.inputs, references } : entry.inputs;
      const outputs = await Promise.all(
        entry.outputs.map((output, index) => this.saveOutput(files, output, names[index] ?? output.name, earlier)),
      );
      const stored = { ...entry, inputs, outputs };
      await saveEntry(files, stored, 'first');
      return asListed(files, stored);
    });
    return archived ?? entry;
  }

  async appendOutput(
    context: GenerationContext,
    entryId: string,
    output: MediaHistoryOutput,
    unstored?: MediaHistoryEntry,
  ): Promise<MediaHistoryOutput> {
    const appended = await this.change(context, entryId, async (files) => {
      const stored = await findEntry(files, entryId);
      const entry = stored ?? unstored;
      if (!entry) {
        console.warn(`No history entry ${entryId} to append the output to.`);
        return output;
      }
      // The application may have been killed after saving this file, before it noted it in the history.
      const kept = await this.findKept(output, entry);
      let added = kept ?? output;
      if (!kept && files.autoSave && output.url) {
        const name = chosenName(output);
        try {
          const localPath = await this.saveFile(files, name, output, await placesOfOthers(files, output));
          added = { ...output, name: fileNameOf(localPath), localPath };
        } catch (error) {
          console.warn(`Failed to save converted file to ${pathBelow(files.resultsFolder, name)}`, error);
          added = { ...output, saveFailure: error };
        }
      }
      const others = entry.outputs.filter(({ id }) => id !== added.id);
      await saveEntry(files, { ...entry, outputs: [...others, added] }, stored ? 'same' : 'first');
      return added;
    });
    return appended ?? output;
  }

  async downloadOutput(
    context: GenerationContext,
    output: MediaHistoryOutput,
    entry?: MediaHistoryEntry,
  ): Promise<MediaHistoryOutput> {
    if (!output.url && !output.code) return output;
    const downloaded = await this.change(context, entry?.id ?? null, async (files) => {
      const stored = entry && (await findEntry(files, entry.id));
      // The output may have been saved since the screen last looked.
      const kept = await this.findKept(output, stored);
      if (kept) return { ...output, name: kept.name, localPath: kept.localPath, saveError: undefined };
      const others = await placesOfOthers(files, output);
      const localPath = await this.saveFile(files, chosenName(output), output, others);
      const saved = { ...output, name: fileNameOf(localPath), localPath, saveError: undefined };
      const recorded = stored ?? entry;
      if (recorded) {
        await saveEntry(files, { ...recorded, outputs: withOutput(recorded.outputs, saved) }, 'first');
      }
      return saved;
    });
    return downloaded ?? output;
  }

  async saveOutputFiles(context: GenerationContext, outputs: readonly OutputFile[]): Promise<string[] | null> {
    const files = await this.filesOf(context);
    if (!files) return null;
    const { fs } = this.ports;
    const place = { folder: files.resultsFolder, projectRoot: files.root, kept: await placesOfOthers(files) };
    const newFiles = outputs.map(({ name, bytes }) => ({
      name: safeFileName(name, 'result'),
      write: (path: string) => fs.writeFileBytes(path, bytes),
    }));
    return writeNewFiles(fs, place, newFiles);
  }

  async keepDocument(context: GenerationContext, entryId: string, document: Uint8Array): Promise<void> {
    const files = await this.filesOf(context);
    if (!files) return;
    await assertProjectFolder(this.ports.fs, files.root);
    await this.ports.fs.writeFileBytes(documentPath(files, entryId), document);
  }

  async readDocument(context: GenerationContext, entryId: string): Promise<Uint8Array<ArrayBuffer> | null> {
    const files = await this.filesOf(context);
    const path = files && documentPath(files, entryId);
    return path && (await this.ports.fs.exists(path)) ? this.ports.fs.readFileBytes(path) : null;
  }

  /** The saved results stay. */
  async removeEntry(context: GenerationContext, entryId: string): Promise<void> {
    await this.change(context, entryId, async ({ manifest, folder }) => {
      await manifest.remove(entryId);
      await this.ports.fs.delete(referencesFolder(folder, entryId)).catch(() => {});
    });
  }

  async makeOwn(projectId: string, pluginType?: string): Promise<void> {
    const project = await this.findProject(ProjectId.parse(projectId));
    const root = project && localRoot(project);
    if (!root) return;
    const plugins =
      pluginType === undefined
        ? (await this.ports.fs.listDir(pathBelow(root, METADATA_FOLDER, 'plugins'))).map(({ name }) => name)
        : [encodedName(pluginType)];
    const manifests = plugins.map((name) => this.manifestIn(project.id, root, pluginFolder(root, name)));
    await Promise.all(manifests.map((manifest) => manifest.makeOwn(project.remoteProjectId)));
    announceHistoryChange();
  }

  /** One change of an entry after another; null for a project without a folder. */
  private async change<T>(
    context: GenerationContext,
    entryId: string | null,
    run: (files: PluginFiles) => Promise<T>,
  ): Promise<T | null> {
    const apply = async () => {
      const files = await this.filesOf(context);
      if (!files) return null;
      const result = await run(files);
      announceHistoryChange();
      return result;
    };
    const { projectId, pluginType } = context;
    return entryId === null ? apply() : this.changes.run(JSON.stringify([projectId, pluginType, entryId]), apply);
  }

  /** null for a project that isn't on this computer. */
  private async filesOf(context: GenerationContext): Promise<PluginFiles | null> {
    const { projectId, pluginType, category, legacyWorkChannelId } = context;
    const project = await this.findProject(ProjectId.parse(projectId));
    if (!project) throw new ProjectFolderMissingError();
    const root = localRoot(project);
    if (!root) return null;
    const folder = pluginFolder(root, encodedName(pluginType));
    const legacyFolder =
      legacyWorkChannelId && pathBelow(root, METADATA_FOLDER, 'workchannels', encodedName(legacyWorkChannelId));
    return {
      root,
      folder,
      resultsFolder: pathBelow(root, workspaceTabOf(category, pluginType)),
      autoSave: project.settings.autoSaveResults,
      manifest: this.manifestIn(project.id, root, folder, legacyFolder),
      remoteProjectId: project.remoteProjectId,
    };
  }

  /** Shared by results that come together: else each would wait for the history to be written with the one before. */
  private findProject(projectId: string): Promise<Project | null> {
    const running = this.lookups.get(projectId);
    if (running) return running;
    const lookup = this.ports.projects.getById(projectId).finally(() => this.lookups.delete(projectId));
    this.lookups.set(projectId, lookup);
    return lookup;
  }

  /**
   * One manifest for each file, shared by all who change it. The next account gets its own: it may have another copy of the
   * project in the same place.
   */
  private manifestIn(id: string, root: string, folder: string, legacyFolder?: string): HistoryManifest {
    // Another project may have been made in the place of one that was deleted.
    const key = JSON.stringify([SessionStore.getState().accountId, id, folder]);
    const manifest = this.manifests.get(key) ?? new HistoryManifest({ fs: this.ports.fs, root, folder });
    this.manifests.set(key, manifest);
    manifest.legacyFolder ??= legacyFolder;
    return manifest;
  }

  /** The output with its file in the project. */
  private async saveOutput(
    files: PluginFiles,
    output: MediaHistoryOutput,
    name: string,
    earlier?: MediaHistoryEntry,
  ): Promise<MediaHistoryOutput> {
    const kept = await this.findKept(output, earlier);
    if (kept) return { ...output, name: kept.name, localPath: kept.localPath, saveError: undefined };
    if (!output.url && !output.code) return output;
    if (!files.autoSave) return { ...output, name };
    try {
      const localPath = await this.saveFile(files, name, output, await placesOfOthers(files, output));
      return { ...output, name: fileNameOf(localPath), localPath, saveError: undefined };
    } catch (error) {
      console.warn(output.code ? 'Failed to save sound code.' : 'Failed to save the generated result.', error);
      return { ...output, name, localPath: undefined, saveError: 'local-save-failed', saveFailure: error };
    }
  }

  private async findKept(
    { id, url }: MediaHistoryOutput,
    earlier?: MediaHistoryEntry,
  ): Promise<MediaHistoryOutput | undefined> {
    for (const stored of earlier?.outputs ?? []) {
      const isSame = stored.id === id || (url && stored.url === url);
      // The host refuses to look outside of the project's folder; such a file counts as gone.
      const isThere = (path: string) => this.ports.fs.exists(path).catch(() => false);
      if (isSame && stored.localPath && (await isThere(stored.localPath))) return stored;
    }
    return undefined;
  }

  /** Gives the path of the new file. */
  private saveFile(
    { root: projectRoot, resultsFolder: folder }: PluginFiles,
    name: string,
    output: MediaHistoryOutput,
    kept: ReadonlySet<string>,
  ): Promise<string> {
    const file = { folder, name, projectRoot, mayBeThere: true, kept };
    return writeNewFile(this.ports.fs, file, (path) => this.writeOutput(output, path));
  }

  private writeOutput({ code, url = '' }: MediaHistoryOutput, path: string): Promise<unknown> {
    const { fs } = this.ports;
    return code ? fs.writeTextFile(path, code) : this.downloads.run(() => fs.downloadToFile(url, path));
  }

  private async saveReferences(
    { root, folder }: PluginFiles,
    entryId: string,
    files: readonly File[],
  ): Promise<References> {
    const saved: References = [];
    for (const [index, file] of files.entries()) {
      const localPath = pathBelow(referencesFolder(folder, entryId), `${index + 1}_${safeFileName(file.name)}`);
      try {
        await assertProjectFolder(this.ports.fs, root);
        await this.ports.fs.writeFileBytes(localPath, new Uint8Array(await file.arrayBuffer()));
        saved.push({ name: file.name, localPath });
      } catch (error) {
        console.warn(`Failed to save reference image to ${localPath}`, error);
      }
    }
    return saved;
  }
}

/** In the place of the same output, else as a further one. */
function withOutput(outputs: readonly MediaHistoryOutput[], saved: MediaHistoryOutput): MediaHistoryOutput[] {
  const isSame = ({ id, url }: MediaHistoryOutput) => id === saved.id || (url !== undefined && url === saved.url);
  return outputs.some(isSame) ? outputs.map((other) => (isSame(other) ? saved : other)) : [...outputs, saved];
}

const saveEntry = ({ manifest, remoteProjectId }: PluginFiles, entry: MediaHistoryEntry, place: 'first' | 'same') =>
  manifest.save(entry.origin === 'local' ? entry : { remoteProjectId, ...entry }, place);

/** What another server project lists is the project's own for this account. */
function asListed({ remoteProjectId }: PluginFiles, entry: MediaHistoryEntry): MediaHistoryEntry {
  const isElsewhere = remoteProjectId !== undefined && (entry.remoteProjectId ?? remoteProjectId) !== remoteProjectId;
  return isElsewhere ? { ...entry, origin: 'local' } : entry;
}

/** A cache, by the entries as they are stored: long histories take a while, and are asked for at each change. */
const readings = new WeakMap<
  readonly MediaHistoryEntry[],
  { remoteProjectId: number | undefined; entries: Promise<MediaHistoryEntry[]> }
>();

/** The list must not be changed in place. */
async function readEntries(files: PluginFiles): Promise<MediaHistoryEntry[]> {
  const { manifest, root, resultsFolder, remoteProjectId } = files;
  const stored = await manifest.read();
  const known = readings.get(stored);
  if (known && known.remoteProjectId === remoteProjectId) return known.entries;
  const folderName = fileNameOf(resultsFolder);
  const entries = mapInSlices(stored, (entry) => asListed(files, withMovedFiles(entry, root, folderName)));
  readings.set(stored, { remoteProjectId, entries });
  return entries;
}

async function findEntry(
  { manifest, root, resultsFolder }: PluginFiles,
  entryId: string,
): Promise<MediaHistoryEntry | undefined> {
  const entry = (await manifest.read()).find(({ id }) => id === entryId);
  return entry && withMovedFiles(entry, root, fileNameOf(resultsFolder));
}

/**
 * Where the history has its other files. Another program may have taken one away for a moment, or people have deleted it:
 * with a new file in its place, its entry would show something else.
 */
async function placesOfOthers(files: PluginFiles, own?: MediaHistoryOutput): Promise<ReadonlySet<string>> {
  // People want their file also while the history can't be read.
  const entries = await readEntries(files).catch(() => []);
  const others = entries.flatMap(({ outputs }) => outputs).filter(({ id }) => id !== own?.id);
  return new Set(others.flatMap(({ localPath }) => (localPath ? comparablePath(localPath) : [])));
}

function referencesFolder(folder: string, entryId: string): string {
  return pathBelow(folder, 'references', safeFileName(entryId));
}

const documentPath = ({ folder }: PluginFiles, entryId: string) =>
  pathBelow(referencesFolder(folder, entryId), 'document.quorvel.zip');

/** What the files of the entry's outputs are called. Numbers stand only where there are several files. */
function resultNames(pluginType: string, { createdAt, outputs }: MediaHistoryEntry): string[] {
  const prefix = safeFileName(serverKeyForPluginType(pluginType), 'plugin');
  const hasSeveral = outputs.filter(({ url, code }) => url || code).length > 1;
  return outputs.map((output, index) =>
    resultFileName(prefix, createdAt, extensionOf(output), hasSeveral ? index : undefined),
  );
}

/** The file name of an output that people save by itself. */
function chosenName(output: MediaHistoryOutput): string {
  const name = safeFileName(output.name, 'result');
  if (output.code) return name.endsWith('.js') ? name : `${name}.js`;
  return splitFileExtension(name).extension ? name : name + extensionOf(output);
}

function extensionOf({ code, name, url = '' }: MediaHistoryOutput): string {
  if (code) return '.js';
  return /\.[a-z0-9]+$/i.exec(name)?.[0].toLowerCase() ?? extensionFromUrl(url);
}
