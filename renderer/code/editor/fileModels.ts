import type { OpenFile } from '../model/openFile';
import { copyWithHistory } from './copyWithHistory';
import { editorUriOf } from './editorUris';
import { languageForFileName } from './languageForFileName';
import type { Monaco, SourceEditor, TextModel } from './loadEditor';
import { replacementBetween } from './textEdit';

interface FileModel {
  model: TextModel;
  /** Where the user was in it. */
  view: ReturnType<SourceEditor['saveViewState']>;
  /** The tab's text as it was last told from outside. */
  known: string;
  /** Edits that the tab has been told of and hasn't come back with. */
  told: string[];
  /** The exact text of one state of the model, which has one kind of line end only. */
  exact: { version: number; text: string };
}

/**
 * The texts of the open tabs. What the user types is the truth, and the tab follows it: a tab's text goes into the editor
 * only if it didn't come from there, and then as an edit that can be undone.
 */
export class FileModels {
  readonly #monaco: Monaco;
  readonly #onEdit: (id: string, readText: () => string) => void;
  readonly #files = new Map<string, FileModel>();
  #isReceiving = false;

  constructor(monaco: Monaco, onEdit: (id: string, readText: () => string) => void) {
    this.#monaco = monaco;
    this.#onEdit = onEdit;
  }

  /** Shows a file where the user left it. Answers whether its text is new to the editor. */
  show(editor: SourceEditor, file: OpenFile | null): boolean {
    const isNew = file !== null && !this.#files.has(file.id);
    const next = file && this.#fileFor(file);
    const shown = editor.getModel();
    if (shown === (next?.model ?? null)) return false;
    for (const each of this.#files.values()) if (each.model === shown) each.view = editor.saveViewState();
    editor.setModel(next?.model ?? null);
    if (next?.view) editor.restoreViewState(next.view);
    return isNew;
  }

  /** Renamed files keep their place and what can be undone in them. Answers whether there was one. */
  follow(editor: SourceEditor, files: readonly OpenFile[]): boolean {
    let hasFollowed = false;
    for (const { id, name, content, formerId } of files) {
      const old = formerId === undefined ? undefined : this.#files.get(formerId);
      if (!old || formerId === undefined || this.#files.has(id) || files.some((file) => file.id === formerId)) continue;
      const text = this.#textOf(old);
      if (text !== content) continue;
      const isExact = old.model.getAlternativeVersionId() === old.exact.version;
      const view = editor.getModel() === old.model ? editor.saveViewState() : old.view;
      this.#isReceiving = true;
      const model = copyWithHistory(old.model, (start) => this.#createModel(id, name, start));
      this.#isReceiving = false;
      const version = isExact ? model.getAlternativeVersionId() : -1;
      this.#keep(id, { model, view, known: content, told: [], exact: { version, text: old.exact.text } });
      this.#files.delete(formerId);
      this.#dispose(old.model);
      hasFollowed = true;
    }
    return hasFollowed;
  }

  /** Takes over what changed outside the editor. */
  receive(files: readonly OpenFile[]): void {
    for (const { id, content } of files) {
      const file = this.#files.get(id);
      if (!file) continue;
      if (file.known === content) {
        // Typed and taken back before the tab was drawn: the next text like those comes from outside.
        if (file.told.at(-1) === content) file.told = [];
        continue;
      }
      file.known = content;
      const echo = file.told.indexOf(content);
      if (echo >= 0) file.told.splice(0, echo + 1);
      else this.#replaceText(file, content);
    }
  }

  /** Forgets the files whose tabs are closed. None of them may be on the screen. */
  keepOnly(files: readonly OpenFile[]): void {
    const open = new Set(files.map(({ id }) => id));
    for (const [id, { model }] of this.#files) {
      if (open.has(id)) continue;
      this.#files.delete(id);
      this.#dispose(model);
    }
  }

  dispose(): void {
    this.keepOnly([]);
  }

  #fileFor({ id, name, content }: OpenFile): FileModel {
    const known = this.#files.get(id);
    if (known) return known;
    const model = this.#createModel(id, name, content);
    const exact = { version: model.getAlternativeVersionId(), text: content };
    return this.#keep(id, { model, view: null, known: content, told: [], exact });
  }

  #createModel(id: string, name: string, text: string): TextModel {
    const { editor } = this.#monaco;
    const uri = editorUriOf(this.#monaco, id);
    // Another view of the same file may have left one behind.
    const left = editor.getModel(uri);
    if (left) this.#dispose(left);
    return editor.createModel(text, languageForFileName(name), uri);
  }

  #keep(id: string, file: FileModel): FileModel {
    const { model } = file;
    let isTyped = false;
    let text: string | null = null;
    const readText = () => {
      if (text !== null) return text;
      text = this.#textOf(file);
      if (isTyped) file.told.push(text);
      return text;
    };
    model.onDidChangeContent(() => {
      text = null;
      isTyped = !this.#isReceiving;
      if (isTyped) this.#onEdit(id, readText);
    });
    // Those who were told may ask later.
    model.onWillDispose(() => {
      if (isTyped) readText();
    });
    this.#files.set(id, file);
    return file;
  }

  #textOf({ model, exact }: FileModel): string {
    if (model.getAlternativeVersionId() === exact.version) return exact.text;
    // The editor keeps the byte order mark of the first text only.
    return (exact.text.startsWith('\ufeff') ? '\ufeff' : '') + model.getValue();
  }

  #replaceText(file: FileModel, content: string): void {
    const { model } = file;
    const { EndOfLinePreference, EndOfLineSequence } = this.#monaco.editor;
    const before = model.getValue(EndOfLinePreference.LF);
    const after = content.replace(/^\ufeff/, '').replace(/\r\n?/g, '\n');
    const [firstEnd] = /\r?\n/.exec(content) ?? [model.getEOL()];
    this.#isReceiving = true;
    model.pushStackElement();
    if (firstEnd !== model.getEOL()) model.pushEOL(EndOfLineSequence[firstEnd === '\n' ? 'LF' : 'CRLF']);
    if (before !== after) {
      const { start, end, text } = replacementBetween(before, after);
      const range = this.#monaco.Range.fromPositions(positionIn(before, start), positionIn(before, end));
      model.pushEditOperations(null, [{ range, text }], () => null);
    }
    model.pushStackElement();
    this.#isReceiving = false;
    file.told = [];
    file.exact = { version: model.getAlternativeVersionId(), text: content };
  }

  /** The editor would keep the marks of a text that is gone, and show them when the file is opened again. */
  #dispose(model: TextModel): void {
    const { editor } = this.#monaco;
    const owners = new Set(editor.getModelMarkers({ resource: model.uri }).map(({ owner }) => owner));
    for (const owner of owners) editor.setModelMarkers(model, owner, []);
    model.dispose();
  }
}

function positionIn(text: string, offset: number): { lineNumber: number; column: number } {
  let lineNumber = 1;
  let start = 0;
  for (let end = text.indexOf('\n'); end >= 0 && end < offset; end = text.indexOf('\n', start)) {
    lineNumber += 1;
    start = end + 1;
  }
  return { lineNumber, column: offset - start + 1 };
}
