import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation, useUiText } from '../../text';
import type { EditorPreferences } from '../model/codeWorkspaceState';
import type { OpenFile, RevealLineRequest } from '../model/openFile';
import type { EditorPaneProps } from './EditorPane';
import { EditorStatusBar } from './EditorStatusBar';
import { EDITOR_OPTIONS } from './editorOptions';
import { applyEditorTheme, useEditorTheme } from './editorTheme';
import { FileModels } from './fileModels';
import { handleEditorMount } from './handleEditorMount';
import type { Monaco, SourceEditor } from './loadEditor';

interface SourceViewProps extends EditorPaneProps {
  monaco: Monaco;
  preferences: EditorPreferences;
  /** null while something else is on the screen. */
  file: OpenFile | null;
}

/** The editor with its status bar: one for all files, whose texts take turns in it. */
export function SourceView(props: SourceViewProps) {
  const { monaco, openFiles, file, preferences, revealLineRequest } = props;
  const { t } = useTranslation();
  const ui = useUiText();
  const element = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<{ editor: SourceEditor; models: FileModels } | null>(null);
  const tone = useEditorTheme();
  const readonlyText = ui('This file isn’t UTF-8 text. It can’t be changed here, because saving would damage it.');

  // The editor lives longer than one drawing, and asks for what holds now.
  const latest = useRef({ ...props, saveLabel: '' });
  useLayoutEffect(() => {
    latest.current = { ...props, saveLabel: t('common.save') };
  });

  useLayoutEffect(() => applyEditorTheme(monaco, tone), [monaco, tone]);

  useLayoutEffect(() => {
    if (!element.current) return;
    const editor = monaco.editor.create(element.current, { ...EDITOR_OPTIONS, model: null });
    const models = new FileModels(monaco, (...edit) => latest.current.onChange(...edit));
    handleEditorMount(monaco, editor, () => latest.current);
    setView({ editor, models });
    return () => {
      setView(null);
      editor.setModel(null);
      editor.dispose();
      models.dispose();
    };
  }, [monaco]);

  const { fontSize, tabSize, minimap, wordWrap } = preferences;
  const isReadonly = file?.readonlyReason !== undefined;
  useLayoutEffect(() => {
    view?.editor.updateOptions({
      fontSize,
      lineHeight: Math.round((fontSize * 20) / 13),
      fontFamily: getComputedStyle(document.documentElement).getPropertyValue('--font-mono') || 'monospace',
      tabSize,
      minimap: { enabled: minimap },
      wordWrap: wordWrap ? 'on' : 'off',
      readOnly: isReadonly,
      readOnlyMessage: { value: readonlyText },
    });
  }, [view, fontSize, tabSize, minimap, wordWrap, isReadonly, readonlyText]);

  const shownBefore = useRef<string | null>(null);
  useLayoutEffect(() => {
    if (!view) return;
    const { editor, models } = view;
    const hasFollowed = models.follow(editor, openFiles);
    models.receive(openFiles);
    const isNew = models.show(editor, file) || hasFollowed;
    models.keepOnly(openFiles);
    if (isNew) latest.current.onEditorMount?.();
    if (!file || file.id === shownBefore.current) return;
    if (shownBefore.current !== null && isFocusFree(element.current)) editor.focus();
    shownBefore.current = file.id;
  }, [view, openFiles, file]);

  // Each request moves the cursor once, when its file is there; later the user's own place counts.
  const followed = useRef<RevealLineRequest>(null);
  const shownId = file?.id;
  useEffect(() => {
    if (!view || !revealLineRequest || revealLineRequest === followed.current) return;
    if (revealLineRequest.fileId !== shownId) return;
    followed.current = revealLineRequest;
    reveal(view.editor, revealLineRequest);
  }, [view, revealLineRequest, shownId]);

  return (
    <div className="quorvel-editor__source" hidden={!file}>
      {isReadonly && <p className="quorvel-editor__notice">{readonlyText}</p>}
      {/* Its menu takes the colours that the editor gives to elements of the second class. */}
      <div ref={element} className="quorvel-editor__text monaco-component" />
      {view && file && <EditorStatusBar editor={view.editor} file={file} tabSize={tabSize} />}
    </div>
  );
}

/** After a choice among the tabs people want to type; from other panels the focus isn't taken away. */
function isFocusFree(element: HTMLElement | null): boolean {
  const focused = document.activeElement;
  return (
    focused === null || focused === document.body || element?.closest('.quorvel-editor')?.contains(focused) === true
  );
}

function reveal(editor: SourceEditor, { line, column = 1, endLine, endColumn }: RevealLineRequest): void {
  editor.revealLineInCenter(line);
  editor.setPosition({ lineNumber: line, column });
  if (endLine !== undefined && endColumn !== undefined) {
    editor.setSelection({ startLineNumber: line, startColumn: column, endLineNumber: endLine, endColumn });
  }
  editor.focus();
}
