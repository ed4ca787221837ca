import { X } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useUiText } from '../../text';
import { IconButton } from '../../ui';
import type { DiffReview } from '../model/openFile';
import { editorFont } from './editorOptions';
import { applyEditorTheme, useEditorTheme } from './editorTheme';
import { languageForFileName } from './languageForFileName';
import type { Monaco } from './loadEditor';

type DiffEditor = ReturnType<Monaco['editor']['createDiffEditor']>;

interface ComparisonProps {
  monaco: Monaco;
  review: DiffReview;
  onClose(): void;
}

/** Two states of a file side by side. */
export function Comparison({ monaco, review, onClose }: ComparisonProps) {
  const ui = useUiText();
  const element = useRef<HTMLDivElement>(null);
  // Closed from within, the comparison gives the focus back to where it was opened.
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const { current: comparison } = element;
    return () => {
      if (comparison?.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus();
    };
  }, [opener]);
  return (
    <div ref={element} className="quorvel-editor__comparison">
      <header>
        {/* A long path is cut at its start: the file's name stands at its end. */}
        <code title={review.path} dir="rtl">
          <bdi dir="ltr">{review.path}</bdi>
        </code>
        <IconButton label={ui('Close comparison')} icon={<X aria-hidden />} onClick={onClose} />
      </header>
      {review.error ? (
        <p role="alert" className="quorvel-editor__message text-danger">
          {review.error}
        </p>
      ) : (
        <ComparedTexts monaco={monaco} {...review} />
      )}
    </div>
  );
}

interface ComparedTextsProps extends DiffReview {
  monaco: Monaco;
}

function ComparedTexts({ monaco, path, original, modified }: ComparedTextsProps) {
  const comparison = useRef<DiffEditor>(null);
  const element = useRef<HTMLDivElement>(null);
  const tone = useEditorTheme();
  useLayoutEffect(() => applyEditorTheme(monaco, tone), [monaco, tone]);
  const ui = useUiText();
  const [before, after] = [ui('Before the change'), ui('After the change')];

  useLayoutEffect(() => {
    if (!element.current) return;
    const editor = monaco.editor.createDiffEditor(element.current, {
      readOnly: true,
      // For screen readers, which read the text in the older input field.
      editContext: false,
      automaticLayout: true,
      renderSideBySide: true,
      useInlineViewWhenSpaceIsLimited: true,
      renderOverviewRuler: false,
      scrollBeyondLastLine: false,
      occurrencesHighlight: 'off',
      lineDecorationsWidth: 24,
      ...editorFont(13),
    });
    comparison.current = editor;
    return () => {
      comparison.current = null;
      editor.dispose();
      monaco.keepHints();
    };
  }, [monaco]);

  useLayoutEffect(() => {
    comparison.current?.getOriginalEditor().updateOptions({ ariaLabel: before });
    comparison.current?.getModifiedEditor().updateOptions({ ariaLabel: after });
  }, [before, after]);

  useLayoutEffect(() => {
    const language = languageForFileName(path);
    const texts = {
      original: monaco.editor.createModel(original, language),
      modified: monaco.editor.createModel(modified, language),
    };
    comparison.current?.setModel(texts);
    comparison.current?.revealFirstDiff();
    // People have asked for the comparison to read it: it gets the focus.
    comparison.current?.getModifiedEditor().focus();
    return () => {
      comparison.current?.setModel(null);
      texts.original.dispose();
      texts.modified.dispose();
    };
  }, [monaco, path, original, modified]);

  return <div ref={element} className="quorvel-editor__text monaco-component" />;
}
