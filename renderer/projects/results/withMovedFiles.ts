import { METADATA_FOLDER } from '../model/files/fileNames';
import { isAtOrBelow, joinStorePath } from '../model/files/paths';
import type { MediaHistoryEntry } from '../model/mediaHistory';

/**
 * A history names its files by their whole paths. When the project's folder has been moved, copied or received, they
 * have come along: to the hidden folder, or to the one with the results.
 */
export function withMovedFiles(entry: MediaHistoryEntry, root: string, resultsFolderName: string): MediaHistoryEntry {
  const { references = [] } = entry.inputs;
  const placeOf = (path: string) => movedFile(path, root, resultsFolderName);
  const isMoved = ({ localPath }: { localPath?: string }) => localPath && placeOf(localPath) !== localPath;
  // The same object, so that screens and caches see no change.
  if (!entry.outputs.some(isMoved) && !references.some(isMoved)) return entry;
  const withFile = <T extends { localPath?: string }>(holder: T): T =>
    holder.localPath ? { ...holder, localPath: placeOf(holder.localPath) } : holder;
  return {
    ...entry,
    inputs: entry.inputs.references ? { ...entry.inputs, references: references.map(withFile) } : entry.inputs,
    outputs: entry.outputs.map(withFile),
  };
}

function movedFile(path: string, root: string, resultsFolderName: string): string {
  // References of the service's entries are addresses. "C:" is none.
  if (/^\w{2,}:/.test(path) || isAtOrBelow(path, root)) return path;
  const names = path.split(/[/\\]/);
  const hidden = names.lastIndexOf(METADATA_FOLDER);
  if (hidden !== -1) return joinStorePath(root, ...names.slice(hidden));
  return names.at(-2) === resultsFolderName ? joinStorePath(root, ...names.slice(-2)) : path;
}
