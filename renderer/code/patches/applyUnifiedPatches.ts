import type { PatchChange } from '../../agents/codeAgent/agentPatch';
import { mergeTexts } from '../texts/mergeTexts';
import { applyFilePatch } from './applyFilePatch';
import { parseUnifiedDiff } from './parseUnifiedDiff';
import { normalizePatchPath, patchTarget } from './patchPaths';
import { ChangedSinceError, UnifiedPatchError } from './unifiedPatchError';

export interface ProposedChange extends Pick<PatchChange, 'path' | 'operation' | 'unifiedDiff'> {
  /** The text that it was made for, where that is known. */
  base?: string;
}

export type PatchedFile =
  | { path: string; operation: 'create' | 'modify'; content: string }
  | { path: string; operation: 'delete'; content?: undefined };

const OPERATIONS: ReadonlyMap<string, PatchedFile['operation']> = new Map([
  ['create', 'create'],
  ['modify', 'modify'],
  ['update', 'modify'],
  ['delete', 'delete'],
]);

/**
 * Computes what a list of changes makes of the current texts of its files; each change builds on those before it. Where the
 * text is known that a change was made for, it is merged with what has happened since. Gives one result for each change, or
 * fails with a `UnifiedPatchError`.
 */
export function applyUnifiedPatches(
  changes: readonly ProposedChange[],
  files: readonly { path: string; content: string }[],
): PatchedFile[] {
  const texts = new Map(files.map(({ path, content }) => [patchTarget(path), content]));
  return changes.map((change) => applyNextPatch(change, texts));
}

/** Takes the current texts by the targets of their paths, and leaves there what the change makes of its own. */
export function applyNextPatch(change: ProposedChange, texts: Map<string, string>): PatchedFile {
  const target = patchTarget(change.path);
  const result = applyChange(change, texts.get(target));
  if (result.operation === 'delete') texts.delete(target);
  else texts.set(target, result.content);
  return result;
}

function applyChange(change: ProposedChange, text: string | undefined): PatchedFile {
  const path = normalizePatchPath(change.path);
  const operation = OPERATIONS.get(change.operation);
  if (!operation) throw new UnifiedPatchError(`Unsupported patch operation: ${change.operation}`);
  const patch = parseUnifiedDiff(change);
  const expected = { create: [null, path], modify: [path, path], delete: [path, null] }[operation];
  if (patch.oldPath !== expected[0] || patch.newPath !== expected[1]) {
    const name = `${operation.charAt(0).toUpperCase()}${operation.slice(1)}`;
    throw new UnifiedPatchError(`${name} header does not match ${path}.`);
  }

  if (operation === 'create') {
    if (text !== undefined) throw new UnifiedPatchError(`File already exists: ${path}.`);
    return { path, operation, content: applyFilePatch(change.path, patch, '') };
  }
  if (text === undefined) throw new UnifiedPatchError(`File does not exist: ${path}.`);
  const { base = text } = change;
  const patched = applyFilePatch(change.path, patch, base);
  if (operation === 'delete' && patched !== '') {
    throw new UnifiedPatchError(`Delete patch does not remove the whole file: ${path}.`);
  }
  const content = text === base ? patched : mergeTexts(base, patched, text);
  if (content === null || (operation === 'delete' && content !== '')) throw new ChangedSinceError();
  return operation === 'delete' ? { path, operation } : { path, operation, content };
}
