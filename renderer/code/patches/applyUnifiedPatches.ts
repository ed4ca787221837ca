import type { PatchChange } from '../../agents/codeAgent/agentPatch';

/** The current text of a file; the path is relative to the code folder. */
export interface SourceText {
  path: string;
  content: string;
}

export type PatchedFile =
  | { path: string; operation: 'create' | 'modify'; content: string }
  | { path: string; operation: 'delete'; content?: undefined };

/**
 * Computes what a list of changes makes of the given files; each change builds on those before it. Gives one result for
 * each change, or fails with a `UnifiedPatchError`.
 */
export function applyUnifiedPatches(
  _changes: readonly Pick<PatchChange, 'path' | 'operation' | 'unifiedDiff'>[],
  _files: readonly SourceText[],
): PatchedFile[] {
  throw new Error('Not built yet.');
}
