import './editor.css';
import { FileCode } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation, useUiText } from '../../text';
import { ContentState, EmptyState, FailureState, failureText } from '../../ui';
import type { DiagnosticCounts } from '../model/codeDiagnostic';
import { DEFAULT_EDITOR_PREFERENCES, type EditorPreferences } from '../model/codeWorkspaceState';
import type { DiffReview } from '../model/openFile';
import type { OpenText } from '../texts/openText';
import { Comparison } from './Comparison';
import { EditorTabs } from './EditorTabs';
import { loadEditorComponent, type Monaco } from './loadEditor';
import { SourceView } from './SourceView';

export interface EditorPaneProps {
  openFiles: readonly OpenText[];
  activeFileId: string | null;
  /** Tabs whose file is gone from the disk. */
  missingFileIds: ReadonlySet<string>;
  tabDiagnostics(id: string): DiagnosticCounts;
  preferences?: EditorPreferences;
  /** Shown in place of the editor. */
  review?: DiffReview | null;
  /** The active file's path from the code folder: what is copied in it arrives in the chat as a reference. */
  referencePath?: string | null;
  onSelectTab(id: string): void;
  onCloseTab(id: string): void;
  onSave(id: string): void;
  /** Tabs can be moved only with it. */
  onReorder?(ids: string[]): void;
  /** A place in another file. */
  onOpenLocation?(path: string, line: number, column: number): void;
  onCloseReview(): void;
  /** The editor shows a text: its marks have to be set. */
  onEditorMount?(): void;
}

/** Why a file has no text to show. */
const UNSEEN = {
  size: 'This file is larger than 20 MB and can’t be shown as text.',
  type: 'This file holds no text and can’t be shown here.',
};

/** The open files: their tabs, and below them the editor, a picture or a comparison. */
export function EditorPane(props: EditorPaneProps) {
  const { openFiles, activeFileId, preferences = DEFAULT_EDITOR_PREFERENCES, review, onCloseReview } = props;
  const { t } = useTranslation();
  const ui = useUiText();
  const active = openFiles.find(({ id }) => id === activeFileId);
  const unseen = active?.readonlyReason === 'encoding' ? undefined : active?.readonlyReason;
  const edited = active && active.previewSrc === undefined && !unseen ? active : null;
  const component = useEditorComponent(Boolean(review || edited));
  const isReady = component.state === 'ready';

  return (
    <section className="quorvel-editor">
      <EditorTabs {...props} />
      {isReady && review && <Comparison monaco={component.monaco} review={review} onClose={onCloseReview} />}
      {/* Stays mounted when something else is shown: a new editor for each file would cost time and leak memory. */}
      {isReady && (
        <SourceView {...props} monaco={component.monaco} preferences={preferences} file={review ? null : edited} />
      )}
      {!isReady && (review || edited) && (
        <div className="quorvel-editor__message">
          {component.state === 'failed' ? (
            <FailureState message={failureText(component.failure)} retryLabel={ui('Retry')} onRetry={component.retry} />
          ) : (
            <ContentState state="loading" message={t('code.loadingEditor')} />
          )}
        </div>
      )}
      {!review && !edited && (
        <div className="quorvel-editor__message">
          {active?.previewSrc !== undefined ? (
            <Picture key={active.previewSrc} source={active.previewSrc} name={active.name} />
          ) : (
            <EmptyState
              layout="stage"
              icon={<FileCode />}
              description={
                unseen
                  ? ui(UNSEEN[unseen])
                  : ui('Select a file from the project tree, or ask the agent to generate one.')
              }
            />
          )}
        </div>
      )}
    </section>
  );
}

function Picture({ source, name }: { source: string; name: string }) {
  const ui = useUiText();
  const [isBroken, setBroken] = useState(false);
  if (isBroken) return <p>{`${ui('Preview unavailable')}: ${name}`}</p>;
  return <img src={source} alt={name} onError={() => setBroken(true)} />;
}

type EditorComponent =
  { state: 'loading' } | { state: 'ready'; monaco: Monaco } | { state: 'failed'; failure: unknown; retry: () => void };

/** Loads the editor once it is needed. */
function useEditorComponent(isNeeded: boolean): EditorComponent {
  const [attempt, setAttempt] = useState(0);
  const [result, setResult] = useState<{ monaco: Monaco } | { failure: unknown } | null>(null);
  const retry = useCallback(() => {
    setResult(null);
    setAttempt((count) => count + 1);
  }, []);

  const mustLoad = isNeeded && result === null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads again.
  useEffect(() => {
    if (!mustLoad) return;
    let isShown = true;
    loadEditorComponent().then(
      (monaco) => isShown && setResult({ monaco }),
      (failure: unknown) => isShown && setResult({ failure }),
    );
    return () => {
      isShown = false;
    };
  }, [mustLoad, attempt]);

  if (result === null) return { state: 'loading' };
  return 'monaco' in result ? { state: 'ready', ...result } : { state: 'failed', ...result, retry };
}
