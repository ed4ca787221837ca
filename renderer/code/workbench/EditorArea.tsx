import { useState } from 'react';
import { useStore } from 'zustand';
import { useTranslation, useUiText } from '../../text';
import { ConfirmDialog, FailureState, failureText, UnreadWork, UnsavedChangesDialog, useShortcuts } from '../../ui';
import { EditorPane } from '../editor/EditorPane';
import { describeExplorerError } from '../explorer/describeExplorerError';
import type { OpenCodeFolder } from '../folder/openCodeFolder';
import { useDiagnostics } from '../language/diagnosticMarkers';
import { relativeCodePath } from '../model/codePaths';
import { codeShortcuts } from '../model/codeShortcuts';
import type { EditorPreferences } from '../model/codeWorkspaceState';
import { type DiffReview, isFileDirty } from '../model/openFile';
import { useQuestion } from '../model/useQuestion';

interface EditorAreaProps {
  folder: OpenCodeFolder;
  preferences: EditorPreferences;
  review: DiffReview | null;
  onCloseReview(): void;
}

/** The editor over the texts of an open code folder, with the questions about them. */
export function EditorArea({ folder, preferences, review, onCloseReview }: EditorAreaProps) {
  const { t } = useTranslation();
  const ui = useUiText();
  const { texts } = folder;
  const { files, activeId, missing, isIncomplete } = useStore(texts.state);
  const failedSaves = useStore(folder.saving.state);
  const unread = useQuestion(folder.unread);
  const { countsOf, mark } = useDiagnostics(folder);
  const [closingId, setClosingId] = useState<string | null>(null);
  const saveActive = () => {
    if (activeId !== null) void folder.save(activeId);
  };
  // Wherever the focus is: on a tab, in the chat, in the search of a panel. The editor itself comes first.
  useShortcuts({ save: { ...codeShortcuts.save, inTextFields: true, run: saveActive } });
  if (unread !== null && !review) {
    return <UnreadWork error={unread} onAnswer={(answer) => folder.unread.answer(answer)} />;
  }
  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      <div className="flex flex-col gap-2 p-2 empty:hidden">
        {isIncomplete && (
          <FailureState
            layout="inline"
            message={t('unsavedCopy.incomplete')}
            retryLabel={t('common.dismiss')}
            onRetry={() => texts.dismissIncomplete()}
          />
        )}
        {[...failedSaves].map(([id, failure]) => (
          <FailureState
            key={id}
            layout="inline"
            message={`${texts.find(id)?.name ?? id}: ${describeExplorerError(failure, t, '')}`}
            retryLabel={ui('Retry')}
            onRetry={() => void folder.save(id)}
          />
        ))}
      </div>
      <EditorPane
        openFiles={files}
        activeFileId={activeId}
        missingFileIds={missing}
        tabDiagnostics={countsOf}
        preferences={preferences}
        review={review}
        referencePath={activeId === null ? null : relativeCodePath(folder.rootPath, activeId)}
        onSelectTab={(id) => {
          texts.activate(id);
          // A text that isn't shown yet gets the focus as soon as it is.
          texts.find(id)?.focus();
        }}
        onCloseTab={(id) => {
          const file = texts.find(id);
          if (file && isFileDirty(file)) setClosingId(id);
          else texts.close([id]);
        }}
        onSave={(id) => void folder.save(id)}
        onReorder={(ids) => texts.reorder(ids)}
        onOpenLocation={(path, line, column) => void folder.openPath(path, { line, column })}
        onCloseReview={onCloseReview}
        onEditorMount={mark}
      />
      {closingId !== null && texts.find(closingId) && (
        <CloseQuestion folder={folder} id={closingId} onAnswer={() => setClosingId(null)} />
      )}
      <OverwriteQuestion folder={folder} />
    </div>
  );
}

type Closing = { phase: 'asking' | 'saving' } | { phase: 'failed'; error: string };

/** What becomes of the edits in a text that is to be closed? */
function CloseQuestion({ folder, id, onAnswer }: { folder: OpenCodeFolder; id: string; onAnswer(): void }) {
  const { texts } = folder;
  const [closing, setClosing] = useState<Closing>({ phase: 'asking' });
  const save = async () => {
    setClosing({ phase: 'saving' });
    try {
      await texts.save(id);
      const file = texts.find(id);
      // Edited again while it was saved.
      if (file && isFileDirty(file)) return setClosing({ phase: 'asking' });
      texts.close([id]);
      onAnswer();
    } catch (error) {
      setClosing({ phase: 'failed', error: failureText(error) });
    }
  };
  return (
    <UnsavedChangesDialog
      open
      fileName={texts.find(id)?.name ?? null}
      fileCount={1}
      busy={closing.phase === 'saving'}
      error={closing.phase === 'failed' ? closing.error : undefined}
      onSave={() => void save()}
      onDiscard={() => {
        texts.close([id]);
        onAnswer();
      }}
      onCancel={onAnswer}
    />
  );
}

function OverwriteQuestion({ folder: { overwriting } }: { folder: OpenCodeFolder }) {
  const { t } = useTranslation();
  const text = useUiText();
  const file = useQuestion(overwriting);
  return (
    <ConfirmDialog
      open={file !== null}
      title={text('Overwrite the changed file?')}
      message={`${file?.name ?? ''}: ${text('another program has changed this file since it was opened.')}`}
      confirmLabel={text('Overwrite')}
      cancelLabel={t('common.cancel')}
      tone="danger"
      onConfirm={() => overwriting.answer(true)}
      onCancel={() => overwriting.answer(false)}
    />
  );
}
