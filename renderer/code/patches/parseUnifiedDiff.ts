import type { PatchChange } from '../../agents/codeAgent/agentPatch';
import { splitLines } from '../texts/textLines';
import { normalizePatchPath } from './patchPaths';
import { UnifiedPatchError } from './unifiedPatchError';

/** One place of a file where lines change. */
export interface PatchHunk {
  oldStart: number;
  oldCount: number;
  newStart: number;
  newCount: number;
  /** As written: each begins with " " (stays), "-" (goes) or "+" (comes). */
  lines: string[];
}

export interface ParsedFilePatch {
  /** null where the diff names "/dev/null": there is no file on that side. */
  oldPath: string | null;
  newPath: string | null;
  hunks: PatchHunk[];
  /** Whether the patched text ends with a line feed. */
  trailingNewline: boolean;
}

const HUNK_HEADER = /^@@ -(\d+)(?:,(\d+))? \+(\d+)(?:,(\d+))? @@/;
const NO_NEWLINE = '\\ No newline at end of file';

/** Reads the diff of one file. Lines before its headers are ignored, nothing else is. */
export function parseUnifiedDiff({
  path,
  unifiedDiff = '',
}: Pick<PatchChange, 'path' | 'unifiedDiff'>): ParsedFilePatch {
  const fail = (problem: string) => new UnifiedPatchError(`Patch for ${path} ${problem}.`);
  if (unifiedDiff.trim() === '') throw fail('is empty');
  const lines = splitLines(unifiedDiff);
  const header = lines.findIndex((line) => line.startsWith('--- '));
  const [oldHeader, newHeader] = header < 0 ? [] : lines.slice(header);
  if (!oldHeader || !newHeader?.startsWith('+++ ')) throw fail('is missing file headers');

  const hunks: PatchHunk[] = [];
  let trailingNewline = unifiedDiff.endsWith('\n');
  for (const line of lines.slice(header + 2)) {
    const hunk = hunks.at(-1);
    const start = HUNK_HEADER.exec(line);
    if (start) {
      const [, oldStart, oldCount = 1, newStart, newCount = 1] = start;
      hunks.push({
        oldStart: Number(oldStart),
        oldCount: Number(oldCount),
        newStart: Number(newStart),
        newCount: Number(newCount),
        lines: [],
      });
    } else if (line.startsWith(NO_NEWLINE)) {
      // After a removed line this is about the old text.
      if (/^[+ ]/.test(hunk?.lines.at(-1) ?? '')) trailingNewline = false;
    } else if (hunk && /^[-+ ]/.test(line)) hunk.lines.push(line);
    else throw fail('contains an invalid hunk line');
  }
  if (hunks.length === 0) throw fail('has no hunks');
  return { oldPath: headerPath(oldHeader), newPath: headerPath(newHeader), hunks, trailingNewline };
}

function headerPath(header: string): string | null {
  // A time may follow after a tab.
  const [name = ''] = header.slice(4).split('\t');
  const path = name.trim();
  return path === '/dev/null' ? null : normalizePatchPath(path.replace(/^[ab]\//, ''));
}
