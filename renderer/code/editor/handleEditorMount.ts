import {
  CODE_REFERENCE_MIME,
  type CodeReferenceClipboard,
  selectionToLineRange,
} from '../../agents/composer/codeReferences';
import { pathOfEditorUri } from './editorUris';
import type { Monaco, SourceEditor } from './loadEditor';

/** What the editor asks about the workbench, at the moment when it needs it. */
interface EditorSurroundings {
  activeFileId: string | null;
  /** The active file's path from the code folder. */
  referencePath?: string | null;
  saveLabel: string;
  onSave(id: string): void;
  onOpenLocation?(path: string, line: number, column: number): void;
}

/** Joins an editor with the workbench around it, until the editor is disposed. */
export function handleEditorMount(monaco: Monaco, editor: SourceEditor, surroundings: () => EditorSurroundings): void {
  const opener = monaco.editor.registerEditorOpener({
    openCodeEditor: (source, resource, place) => {
      const { onOpenLocation } = surroundings();
      // The editor handles jumps within the same text by itself.
      if (!onOpenLocation || source.getModel()?.uri.toString() === resource.toString()) return false;
      const { lineNumber = 1, column = 1 } = placeStart(place);
      onOpenLocation(pathOfEditorUri(resource), lineNumber, column);
      return true;
    },
  });

  const save = editor.addAction({
    id: 'quorvel.save',
    label: surroundings().saveLabel,
    keybindings: [monaco.KeyMod.CtrlCmd | monaco.KeyCode.KeyS],
    run: () => {
      const { activeFileId, onSave } = surroundings();
      if (activeFileId === null) return;
      // Later edits can be undone without those that were saved.
      editor.pushUndoStop();
      onSave(activeFileId);
    },
  });

  const element = editor.getContainerDomNode();
  const copy = (event: ClipboardEvent) => copyCodeReference(event, editor, surroundings().referencePath);
  element.addEventListener('copy', copy, true);

  editor.onDidDispose(() => {
    opener.dispose();
    save.dispose();
    element.removeEventListener('copy', copy, true);
  });
}

type Place = Parameters<Parameters<Monaco['editor']['registerEditorOpener']>[0]['openCodeEditor']>[2];

function placeStart(place: Place): { lineNumber?: number; column?: number } {
  if (!place) return {};
  return 'startLineNumber' in place ? { lineNumber: place.startLineNumber, column: place.startColumn } : place;
}

/** Lets a copied selection arrive in the chat as a reference to its lines, and everywhere else as the text that it is. */
function copyCodeReference(event: ClipboardEvent, editor: SourceEditor, path: string | null | undefined): void {
  const [model, selection] = [editor.getModel(), editor.getSelection()];
  // The editor has a clipboard format of its own for several selections.
  if (!path || !event.clipboardData || !model || !selection || editor.getSelections()?.length !== 1) return;
  const { startLineNumber, endLineNumber, endColumn } = selection;
  const range = selectionToLineRange({ isEmpty: selection.isEmpty(), startLineNumber, endLineNumber, endColumn });
  if (!range) return;
  const content = model.getValueInRange(selection);
  const reference: CodeReferenceClipboard = { version: 1, path, ...range, content };
  event.clipboardData.setData('text/plain', content);
  event.clipboardData.setData(CODE_REFERENCE_MIME, JSON.stringify(reference));
  event.preventDefault();
  event.stopPropagation();
}
