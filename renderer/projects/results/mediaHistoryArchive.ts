import { ProjectId } from '../../core/ids';
import { serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { workspaceTabOf } from '../../core/routes/workspaceTabs';
import {
  encodedName,
  extensionFromUrl,
  METADATA_FOLDER,
  resultFileName,
  safeFileName,
  splitFileExtension,
} from '../model/files/fileNames';
import { TaskChains } from '../model/files/taskChains';
import type { GenerationContext } from '../model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryInputs, MediaHistoryOutput } from '../model/mediaHistory';
import { localRoot } from '../model/project';
import type { ProjectRepository } from '../model/repositories';
import { mediaHistoryRevisionStore } from '../model/revisionStores';
import { HistoryManifest } from './historyManifest';
import { withMovedFiles } from './movedFiles';
import { claimNewFile, writeNewFile } from './writeNewFile';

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
}

type OpenHistory = PluginFiles & { entries: MediaHistoryEntry[] };

interface PlannedOutput {
  output: MediaHistoryOutput;
  /** Still to be written. */
  file?: Awaited<ReturnType<typeof claimNewFile>>;
}

/** Histories hold these paths, with "/" on every system. */
const pathBelow = (folder: string, ...names: string[]) => [folder.replace(/[/\\]+$/, ''), ...names].join('/');

/** Keeps the history of each project plugin in the project's folder, and its results where people find them. */
export class MediaHistoryArchive implements MediaHistory {
  /** One for each project. */
  private readonly changes = new TaskChains();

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
    const archived = await this.change(context, async (history) => {
      const earlier = history.entries.find(({ id }) => id === entry.id);
      const names = resultNames(context.pluginType, entry);
      const references =
        referenceFiles.length > 0
          ? await this.saveReferences(history.folder, entry.id, referenceFiles)
          : (entry.inputs.references ?? earlier?.inputs.references ?? []);
      const inputs = references.length > 0 ? { ...entry.inputs, references } : entry.inputs;
      const planned = await Promise.all(
        entry.outputs.map((output, index) => this.planFile(history, output, names[index] ?? output.name, earlier)),
      );
      const stored = { ...entry, inputs, outputs: planned.map(({ output }) => output) };
      // The entry comes before its files: one that is cut off between them would belong to nobody, and be saved twice.
      const isDone = planned.every(({ file }) => !file);
      await history.manifest.write(withFirst(history.entries, stored), isDone).catch((failure: unknown) => {
        for (const { file } of planned) file?.release();
        throw failure;
      });
      if (isDone) return stored;
      const outputs = await Promise.all(planned.map((plan) => this.savePlanned(plan)));
      const finished = { ...stored, outputs };
      if (outputs.some(({ saveError }) => saveError))
        await history.manifest.write(withFirst(history.entries, finished));
      else mediaHistoryRevisionStore.getState().bump();
      return finished;
    });
    return archived ?? entry;
  }

  async appendOutput(
    context: GenerationContext,
    entryId: string,
    output: MediaHistoryOutput,
  ): Promise<MediaHistoryOutput> {
    const appended = await this.change(context, async ({ entries, manifest, autoSave, resultsFolder }) => {
      if (!entries.some(({ id }) => id === entryId)) {
        console.warn(`No history entry ${entryId} to append the output to.`);
        return output;
      }
      let added = output;
      if (autoSave && output.url) {
        const name = chosenName(output);
        try {
          const localPath = await this.saveFile(resultsFolder, name, output);
          added = { ...output, name: fileNameOf(localPath), localPath };
        } catch (error) {
          console.warn(`Failed to save converted file to ${pathBelow(resultsFolder, name)}`, error);
        }
      }
      await manifest.write(
        entries.map((entry) => (entry.id === entryId ? { ...entry, outputs: [...entry.outputs, added] } : entry)),
      );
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
    const downloaded = await this.change(context, async ({ entries, manifest, resultsFolder }) => {
      const localPath = await this.saveFile(resultsFolder, chosenName(output), output);
      const saved = { ...output, localPath, saveError: undefined };
      const recorded = entries.find(({ id }) => id === entry?.id) ?? entry;
      if (recorded) {
        const outputs = recorded.outputs.map((other) => (other.id === saved.id ? saved : other));
        await manifest.write(withFirst(entries, { ...recorded, outputs }));
      }
      return saved;
    });
    return downloaded ?? output;
  }

  async saveOutputFile(context: GenerationContext, fileName: string, bytes: Uint8Array): Promise<string | null> {
    const files = await this.filesOf(context);
    if (!files) return null;
    const { fs } = this.ports;
    const file = { folder: files.resultsFolder, name: safeFileName(fileName, 'result') };
    return writeNewFile(fs, file, (path) => fs.writeFileBytes(path, bytes));
  }

  /** The saved results stay. */
  async removeEntry(context: GenerationContext, entryId: string): Promise<void> {
    await this.change(context, async ({ entries, manifest, folder }) => {
      await manifest.write(entries.filter(({ id }) => id !== entryId));
      await this.ports.fs.delete(referencesFolder(folder, entryId)).catch(() => {});
    });
  }

  /** One change of a project after another; null for a project without a folder. */
  private change<T>(context: GenerationContext, run: (history: OpenHistory) => Promise<T>): Promise<T | null> {
    return this.changes.run(context.projectId, async () => {
      const files = await this.filesOf(context);
      return files && run({ ...files, entries: await readEntries(files) });
    });
  }

  private async filesOf(context: GenerationContext): Promise<PluginFiles | null> {
    const { projectId, pluginType, category, legacyWorkChannelId } = context;
    const project = await this.ports.projects.getById(ProjectId.parse(projectId));
    const root = project && localRoot(project);
    if (!root) return null;
    const folder = pathBelow(root, METADATA_FOLDER, 'plugins', encodedName(pluginType));
    const legacyFolder =
      legacyWorkChannelId && pathBelow(root, METADATA_FOLDER, 'workchannels', encodedName(legacyWorkChannelId));
    return {
      root,
      folder,
      resultsFolder: pathBelow(root, workspaceTabOf(category, pluginType)),
      autoSave: project.settings.autoSaveResults,
      manifest: new HistoryManifest(this.ports.fs, folder, legacyFolder),
    };
  }

  /** The output as it will be with its file in the project, and the file where there is none yet. */
  private async planFile(
    { autoSave, resultsFolder }: PluginFiles,
    output: MediaHistoryOutput,
    name: string,
    earlier?: MediaHistoryEntry,
  ): Promise<PlannedOutput> {
    const kept = await this.findKept(output, earlier);
    if (kept) return { output: { ...output, name: kept.name, localPath: kept.localPath, saveError: undefined } };
    if (!output.url && !output.code) return { output };
    if (!autoSave) return { output: { ...output, name } };
    try {
      const file = await claimNewFile(this.ports.fs, { folder: resultsFolder, name });
      const saved = { ...output, name: fileNameOf(file.path), localPath: file.path, saveError: undefined };
      return { output: saved, file };
    } catch (error) {
      return { output: withoutFile(output, name, error) };
    }
  }

  private async savePlanned({ output, file }: PlannedOutput): Promise<MediaHistoryOutput> {
    if (!file) return output;
    try {
      await this.writeOutput(output, file.path);
      return output;
    } catch (error) {
      return withoutFile(output, output.name, error);
    } finally {
      file.release();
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
  private saveFile(folder: string, name: string, output: MediaHistoryOutput): Promise<string> {
    return writeNewFile(this.ports.fs, { folder, name }, (path) => this.writeOutput(output, path));
  }

  private async writeOutput({ code, url = '' }: MediaHistoryOutput, path: string): Promise<string> {
    const { fs } = this.ports;
    return code ? fs.writeTextFile(path, code) : (await fs.downloadToFile(url, path)).path;
  }

  private async saveReferences(folder: string, entryId: string, files: readonly File[]): Promise<References> {
    const saved: References = [];
    for (const [index, file] of files.entries()) {
      const localPath = pathBelow(referencesFolder(folder, entryId), `${index + 1}_${safeFileName(file.name)}`);
      try {
        await this.ports.fs.writeFileBytes(localPath, new Uint8Array(await file.arrayBuffer()));
        saved.push({ name: file.name, localPath });
      } catch (error) {
        console.warn(`Failed to save reference image to ${localPath}`, error);
      }
    }
    return saved;
  }
}

function withoutFile(output: MediaHistoryOutput, name: string, error: unknown): MediaHistoryOutput {
  console.warn(output.code ? 'Failed to save sound code.' : 'Failed to save the generated result.', error);
  return { ...output, name, localPath: undefined, saveError: 'local-save-failed' };
}

async function readEntries({ manifest, root, resultsFolder }: PluginFiles): Promise<MediaHistoryEntry[]> {
  return (await manifest.read()).map((entry) => withMovedFiles(entry, root, fileNameOf(resultsFolder)));
}

function withFirst(entries: MediaHistoryEntry[], entry: MediaHistoryEntry): MediaHistoryEntry[] {
  return [entry, ...entries.filter(({ id }) => id !== entry.id)];
}

function referencesFolder(folder: string, entryId: string): string {
  return pathBelow(folder, 'references', safeFileName(entryId));
}

/** What the files of the entry's outputs are called. Numbers stand only where there are several files. */
function resultNames(pluginType: string, { createdAt, outputs }: MediaHistoryEntry): string[] {
  const prefix = safeFileName(serverKeyForPluginType(pluginType), 'plugin');
  const hasSeveral = outputs.filter(({ url, code }) => url || code).length > 1;
  return outputs.map((output, index) =>
    resultFileName(prefix, createdAt, extensionOf(output), hasSeveral ? index : undefined),
  );
}

/** What the file of one output is called that people save by themselves. */
function chosenName(output: MediaHistoryOutput): string {
  const name = safeFileName(output.name, 'result');
  if (output.code) return name.endsWith('.js') ? name : `${name}.js`;
  return splitFileExtension(name).extension ? name : name + extensionOf(output);
}

function extensionOf({ code, name, url = '' }: MediaHistoryOutput): string {
  if (code) return '.js';
  return /\.[a-z0-9]+$/i.exec(name)?.[0].toLowerCase() ?? extensionFromUrl(url);
}

function fileNameOf(path: string): string {
  return path.split(/[/\\]/).at(-1) ?? path;
}
