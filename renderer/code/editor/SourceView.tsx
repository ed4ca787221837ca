import { startTransition, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation, useUiText } from '../../text';
import { shortcutText } from '../../ui';
import { codeShortcuts } from '../model/codeShortcuts';
import type { EditorPreferences } from '../model/codeWorkspaceState';
import type { OpenText } from '../texts/openText';
import type { EditorPaneProps } from './EditorPane';
import { EditorStatusBar } from './EditorStatusBar';
import { EDITOR_OPTIONS, preferredOptions } from './editorOptions';
import { applyEditorTheme, useEditorTheme } from './editorTheme';
import { handleEditorMount } from './handleEditorMount';
import { languageForFileName } from './languageForFileName';
import type { Monaco, SourceEditor } from './loadEditor';

interface SourceViewProps extends EditorPaneProps {
  monaco: Monaco;
  preferences: EditorPreferences;
  /** null while something else is on the screen. */
  file: OpenText | null;
}

/** The editor with its status bar: one for all files, whose texts take turns in it. */
export function SourceView(props: SourceViewProps) {
  const { monaco, file, preferences } = props;
  const { t } = useTranslation();
  const ui = useUiText();
  const label = t('code.editorContent', { keys: shortcutText(codeShortcuts.releaseTab) });
  const element = useRef<HTMLDivElement>(null);
  const [editor, setEditor] = useState<SourceEditor | null>(null);
  const tone = useEditorTheme();
  const readonlyText = ui('This file isn’t UTF-8 text. It can’t be changed here, because saving would damage it.');

  // The editor outlives a render, and reads the latest props here.
  const latest = useRef({ ...props, saveLabel: '' });
  useLayoutEffect(() => {
    latest.current = { ...props, saveLabel: t('common.save') };
  });

  useLayoutEffect(() => applyEditorTheme(monaco, tone), [monaco, tone]);

  useLayoutEffect(() => {
    if (!element.current) return;
    const options = { ...EDITOR_OPTIONS, ...preferredOptions(latest.current.preferences), model: null };
    const made = monaco.editor.create(element.current, options);
    handleEditorMount(monaco, made, () => latest.current);
    // Creating the editor takes long: what people did meanwhile is handled before the text is rendered.
    startTransition(() => setEditor(made));
    return () => {
      setEditor(null);
      for (const text of latest.current.openFiles) text.leaveEditor();
      made.dispose();
    };
  }, [monaco]);

  const isReadonly = file?.readonlyReason !== undefined;
  const isProse = file !== null && /^(markdown|plaintext)$/.test(languageForFileName(file.name));
  useLayoutEffect(() => {
    editor?.updateOptions({
      ...preferredOptions(preferences),
      // In prose, Enter at the end of a Korean line would accept a suggestion: the last word with another ending.
      quickSuggestions: { other: !isProse },
      ariaLabel: label,
      readOnly: isReadonly,
      readOnlyMessage: { value: readonlyText },
    });
  }, [editor, preferences, label, isProse, isReadonly, readonlyText]);

  useLayoutEffect(() => {
    if (!editor) return;
    if (!file) return editor.setModel(null);
    const leave = file.showIn(monaco, editor);
    latest.current.onEditorMount?.();
    return leave;
  }, [monaco, editor, file]);

  // Another text is shown, or a tab has gone and the focus with it.
  const tabs = props.openFiles.length;
  const before = useRef<{ file: OpenText; tabs: number } | null>(null);
  useLayoutEffect(() => {
    if (!editor || !file) return;
    const isClosed = before.current !== null && tabs < before.current.tabs;
    const isChosen = before.current !== null && before.current.file !== file;
    if ((isClosed || isChosen) && isFocusFree(element.current, isClosed)) editor.focus();
    before.current = { file, tabs };
  }, [editor, file, tabs]);

  return (
    <div className="quorvel-editor__source" hidden={!file}>
      {isReadonly && <p className="quorvel-editor__notice">{readonlyText}</p>}
      {/* The editor's menu takes its colours from `monaco-component`. */}
      <div ref={element} className="quorvel-editor__text monaco-component" />
      {editor && file && (
        <EditorStatusBar
          editor={editor}
          file={file}
          isMissing={props.missingFileIds.has(file.id)}
          tabSize={preferences.tabSize}
        />
      )}
    </div>
  );
}

/** The editor may take the focus from a chosen tab, not from other panels, nor from the tabs beside a closed one. */
function isFocusFree(element: HTMLElement | null, isClosed: boolean): boolean {
  const focused = document.activeElement;
  if (focused === null || focused === document.body) return true;
  return !isClosed && element?.closest('.quorvel-editor')?.contains(focused) === true;
}
