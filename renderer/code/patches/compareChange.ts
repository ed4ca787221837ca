import { codeFilePath } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import type { DiffReview } from '../model/openFile';
import type { OpenTexts } from '../model/openTexts';
import { readSourceFile } from '../services/readSourceFile';
import { applyUnifiedPatches, type ProposedChange } from './applyUnifiedPatches';
import type { GivenTexts } from './givenTexts';
import { parseUnifiedDiff } from './parseUnifiedDiff';
import { patchTarget } from './patchPaths';

export interface ComparedFolder {
  rootPath: string;
  fs: Pick<ExplorerFileSystem, 'exists' | 'stat' | 'readBytes'>;
  texts: Pick<OpenTexts, 'find'>;
  given: Pick<GivenTexts, 'withBases'>;
}

/** Stands for the lines between two places of a file. */
const GAP = '⋯';

/** The two sides that the diff itself holds. */
function sidesOf(change: ProposedChange): Pick<DiffReview, 'original' | 'modified'> {
  const { hunks } = parseUnifiedDiff(change);
  const sideWithout = (sign: '+' | '-') =>
    hunks
      .map(({ lines }) => lines.flatMap((line) => (line.startsWith(sign) ? [] : line.slice(1))).join('\n'))
      .join(`\n${GAP}\n`);
  return { original: sideWithout('+'), modified: sideWithout('-') };
}

/** What a change makes of its file. Once it is decided on, the file may have gone on, and only the diff still tells. */
export async function compareChange(
  { rootPath, fs, texts, given }: ComparedFolder,
  change: ProposedChange,
  { isDecided, proposedAt }: { isDecided: boolean; proposedAt: number },
): Promise<DiffReview> {
  const { path, operation } = change;
  if (isDecided) return { path, ...sidesOf(change) };
  const id = codeFilePath(rootPath, patchTarget(path));
  const based = await given.withBases([change], proposedAt);
  const compareWith = (content: string): DiffReview => {
    const [result] = applyUnifiedPatches(based, operation === 'create' ? [] : [{ path, content }]);
    return { path, original: content, modified: result?.content ?? '' };
  };
  const isThere = operation !== 'create' && (await fs.exists(id));
  const saved = isThere ? (await readSourceFile(fs, id)).text : '';
  try {
    return compareWith(saved);
  } catch (error) {
    // The agent may have built on what isn't saved yet.
    const open = texts.find(id);
    if (!open || open.content === saved) throw error;
    return compareWith(open.content);
  }
}
