import { createId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { type AppServices, useServices } from '../../core/services';
import { parseArtifact } from '../../projects/model/artifact';
import { safeFileName } from '../../projects/model/files/fileNames';
import { fileNameOf } from '../../projects/model/files/paths';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { newAudit } from '../../projects/model/recordValues';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { changeInSeries } from '../../projects/results/historyChanges';
import { writeNewFile } from '../../projects/results/writeNewFile';
import { getCurrentLanguage, translateKey } from '../../text';

interface SaveResult {
  success: boolean;
  /** Tells people what has happened. */
  message: string;
}

interface SaveOptions {
  context?: GenerationContext;
  entry?: MediaHistoryEntry;
  /** false: the file isn't shown in its folder. */
  reveal?: boolean;
  /** false: whoever saves many tells the screens once, at the end. */
  announce?: boolean;
  /** Where to save what no project keeps; people are asked unless somebody knows. */
  chooseFolder?(): Promise<string | null>;
}

type SaveServices = Pick<AppServices, 'mediaHistory' | 'scopedFs' | 'artifacts'>;

/** Saves an output where its project keeps its results, else where people want it; a saved one is shown in its folder. */
export function useSaveOutput(defaultContext?: GenerationContext) {
  const services = useServices();
  return (output: MediaHistoryOutput, options: SaveOptions = {}): Promise<SaveResult> => {
    const { context = defaultContext, entry } = options;
    // Deduplicated: a double click saves one file.
    const key = JSON.stringify([context?.projectId, entry?.id, output.id, output.url]);
    const running =
      saving.get(key) ?? saveOutput(services, output, { ...options, context }).finally(() => saving.delete(key));
    saving.set(key, running);
    return running;
  };
}

const saving = new Map<string, Promise<SaveResult>>();

interface SelectedOutput extends Required<Pick<SaveOptions, 'context' | 'entry'>> {
  output: MediaHistoryOutput;
}

/**
 * Saves several outputs, `atOnce` at a time, until one can't be saved. One question is enough for all, and one folder that
 * opens. Gives whether all are saved; the caller tells the screens.
 */
export function useSaveOutputs(atOnce: number) {
  const { scopedFs } = useServices();
  const save = useSaveOutput();
  return (all: readonly SelectedOutput[]): Promise<boolean> => {
    let folder: Promise<string | null> | undefined;
    const chooseFolder = () => {
      folder ??= scopedFs.selectExportDirectory();
      return folder;
    };
    return changeInSeries(async () => {
      for (let start = 0; start < all.length; start += atOnce) {
        const saves = all.slice(start, start + atOnce).map(({ output, context, entry }) => {
          const reveal = output === all.at(-1)?.output;
          return save(output, { context, entry, reveal, chooseFolder, announce: false });
        });
        const ends = await Promise.allSettled(saves);
        if (!ends.every((end) => end.status === 'fulfilled' && end.value.success)) return false;
      }
      return true;
    });
  };
}

async function saveOutput(
  services: SaveServices,
  output: MediaHistoryOutput,
  { context, entry, reveal = true, announce = true, chooseFolder }: SaveOptions,
): Promise<SaveResult> {
  const { mediaHistory, scopedFs } = services;
  const show = (path: string) => (reveal ? scopedFs.revealInFolder(path) : Promise.resolve());
  const tell = (success: boolean, text: string, name = output.name): SaveResult => ({
    success,
    message: translateKey(`media.${text}`, getCurrentLanguage(), { name }),
  });

  if (output.localPath) {
    try {
      if (await scopedFs.exists(output.localPath)) {
        await show(output.localPath);
        return tell(true, 'fileRevealed');
      }
    } catch (error) {
      console.warn('Local file unavailable; falling back to a fresh save.', error);
    }
  }
  if (!output.url && !output.code) return tell(false, 'fileUnavailable');

  // A path whose file is gone must not count as saved.
  const unsaved = { ...output, localPath: undefined };
  const record = async (path: string) => {
    await recordFile(services, path, { output, context, entry });
    if (announce) ProjectDataRevisionStore.getState().bump();
    await show(path).catch(() => {});
  };
  if (context) {
    const saved = await mediaHistory.downloadOutput(context, unsaved, entry).catch((error: unknown) => {
      console.warn('Save to project folder failed.', error);
      return unsaved;
    });
    if (saved.localPath) {
      await record(saved.localPath);
      return tell(true, 'fileSavedToChannel', saved.name);
    }
  }

  const folder = await (chooseFolder?.() ?? scopedFs.selectExportDirectory());
  if (!folder) return tell(false, 'fileSaveCanceled');
  const write = (path: string) => writeOutput(scopedFs, path, output);
  const path = await writeNewFile(scopedFs, { folder, name: safeFileName(output.name, 'result') }, write);
  await record(path);
  return tell(true, 'fileSaved', fileNameOf(path));
}

async function writeOutput(files: ScopedFileSystem, path: string, { code, url = '' }: MediaHistoryOutput) {
  if (code) await files.writeTextFile(path, code);
  else await files.downloadToFile(url, path);
}

interface SavedFile {
  output: MediaHistoryOutput;
  context?: GenerationContext;
  entry?: MediaHistoryEntry;
}

/** So that the output is found again, wherever it was saved. */
async function recordFile(
  { artifacts }: Pick<SaveServices, 'artifacts'>,
  path: string,
  { output, context, entry }: SavedFile,
): Promise<void> {
  if (context) {
    const kinds: Partial<Record<MediaHistoryOutput['kind'], string>> = { sound_code: 'code', model: 'model3d' };
    await artifacts.save(
      parseArtifact({
        schemaVersion: 1,
        id: createId('art'),
        projectId: context.projectId,
        pluginType: context.pluginType,
        fieldKey: 'result',
        kind: kinds[output.kind] ?? output.kind,
        label: output.name,
        ref: { type: 'local_path', value: path },
        metadata: {
          historyEntryId: entry?.id ?? '',
          outputId: output.id,
          sourceUrl: output.url ?? '',
          sourceCode: output.code ?? '',
        },
        audit: newAudit(),
      }),
    );
  }
}
