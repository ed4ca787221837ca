import { useEffect, useState } from 'react';
import { useTranslation } from '../../text';
import { isFileDirty, type OpenFile } from '../model/openFile';
import { languageForFileName } from './languageForFileName';
import type { SourceEditor } from './loadEditor';

/** Where the cursor is, and how many characters are selected. */
interface EditorStatus {
  line: number;
  column: number;
  selected: number;
}

export function EditorStatusBar({ editor, file, tabSize }: { editor: SourceEditor; file: OpenFile; tabSize: number }) {
  const { t } = useTranslation();
  const { line, column, selected } = useEditorStatus(editor);
  return (
    <footer className="quorvel-editor__status">
      <span title={file.id}>{file.name}</span>
      <span>
        {line}:{column} · {selected} · {languageForFileName(file.name)} · {tabSize}
      </span>
      <span>{isFileDirty(file) ? `● ${t('code.unsavedChangesTitle')}` : t('code.saved')}</span>
    </footer>
  );
}

function useEditorStatus(editor: SourceEditor): EditorStatus {
  const [status, setStatus] = useState<EditorStatus>({ line: 1, column: 1, selected: 0 });
  useEffect(() => {
    const update = () => {
      const [model, selection] = [editor.getModel(), editor.getSelection()];
      if (!model || !selection) return;
      const { positionLineNumber: line, positionColumn: column } = selection;
      setStatus({ line, column, selected: model.getValueLengthInRange(selection) });
    };
    update();
    const listeners = [editor.onDidChangeCursorSelection(update), editor.onDidChangeModel(update)];
    return () => {
      for (const listener of listeners) listener.dispose();
    };
  }, [editor]);
  return status;
}
