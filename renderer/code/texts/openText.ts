// One open text. There is a single place for what people have in it: the editor's own model from the moment when the editor
// shows it, and a plain string before and after. So nothing has to follow the keys, and nothing can miss one.
import { editorUriOf } from '../editor/editorUris';
import { languageForFileName } from '../editor/languageForFileName';
import type { Monaco, SourceEditor, TextModel } from '../editor/loadEditor';
import type { OpenFile, TextPlace } from '../model/openFile';
import { copyWithHistory } from './copyWithHistory';
import { hasOneLineEnd, keepLineEnds } from './lineEnds';
import { changedLines } from './pairLines';
import { replacementBetween } from './textEdit';
import type { TextWithHistory } from './textWithHistory';

interface TextAtVersion {
  version: number;
  text: string;
}

interface GivenText extends TextAtVersion {
  /** The model knows one kind of line end only: a text with several gets back those of its file. */
  hasOneEnd: boolean;
}

type Held =
  | {
      by: 'page';
      text: string;
      /** What the text was before it changed here: the editor takes it back there with Ctrl+Z. */
      before: string | null;
    }
  | {
      by: 'editor';
      monaco: Monaco;
      model: TextModel;
      /** The text as it was given for one version of the model. */
      given: GivenText;
      /** The last one that was read. */
      read: TextAtVersion;
    };

type View = ReturnType<SourceEditor['saveViewState']>;

const BYTE_ORDER_MARK = '\ufeff';
/** The text that each model belongs to. */
const owners = new WeakMap<TextModel, OpenText>();

export class OpenText implements OpenFile {
  id: string;
  name: string;
  savedContent: string;
  readonlyReason?: OpenFile['readonlyReason'];
  previewSrc?: string;
  /** Grows with everything that happens to the text or to what is known of its file. */
  revision = 0;
  private held: Held;
  /** Where people are in it, or were when they went to another one. */
  private view: View = null;
  /** Where people want to be as soon as they see it. */
  private wanted: TextPlace | null = null;
  /** The editor that shows it. */
  private editor: SourceEditor | null = null;
  private isChanging = false;

  constructor(
    { id, name, savedContent, readonlyReason, previewSrc }: Omit<OpenFile, 'content'>,
    private readonly onEdit: (text: OpenText) => void,
  ) {
    this.id = id;
    this.name = name;
    this.savedContent = savedContent;
    this.readonlyReason = readonlyReason;
    this.previewSrc = previewSrc;
    this.held = { by: 'page', text: savedContent, before: null };
  }

  get content(): string {
    const held = this.held;
    if (held.by === 'page') return held.text;
    const { model, given } = held;
    const version = model.getAlternativeVersionId();
    if (version === given.version) return given.text;
    if (version !== held.read.version) {
      // The model keeps the byte order mark of its first text to itself.
      const mark = given.text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : '';
      const text = mark + model.getValue();
      held.read = { version, text: given.hasOneEnd ? text : keepLineEnds(this.savedContent, text) };
    }
    return held.read.text;
  }

  /** Gives it another text, as one edit that Ctrl+Z takes back. */
  change(text: string): void {
    const held = this.held;
    if (held.by === 'page') this.held = { by: 'page', text, before: held.before ?? held.text };
    else this.quietly(() => replaceText(held, text));
    this.edited();
  }

  /** What its file holds from now on. */
  fileHolds(text: string, readonlyReason?: OpenFile['readonlyReason']): void {
    this.savedContent = text;
    this.readonlyReason = readonlyReason;
    this.revision += 1;
  }

  /**
   * Another program has changed its file, and there are no edits in it. Those that were just taken back are repeated first:
   * after the change nobody could redo them, but Ctrl+Z still leads to them.
   */
  follow(text: string, readonlyReason?: OpenFile['readonlyReason']): void {
    this.fileHolds(text, readonlyReason);
    const held = this.held;
    if (held.by === 'editor') {
      const model = held.model as TextWithHistory;
      this.quietly(() => {
        while (model.canRedo()) model.redo();
      });
    }
    this.change(text);
  }

  /** Returns the cleanup. */
  showIn(monaco: Monaco, editor: SourceEditor): () => void {
    const { model } = this.enterEditor(monaco);
    this.editor = editor;
    editor.setModel(model);
    if (this.view) {
      // The editor's size may have changed.
      editor.layout();
      editor.restoreViewState(this.view);
    }
    if (this.wanted) this.goTo(this.wanted);
    return () => {
      if (this.editor !== editor) return;
      this.view = editor.saveViewState();
      this.editor = null;
    };
  }

  /** Lets people type, if they see it. */
  focus(): void {
    this.editor?.focus();
  }

  /** Moves the cursor there and lets people type. */
  goTo(place: TextPlace): void {
    this.wanted = this.editor ? null : place;
    if (!this.editor) return;
    const { line, column = 1, endLine = line, endColumn = column } = place;
    // An editor that was hidden has no layout yet.
    this.editor.layout();
    this.editor.revealLineInCenter(line);
    this.editor.setSelection({
      startLineNumber: line,
      startColumn: column,
      endLineNumber: endLine,
      endColumn,
    });
    this.editor.focus();
  }

  /** Its file was renamed or moved. The undo history stays. */
  moveTo(id: string, name: string): void {
    const isElsewhere = id !== this.id;
    this.id = id;
    this.name = name;
    this.revision += 1;
    const held = this.held;
    if (held.by === 'page') return;
    const { monaco, model: old, given } = held;
    if (!isElsewhere) {
      monaco.editor.setModelLanguage(old, languageForFileName(name));
      return;
    }
    const isAsGiven = old.getAlternativeVersionId() === given.version;
    const editor = this.editor;
    const view = editor?.saveViewState();
    const model = this.quietly(() => copyWithHistory(old, (start) => this.createModel(monaco, start)));
    const version = isAsGiven ? model.getAlternativeVersionId() : -1;
    this.held = { by: 'editor', monaco, model, given: { ...given, version }, read: NOTHING_READ };
    editor?.setModel(model);
    if (view) editor?.restoreViewState(view);
    disposeModel(monaco, old);
  }

  /** The editor goes, or the text is closed. */
  leaveEditor(): void {
    const held = this.held;
    if (held.by === 'page') return;
    this.held = { by: 'page', text: this.content, before: null };
    if (this.editor) {
      this.view = this.editor.saveViewState();
      this.editor.setModel(null);
      this.editor = null;
    }
    disposeModel(held.monaco, held.model);
  }

  private enterEditor(monaco: Monaco): Extract<Held, { by: 'editor' }> {
    if (this.held.by === 'editor') return this.held;
    const { text, before } = this.held;
    const first = before ?? text;
    const model = this.createModel(monaco, first);
    const given = givenText(model, first);
    const held = { by: 'editor' as const, monaco, model, given, read: NOTHING_READ };
    this.held = held;
    if (text !== first) this.quietly(() => replaceText(held, text));
    return held;
  }

  private createModel(monaco: Monaco, text: string): TextModel {
    const uri = editorUriOf(monaco, this.id);
    const left = monaco.editor.getModel(uri);
    // An orphaned model, of another account or another plugin with the same folder.
    if (left) owners.get(left)?.leaveEditor();
    if (left && !left.isDisposed()) disposeModel(monaco, left);
    const language = languageForFileName(this.name);
    const model = monaco.editor.createModel(text, language, uri);
    indentAsItIs(model);
    owners.set(model, this);
    model.onDidChangeContent(() => {
      if (!this.isChanging) this.edited();
    });
    return model;
  }

  private edited(): void {
    this.revision += 1;
    this.onEdit(this);
  }

  private quietly<T>(change: () => T): T {
    this.isChanging = true;
    try {
      return change();
    } finally {
      this.isChanging = false;
    }
  }
}

const NOTHING_READ: TextAtVersion = { version: -1, text: '' };

const givenText = (model: TextModel, text: string): GivenText => ({
  version: model.getAlternativeVersionId(),
  text,
  hasOneEnd: hasOneLineEnd(text),
});

/** Of more the editor makes a single one, in which the cursor loses its line. */
const MOST_EDITS_AT_ONCE = 999;
/** With more, as in a large table whose every row has changed, a single one is quicker by seconds. */
const MOST_EDITS = 20_000;

function replaceText(held: Extract<Held, { by: 'editor' }>, text: string): void {
  const { monaco, model } = held;
  const { EndOfLinePreference, EndOfLineSequence } = monaco.editor;
  const before = model.getValue(EndOfLinePreference.LF);
  const after = text.replace(/^\ufeff/, '').replace(/\r\n?/g, '\n');
  const [firstEnd] = /\r?\n/.exec(text) ?? [model.getEOL()];
  model.pushStackElement();
  if (firstEnd !== model.getEOL()) model.pushEOL(EndOfLineSequence[firstEnd === '\n' ? 'LF' : 'CRLF']);
  if (before !== after) {
    const edits = lineEdits(before.split('\n'), after.split('\n')).map(({ from, to, text }) => ({
      range: monaco.Range.fromPositions(from, to),
      text,
    }));
    const atOnce = edits.length > MOST_EDITS ? edits.length : MOST_EDITS_AT_ONCE;
    // From the end, so that the others stay in their places.
    while (edits.length > 0) model.pushEditOperations(null, edits.splice(-atOnce), () => null);
  }
  model.pushStackElement();
  indentAsItIs(model);
  held.given = givenText(model, text);
}

/** Its engine indents GDScript with tabs. A text that has an indentation keeps its own. */
function indentAsItIs(model: TextModel): void {
  const { insertSpaces, tabSize } = model.getOptions();
  model.detectIndentation(insertSpaces && model.getLanguageId() !== 'gdscript', tabSize);
}

interface Position {
  lineNumber: number;
  column: number;
}

/** One edit for each line that was rewritten, and for each place where lines came or went: a cursor stays in its line. */
function lineEdits(old: readonly string[], now: readonly string[]): { from: Position; to: Position; text: string }[] {
  return changedLines(old, now).flatMap(({ at, count, lines }) => {
    if (count === lines.length) {
      return lines.map((line, place) => {
        const lineNumber = at + place + 1;
        const { start, end, text } = replacementBetween(old[at + place]!, line);
        return { from: { lineNumber, column: start + 1 }, to: { lineNumber, column: end + 1 }, text };
      });
    }
    // Lines come and go with the line feed behind them, the last ones with the one before them.
    const isEnd = at + count === old.length;
    const above = isEnd ? old[at - 1] : undefined;
    const piece = (part: readonly string[]) =>
      part.length > 0 ? (above === undefined ? '' : '\n') + part.join('\n') + (isEnd ? '' : '\n') : '';
    const before = piece(old.slice(at, at + count));
    const { start, end, text } = replacementBetween(before, piece(lines));
    const first =
      above === undefined ? { lineNumber: at + 1, column: 1 } : { lineNumber: at, column: above.length + 1 };
    return { from: positionAfter(first, before.slice(0, start)), to: positionAfter(first, before.slice(0, end)), text };
  });
}

function positionAfter({ lineNumber, column }: Position, text: string): Position {
  const lines = text.split('\n');
  const last = lines.at(-1)!.length;
  return { lineNumber: lineNumber + lines.length - 1, column: lines.length > 1 ? last + 1 : column + last };
}

/** The editor would keep the marks of a text that is gone, and show them when the file is opened again. */
function disposeModel({ editor }: Monaco, model: TextModel): void {
  const named = new Set(editor.getModelMarkers({ resource: model.uri }).map(({ owner }) => owner));
  for (const owner of named) editor.setModelMarkers(model, owner, []);
  model.dispose();
}
