// Where pictures and sounds can be shown from: the service's address, else the file in the project.
import { useEffect, useMemo, useState } from 'react';
import { create } from 'zustand';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { useServices } from '../../core/services';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';

interface ReadFile {
  source: string;
  modifiedAtMs: number;
}

/** Files that have been read, by their paths; the one that was read last stands last. */
const outputSourceCache = new Map<string, ReadFile>();
/** Far more than is ever in sight. In characters. */
const MOST_KEPT = 200_000_000;
let kept = 0;

function forget(path: string): void {
  kept -= outputSourceCache.get(path)?.source.length ?? 0;
  outputSourceCache.delete(path);
}

function keep(path: string, file: ReadFile): void {
  forget(path);
  outputSourceCache.set(path, file);
  kept += file.source.length;
  for (const oldest of outputSourceCache.keys()) {
    if (kept <= MOST_KEPT || oldest === path) return;
    forget(oldest);
  }
}

/** Keeps the file's contents, unless they are known; one that can't be read is no source. */
async function readFile(files: Pick<ScopedFileSystem, 'readFileBase64' | 'stat'>, path: string): Promise<void> {
  try {
    const { modifiedAtMs } = await files.stat(path);
    // People retouch pictures in other programs, and save others in their place.
    if (outputSourceCache.get(path)?.modifiedAtMs === modifiedAtMs) return;
    const { mimeHint, contentsBase64 } = await files.readFileBase64(path);
    keep(path, { source: `data:${mimeHint};base64,${contentsBase64}`, modifiedAtMs });
  } catch {
    forget(path);
    addUnreadable(path);
  }
}

interface Wanted {
  key: string;
  address?: string;
  path?: string;
}

/** Addresses that gave no picture. Where a result has a file too, the file stands in. */
const brokenAddresses = create<{ addresses: ReadonlySet<string> }>(() => ({ addresses: new Set() }));

/** Files that gave no picture when they were last wanted. */
const unreadableFiles = create<{ paths: ReadonlySet<string> }>(() => ({ paths: new Set() }));

const addUnreadable = (path: string) => unreadableFiles.setState(({ paths }) => ({ paths: new Set([...paths, path]) }));

export function reportBrokenSource(source: string): void {
  if (source.startsWith('http')) {
    brokenAddresses.setState(({ addresses }) =>
      addresses.has(source) ? {} : { addresses: new Set([...addresses, source]) },
    );
  }
  const [path] = [...outputSourceCache].find(([, file]) => file.source === source) ?? [];
  if (path === undefined) return;
  // It may still be arriving: it is read again when it is next wanted.
  forget(path);
  addUnreadable(path);
}

/** Whether it is in vain to wait for the file of an output that has no other source. */
export const useIsUnreadable = (output?: MediaHistoryOutput) =>
  unreadableFiles(({ paths }) => paths.has(output?.localPath ?? ''));

type Sources = ReadonlyMap<string, string>;

/** Addresses are there at once; files are read one after the other. */
function useSources(given: readonly Wanted[]): Sources {
  const { scopedFs } = useServices();
  const text = JSON.stringify(given);
  const wanted = useMemo(() => JSON.parse(text) as Wanted[], [text]);
  const [reads, setReads] = useState(0);
  const broken = brokenAddresses(({ addresses }) => addresses);
  const unreadable = unreadableFiles(({ paths }) => paths);

  useEffect(() => {
    const paths = wanted.flatMap(({ address, path }) => ((address && !broken.has(address)) || !path ? [] : path));
    if (paths.length === 0) return;
    let isCurrent = true;
    const readAll = async () => {
      for (const path of paths) {
        if (!isCurrent) return;
        await readFile(scopedFs, path);
      }
      if (isCurrent) setReads((count) => count + 1);
    };
    void readAll();
    return () => {
      isCurrent = false;
    };
  }, [wanted, scopedFs, broken]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the cache changes with each read, and each file that is broken.
  return useMemo(() => {
    const sources = new Map<string, string>();
    for (const { key, address, path = '' } of wanted) {
      const file = outputSourceCache.get(path)?.source;
      const source = address && broken.has(address) ? (file ?? address) : (address ?? file);
      if (source) sources.set(key, source);
    }
    return sources;
  }, [wanted, reads, broken, unreadable]);
}

type Shown = Pick<MediaHistoryOutput, 'id' | 'kind' | 'url' | 'localPath'>;

const wantOutput = (key: string, { kind, url, localPath }: Shown): Wanted[] =>
  kind === 'sound_code' ? [] : [{ key, address: url, path: localPath }];

/** By the outputs' ids. */
export function useOutputSources(outputs: readonly Shown[]): Sources {
  return useSources(outputs.flatMap((output) => wantOutput(output.id, output)));
}

/** What stands for an entry in a list: its animated output, else its first. */
export function previewOutput({ outputs }: MediaHistoryEntry): MediaHistoryOutput | undefined {
  return outputs.find(({ animated }) => animated) ?? outputs[0];
}

/** One picture an entry, by the entries' ids. Sounds have none. */
export function useOutputPreviewSources(entries: readonly MediaHistoryEntry[]): Sources {
  return useSources(
    entries.flatMap((entry) => {
      const output = previewOutput(entry);
      return output && output.kind !== 'audio' ? wantOutput(entry.id, output) : [];
    }),
  );
}

/** By the references' paths, which may be addresses. */
export function useReferenceImageSources(paths: readonly string[]): Sources {
  return useSources(
    paths.map((path) =>
      /^(https?:|data:image\/|blob:)/.test(path) ? { key: path, address: path } : { key: path, path },
    ),
  );
}
