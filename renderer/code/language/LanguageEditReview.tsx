import { useEffect, useState } from 'react';
import type { WorkspaceEdit } from 'vscode-languageserver-protocol';
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import { useUiText } from '../../text';
import { Button, failureText } from '../../ui';
import { uriToPath } from '../model/fileUri';
import type { DiffReview } from '../model/openFile';
import { PatchConflict } from '../model/sourceBundle';
import { applyTextEdits, workspaceEditToFileEdits } from '../patches/languageEdits';
import { patchFailureText } from '../patches/patchFailureText';
import { normalizePatchPath } from '../patches/patchPaths';
import { buildWholeFileDiff } from '../patches/wholeFileDiff';

interface LanguageEditReviewProps {
  edit: WorkspaceEdit;
  /** The code folder. */
  root: string;
  /** A file's current text; its path has "/" alone. Has to be referentially stable. */
  load(path: string): Promise<string>;
  apply(patch: AgentPatch): Promise<unknown>;
  onPreview(change: DiffReview): void;
  onClosePreview(): void;
  onClose(): void;
}

interface FileChange {
  /** From the code folder. */
  path: string;
  original: string;
  modified: string;
  decision?: 'approved' | 'rejected';
}

/** Asks the user file by file about the changes that a language server proposes. */
export function LanguageEditReview(props: LanguageEditReviewProps) {
  const { edit, root, load, apply, onPreview, onClosePreview, onClose } = props;
  const ui = useUiText();
  const [changes, setChanges] = useState<readonly FileChange[]>([]);
  const [failure, setFailure] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);

  useEffect(() => {
    let isCurrent = true;
    setChanges([]);
    setFailure(null);
    proposedChanges(edit, root, load).then(
      (proposed) => isCurrent && setChanges(proposed),
      (error: unknown) => isCurrent && setFailure(namedFailure(error)),
    );
    return () => {
      isCurrent = false;
    };
  }, [edit, root, load]);

  const decide = (path: string, decision: FileChange['decision']) =>
    setChanges((known) => known.map((change) => (change.path === path ? { ...change, decision } : change)));

  const approved = changes.filter(({ decision }) => decision === 'approved');
  const applyApproved = async () => {
    setBusy(true);
    setFailure(null);
    try {
      await apply({
        baseGraphVersion: 0,
        validation: [],
        changes: approved.map(({ path, original, modified }) => ({
          path,
          operation: 'update',
          reason: '',
          unifiedDiff: buildWholeFileDiff(path, original, modified),
        })),
      });
      onClose();
    } catch (error) {
      const misfits = error instanceof PatchConflict ? [...error.reasons] : [];
      const reasons = misfits.map(([place, reason]) => patchFailureText(reason, approved[place]?.path ?? ''));
      setFailure(namedFailure(error, reasons.join(' ')));
    } finally {
      setBusy(false);
    }
  };

  return (
    <section aria-label={ui('Language changes')} className="grid gap-2 border-b border-line-soft bg-surface p-3">
      <header className="flex items-center justify-between gap-2">
        <h2 className="text-label font-semibold">{ui('Review language changes')}</h2>
        <Button size="sm" variant="ghost" disabled={busy} onClick={onClose}>
          {ui('Close')}
        </Button>
      </header>
      {failure !== null && (
        <p role="alert" className="text-label text-danger">
          {failure}
        </p>
      )}
      <ul className="grid max-h-48 gap-1 overflow-y-auto">
        {changes.map(({ path, original, modified, decision }) => (
          <li key={path} className="flex items-center gap-2">
            <button
              type="button"
              title={path}
              className="min-w-0 flex-1 truncate text-left font-mono text-caption hover:underline"
              onClick={() => onPreview({ path, original, modified })}
            >
              {path}
            </button>
            <Button
              size="sm"
              variant={decision === 'approved' ? 'primary' : 'subtle'}
              aria-pressed={decision === 'approved'}
              disabled={busy}
              onClick={() => {
                decide(path, 'approved');
                onClosePreview();
              }}
            >
              {ui('Approve')}
            </Button>
            <Button
              size="sm"
              variant={decision === 'rejected' ? 'danger' : 'subtle'}
              aria-pressed={decision === 'rejected'}
              disabled={busy}
              onClick={() => decide(path, 'rejected')}
            >
              {ui('Reject')}
            </Button>
          </li>
        ))}
      </ul>
      <Button
        size="sm"
        className="justify-self-end"
        busy={busy}
        disabled={approved.length === 0 || changes.some(({ decision }) => decision === undefined)}
        onClick={applyApproved}
      >
        {ui('Apply approved changes')}
      </Button>
    </section>
  );
}

function namedFailure(error: unknown, words?: string): string {
  return `${error instanceof Error ? error.name : 'Error'}: ${words || failureText(error)}`;
}

/** One for each file whose text changes. Fails as a whole when a file lies outside the code folder. */
async function proposedChanges(
  edit: WorkspaceEdit,
  root: string,
  load: LanguageEditReviewProps['load'],
): Promise<FileChange[]> {
  const folder = `${root.replaceAll('\\', '/').replace(/\/+$/, '')}/`;
  const changes: FileChange[] = [];
  for (const [uri, edits] of workspaceEditToFileEdits(edit)) {
    const file = uriToPath(uri).replaceAll('\\', '/');
    if (!file.toLowerCase().startsWith(folder.toLowerCase())) {
      throw new Error('Language edit is outside the project');
    }
    const path = normalizePatchPath(file.slice(folder.length));
    const original = await load(folder + path);
    const modified = applyTextEdits(original, edits);
    if (modified !== original) changes.push({ path, original, modified });
  }
  return changes;
}
