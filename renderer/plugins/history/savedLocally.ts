// Which results have a file on this computer.
import { useEffect, useMemo, useState } from 'react';
import { mapInSlices } from '../../core/mapInSlices';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { useServices } from '../../core/services';
import type { Artifact } from '../../projects/model/artifact';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { groupBy } from './groupBy';
import { type CategoryHistoryItem, entryGenerationContext, sameHistoryOutput } from './historyEntries';
import { indexEntries } from './mergeHistory';
import { useHistoryReload } from './useHistoryReload';

type Files = Pick<ScopedFileSystem, 'exists' | 'listDir'>;

/** The entries with the file of each output that has one. */
export async function resolveSavedLocally(
  entries: readonly MediaHistoryEntry[],
  localEntries: readonly MediaHistoryEntry[],
  artifacts: readonly Artifact[],
  files: Files,
): Promise<MediaHistoryEntry[]> {
  const find = candidateFinder(localEntries, artifacts);
  const candidates = await mapInSlices(entries, (entry) => entry.outputs.map((output) => find(entry, output)));
  const existing = await existingFiles(candidates.flat(2), files);
  return mapInSlices(entries, (entry, index) => {
    const outputs = entry.outputs.map((output, position) => {
      const localPath = candidates[index]?.[position]?.find((path) => existing.has(path));
      return { ...output, localPath, savedLocally: localPath !== undefined };
    });
    return { ...entry, outputs, savedLocally: outputs.length > 0 && outputs.every((output) => output.savedLocally) };
  });
}

/** Finds where the file of an output may be: what the entry says, what the project's history says, what was saved. */
function candidateFinder(localEntries: readonly MediaHistoryEntry[], artifacts: readonly Artifact[]) {
  const { byId, byUrl } = indexEntries(localEntries);
  const files = artifacts.filter(({ ref }) => ref.type === 'local_path');
  const filesByUrl = groupBy(files, ({ metadata }) => textOf(metadata.sourceUrl));
  const filesByEntry = groupBy(files, ({ metadata }) => textOf(metadata.historyEntryId));
  const filesByOutput = groupBy(files, ({ metadata }) => textOf(metadata.outputId));

  return (entry: MediaHistoryEntry, output: MediaHistoryOutput): string[] => {
    const paths: string[] = [];
    const add = (path: string | undefined) => {
      if (path !== undefined && !paths.includes(path)) paths.push(path);
    };
    add(output.localPath);
    for (const { outputs } of (output.url && byUrl.get(output.url)) || []) {
      for (const { url, localPath } of outputs) if (url === output.url) add(localPath);
    }
    for (const other of byId.get(entry.id)?.outputs ?? []) {
      if (sameHistoryOutput(output, other, true)) add(other.localPath);
    }
    for (const { ref } of (output.url && filesByUrl.get(output.url)) || []) add(ref.value);
    for (const file of filesByEntry.get(entry.id) ?? []) if (isOnlyFileOf(file, output)) add(file.ref.value);
    for (const file of filesByOutput.get(output.id) ?? []) if (isFileOf(file, entry, output)) add(file.ref.value);
    return paths;
  };
}

/** Of the entry that it was saved from. */
function isOnlyFileOf(
  { metadata: { sourceUrl, sourceCode, outputId } }: Artifact,
  output: MediaHistoryOutput,
): boolean {
  if (output.kind === 'sound_code') return Boolean(output.code) && sourceCode === output.code;
  return output.kind === 'model' && !sourceUrl && !outputId;
}

/** Of the output that it was saved from; which entry that stood in may not be known. */
function isFileOf(
  { metadata }: Artifact,
  entry: MediaHistoryEntry,
  { url = '', code = '' }: MediaHistoryOutput,
): boolean {
  const entryId = textOf(metadata.historyEntryId);
  const isOfEntry = entryId === '' || entryId === entry.id;
  return isOfEntry && textOf(metadata.sourceUrl) === url && textOf(metadata.sourceCode) === code;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** Below this many files it is quicker to ask for each: the folder may have thousands. */
const LIST_FROM = 30;

/** One list of a folder answers for thousands of results. What it doesn't show may be written in another way there. */
async function existingFiles(paths: readonly string[], files: Files): Promise<ReadonlySet<string>> {
  // Histories write "/" on every system.
  const plain = (path: string) => path.replaceAll('\\', '/');
  const folders = groupBy(paths, (path) => plain(path).slice(0, plain(path).lastIndexOf('/')));
  const existing = new Set<string>();
  await Promise.all(
    [...folders].map(async ([folder, inFolder]) => {
      const listed = inFolder.length < LIST_FROM ? [] : await files.listDir(folder).catch(() => []);
      const known = new Set(await mapInSlices(listed, ({ path }) => plain(path)));
      for (const path of inFolder) if (known.has(plain(path))) existing.add(path);
      const others = new Set(inFolder.filter((path) => !existing.has(path)));
      await Promise.all(
        [...others].map(async (path) => {
          if (await files.exists(path).catch(() => false)) existing.add(path);
        }),
      );
    }),
  );
  return existing;
}

type Marks = ReadonlyMap<string, MediaHistoryEntry>;

/** Until the files of a changed list are looked up, what is known of them stays. */
export function useSavedLocallyEntries(items: readonly CategoryHistoryItem[]): CategoryHistoryItem[] {
  const services = useServices();
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const [reloads, setReloads] = useState(0);
  useHistoryReload(() => setReloads((count) => count + 1));
  const [marks, setMarks] = useState<Marks>(() => new Map());

  // biome-ignore lint/correctness/useExhaustiveDependencies: files come and go with every revision.
  useEffect(() => {
    let isCurrent = true;
    const markPlugin = async (group: readonly CategoryHistoryItem[]) => {
      const [first] = group;
      if (!first) return [];
      const context = entryGenerationContext(first);
      const [local, artifacts] = await Promise.all([
        services.mediaHistory.listEntries(context).catch(() => []),
        services.artifacts.listByProjectPlugin(context.projectId, context.pluginType).catch(() => []),
      ]);
      const entries = group.map(({ entry }) => entry);
      const resolved = await resolveSavedLocally(entries, local, artifacts, services.scopedFs);
      return resolved.map((entry, index) => [group[index]?.key ?? '', entry] as const);
    };
    const groups = [...groupBy(items, ({ channel }) => channel.scopeKey).values()];
    Promise.all(groups.map(markPlugin)).then(
      (marked) => {
        if (isCurrent) setMarks(new Map(marked.flat()));
      },
      (error: unknown) => console.warn('Could not look for saved results.', error),
    );
    return () => {
      isCurrent = false;
    };
  }, [items, services, dataRevision, reloads]);

  return useMemo(() => items.map((item) => withMark(item, marks)), [items, marks]);
}

function withMark(item: CategoryHistoryItem, marks: Marks): CategoryHistoryItem {
  const mark = marks.get(item.key);
  if (!mark) return item;
  const outputs = item.entry.outputs.map((output) => {
    const known = mark.outputs.find(({ id }) => id === output.id);
    return known ? { ...output, localPath: known.localPath, savedLocally: known.savedLocally } : output;
  });
  return { ...item, entry: { ...item.entry, outputs, savedLocally: mark.savedLocally } };
}
