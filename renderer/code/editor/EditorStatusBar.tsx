import { useLayoutEffect, useRef } from 'react';
import { useTranslation } from '../../text';
import { isFileDirty, type OpenFile } from '../model/openFile';
import { languageForFileName } from './languageForFileName';
import type { SourceEditor } from './loadEditor';

export function EditorStatusBar({ editor, file, tabSize }: { editor: SourceEditor; file: OpenFile; tabSize: number }) {
  const { t } = useTranslation();
  const place = useRef<HTMLSpanElement>(null);

  // It changes with every key: drawing this component each time would be a fifth of what a key costs.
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

  return (
    <footer className="quorvel-editor__status">
      <span title={file.id}>{file.name}</span>
      <span ref={place} />
      <span>{isFileDirty(file) ? `● ${t('code.unsavedChangesTitle')}` : t('code.saved')}</span>
    </footer>
  );
}
