import { X } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { useUiText } from '../../text';
import { Button } from '../../ui';
import type { DiffReview } from '../model/openFile';
import { applyEditorTheme, useEditorTheme } from './editorTheme';
import { languageForFileName } from './languageForFileName';
import type { Monaco } from './loadEditor';

interface ComparisonProps {
  monaco: Monaco;
  review: DiffReview;
  onClose(): void;
}

/** Two states of a file side by side. */
export function Comparison({ monaco, review, onClose }: ComparisonProps) {
  const ui = useUiText();
  return (
    <div className="quorvel-editor__comparison">
      <header>
        <code title={review.path}>{review.path}</code>
        <Button size="sm" variant="ghost" onClick={onClose}>
          <X aria-hidden size={14} />
          {ui('Close comparison')}
        </Button>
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

function ComparedTexts({ monaco, path, original, modified }: { monaco: Monaco } & DiffReview) {
  const element = useRef<HTMLDivElement>(null);
  const comparison = useRef<ReturnType<Monaco['editor']['createDiffEditor']>>(null);
  const tone = useEditorTheme();
  useLayoutEffect(() => applyEditorTheme(monaco, tone), [monaco, tone]);

  useLayoutEffect(() => {
    if (!element.current) return;
    const editor = monaco.editor.createDiffEditor(element.current, {
      readOnly: true,
      automaticLayout: true,
      renderSideBySide: true,
      useInlineViewWhenSpaceIsLimited: true,
      renderOverviewRuler: false,
      scrollBeyondLastLine: false,
      occurrencesHighlight: 'off',
      fontSize: 13,
      lineHeight: 20,
      fontFamily: getComputedStyle(document.documentElement).getPropertyValue('--font-mono') || 'monospace',
    });
    comparison.current = editor;
    return () => {
      comparison.current = null;
      editor.dispose();
    };
  }, [monaco]);

  useLayoutEffect(() => {
    const language = languageForFileName(path);
    const texts = {
      original: monaco.editor.createModel(original, language),
      modified: monaco.editor.createModel(modified, language),
    };
    comparison.current?.setModel(texts);
    return () => {
      comparison.current?.setModel(null);
      texts.original.dispose();
      texts.modified.dispose();
    };
  }, [monaco, path, original, modified]);

  return <div ref={element} className="quorvel-editor__text monaco-component" />;
}
