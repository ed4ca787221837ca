import { useLayoutEffect, useRef } from 'react';
import { useTranslation } from '../../text';
import { isFileDirty, type OpenFile } from '../model/openFile';
import { languageForFileName } from './languageForFileName';
import type { SourceEditor } from './loadEditor';

interface EditorStatusBarProps {
  editor: SourceEditor;
  file: OpenFile;
  /** The file is gone from the disk. */
  isMissing: boolean;
  tabSize: number;
}

export function EditorStatusBar({ editor, file, isMissing, tabSize }: EditorStatusBarProps) {
  const { t } = useTranslation();
  const place = useRef<HTMLSpanElement>(null);

  // The cursor's place changes with every key: rendering this component each time would be a fifth of a key's cost.
  useLayoutEffect(() => {
    const write = () => {
      const [model, selection] = [editor.getModel(), editor.getSelection()];
      if (!place.current || !model || !selection) return;
      const { positionLineNumber: line, positionColumn: column } = selection;
      const selected = model.getValueLengthInRange(selection);
      place.current.textContent = `${line}:${column} · ${selected} · ${languageForFileName(file.name)} · ${tabSize}`;
    };
    write();
    const listeners = [editor.onDidChangeCursorSelection(write), editor.onDidChangeModel(write)];
    return () => {
      for (const listener of listeners) listener.dispose();
    };
  }, [editor, file.name, tabSize]);

  const saved = isMissing ? t('code.explorerMissing') : t('code.saved');
  return (
    <footer className="quorvel-editor__status">
      <span title={file.id}>{file.name}</span>
      <span ref={place} />
      <span>{isFileDirty(file) ? `● ${t('code.unsavedChangesTitle')}` : saved}</span>
    </footer>
  );
}
