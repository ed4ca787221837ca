import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { WorkspaceEdit } from 'vscode-languageserver-protocol';
import { editorUriOf } from '../editor/editorUris';
import { loadEditorComponent, type Monaco, type SourceEditor } from '../editor/loadEditor';
import type { CodeDiagnostic } from '../model/codeDiagnostic';
import { SmallLanguageServer } from '../testing/smallLanguageServer';
import { applyDiagnosticMarkers, collectBuiltinMarkers } from './diagnosticMarkers';
import { LANGUAGE_SERVER_TIMEOUT_MS, LanguageServerClient } from './languageServerClient';

vi.mock('../editor/monaco', async () => (await import('../testing/editorInNode')).editorInNode());
vi.mock('../editor/editorWorkers', () => ({ createEditorWorker: () => ({ postMessage() {}, terminate() {} }) }));

const ROOT = { rootPath: 'C:\\My Game', languageId: 'gdscript' };
const FILE = 'C:\\My Game\\a (1).gd';
/** As `toFileUri` writes it, and as servers do. */
const URI = 'file:///C:/My%20Game/a%20(1).gd';
const SERVER_URI = 'file:///c%3A/My%20Game/a%20%281%29.gd';
const range = (line: number, start: number, end: number) => ({
  start: { line, character: start },
  end: { line, character: end },
});

let monaco: Monaco;
let server: SmallLanguageServer;
let client: LanguageServerClient;
let found: CodeDiagnostic[];
beforeEach(async () => {
  monaco = await loadEditorComponent();
  server = await SmallLanguageServer.start({
    hoverProvider: true,
    completionProvider: { triggerCharacters: ['.'] },
    definitionProvider: true,
    renameProvider: true,
    codeActionProvider: true,
  });
  client = new LanguageServerClient();
  client.setOnDiagnostics((diagnostics) => {
    found = diagnostics;
  });
}, 60_000);
afterEach(() => {
  client.dispose();
  server.close();
  vi.useRealTimers();
});

const told = (method: string) => server.received.filter(([each]) => each === method).map(([, params]) => params);

describe('a connection', () => {
  it('tells the server of the open files and keeps what it finds in them', async () => {
    client.notifyDidOpen(FILE, 'gdscript', 'old');
    client.notifyDidChange(FILE, 'var a');
    await client.connect(server.url, ROOT);
    client.notifyDidChange(FILE, 'var b');
    await vi.waitFor(() => expect(told('textDocument/didChange')).toHaveLength(1));
    expect(server.received.map(([method]) => method)).toEqual([
      ...['initialize', 'initialized', 'textDocument/didOpen', 'textDocument/didChange'],
    ]);
    expect(told('initialize')).toMatchObject([
      { processId: null, rootPath: ROOT.rootPath, rootUri: 'file:///C:/My%20Game' },
    ]);
    expect(told('textDocument/didOpen')).toEqual([
      { textDocument: { uri: URI, languageId: 'gdscript', version: 1, text: 'var a' } },
    ]);
    expect(told('textDocument/didChange')).toEqual([
      { textDocument: { uri: URI, version: 2 }, contentChanges: [{ text: 'var b' }] },
    ]);

    const publish = (uri: string, version: number | undefined, ...diagnostics: object[]) =>
      server.notify('textDocument/publishDiagnostics', { uri, version, diagnostics });
    publish(SERVER_URI, 1, { range: range(0, 0, 1), message: 'stale' });
    publish(SERVER_URI, 2, { range: range(1, 2, 5), message: 'Unknown', severity: 1, code: 7, source: 'gdscript' });
    publish('file:///C:/My%20Game/b.gd', undefined, { message: { kind: 'markdown', value: 'Long' } });
    await vi.waitFor(() => expect(found).toHaveLength(2));
    expect(found).toEqual([
      {
        fileUri: SERVER_URI,
        fileName: 'a (1).gd',
        line: 2,
        column: 3,
        endLine: 2,
        endColumn: 6,
        code: 7,
        source: 'gdscript',
        version: 2,
        message: 'Unknown',
        severity: 'error',
      },
      expect.objectContaining({ line: 1, column: 1, endLine: 1, endColumn: 2, message: 'Long', severity: 'hint' }),
    ]);
    client.notifyDidClose(FILE);
    expect(found.map(({ message }) => message)).toEqual(['Long']);
  });

  it('comes back with the same files after the server is gone', async () => {
    client.notifyDidOpen(FILE, 'gdscript', 'text');
    await client.connect(server.url, ROOT);
    const gone = new Promise((resolve) => {
      client.onDisconnected = resolve;
    });
    await vi.waitFor(() => expect(told('textDocument/didOpen')).toHaveLength(1));
    server.drop();
    expect(await gone).toBe('Language server connection closed.');
    await client.connect(server.url, ROOT);
    await vi.waitFor(() => expect(told('textDocument/didOpen')).toHaveLength(2));
  });

  it('fails with its reason, and ends at once when nobody wants it', async () => {
    const closed = await SmallLanguageServer.start();
    const { url } = closed;
    closed.close();
    await expect(client.connect(url, ROOT)).rejects.toThrow('WebSocket connection failed');

    server.answers.initialize = () => new Promise(() => {});
    const unwanted = client.connect(server.url, ROOT);
    await vi.waitFor(() => expect(told('initialize')).toHaveLength(1));
    client.dispose();
    await unwanted;

    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const silent = client.connect(server.url, ROOT);
    const failure = expect(silent).rejects.toThrow('Language server did not answer initialize in time.');
    while (told('initialize').length < 2) await new Promise((resolve) => setImmediate(resolve));
    vi.advanceTimersByTime(LANGUAGE_SERVER_TIMEOUT_MS);
    await failure;
  });
});

describe('in the editor', () => {
  let editor: SourceEditor;
  const edits: WorkspaceEdit[] = [];
  beforeEach(async () => {
    const model = monaco.editor.createModel('var speed = 1\nspe', 'gdscript', editorUriOf(monaco, FILE));
    editor = monaco.editor.create(document.body.appendChild(document.createElement('div')), {
      model,
      editContext: false,
      minimap: { enabled: false },
    });
    editor.setPosition({ lineNumber: 2, column: 4 });
    edits.length = 0;
    client.onEdit = (edit) => edits.push(edit);
    await client.connect(server.url, ROOT);
  });
  afterEach(() => {
    const model = editor.getModel();
    editor.dispose();
    model?.dispose();
  });

  it('completes what is typed', async () => {
    server.answers['textDocument/completion'] = () => ({
      isIncomplete: true,
      items: [
        { label: 'speed()', kind: 2, insertText: 'speed($0)', insertTextFormat: 2 },
        { label: 'spend', textEdit: { range: range(1, 0, 3), newText: 'spend_all' } },
      ],
    });
    editor.trigger('keyboard', 'editor.action.triggerSuggest', null);
    await vi.waitFor(() => expect(document.body.textContent).toContain('spend'), 10_000);
    expect(told('textDocument/completion')).toEqual([
      { textDocument: { uri: URI }, position: { line: 1, character: 3 }, context: { triggerKind: 1 } },
    ]);
    editor.trigger('keyboard', 'acceptSelectedSuggestion', null);
    expect(editor.getValue()).toBe('var speed = 1\nspeed()');
  });

  it('hands every change to the user instead of making it', async () => {
    const edit = { changes: { [SERVER_URI]: [{ range: range(0, 4, 9), newText: 'pace' }] } };
    server.answers['textDocument/codeAction'] = () => [
      { title: 'Only a command', command: 'x' },
      { title: 'Declare it', kind: 'quickfix', edit },
    ];
    const [diagnostic] = [{ fileUri: SERVER_URI, fileName: 'a (1).gd', line: 2, column: 1, endLine: 2, endColumn: 4 }];
    applyDiagnosticMarkers(monaco, [{ ...diagnostic, message: 'Unknown', severity: 'warning', code: 'W1' }]);
    editor.trigger('keyboard', 'editor.action.quickFix', null);
    await vi.waitFor(() => expect(told('textDocument/codeAction').length).toBeGreaterThan(0), 10_000);
    expect(told('textDocument/codeAction').at(-1)).toMatchObject({
      textDocument: { uri: URI },
      context: { diagnostics: [{ message: 'Unknown', severity: 2, range: range(1, 0, 3) }] },
    });
    await vi.waitFor(() => expect(document.body.textContent).toContain('Declare it'), 10_000);
    expect(document.body.textContent).not.toContain('Only a command');
    editor.trigger('keyboard', 'acceptSelectedCodeAction', null);
    await vi.waitFor(() => expect(edits).toEqual([edit]), 10_000);

    server.answers['textDocument/rename'] = () => edit;
    editor.setPosition({ lineNumber: 1, column: 6 });
    editor.trigger('keyboard', 'editor.action.rename', null);
    const input = await vi.waitFor(() => {
      const found = document.querySelector<HTMLInputElement>('.rename-input');
      return found?.value === 'speed' ? found : Promise.reject(new Error('no field for the new name'));
    }, 10_000);
    input.value = 'pace';
    await vi.waitFor(() => {
      // The field is there a moment before the editor listens for its end.
      editor.trigger('keyboard', 'acceptRenameInput', null);
      expect(edits).toEqual([edit, edit]);
    }, 10_000);
    expect(told('textDocument/rename')).toEqual([
      { textDocument: { uri: URI }, position: { line: 0, character: 5 }, newName: 'pace' },
    ]);
    expect(editor.getValue()).toBe('var speed = 1\nspe');
    // Nothing is renamed before people approve it.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(document.body.textContent).not.toContain('Successfully renamed');
  });

  it('marks what was found, and tells it from the editor’s own marks', () => {
    const model = editor.getModel();
    if (!model) throw new Error('no text');
    const own = { startLineNumber: 1, startColumn: 2, endLineNumber: 1, endColumn: 4, message: 'own' };
    monaco.editor.setModelMarkers(model, 'json', [{ ...own, severity: monaco.MarkerSeverity.Error, code: '5' }]);
    const problem = { fileUri: URI, fileName: 'a (1).gd', line: 2, column: 1, endLine: 2, endColumn: 4 };
    applyDiagnosticMarkers(monaco, [{ ...problem, message: 'found', severity: 'info' }]);
    const messages = () => monaco.editor.getModelMarkers({}).map(({ message }) => message);
    expect(messages().sort()).toEqual(['found', 'own']);
    expect(collectBuiltinMarkers(monaco, 'c:\\my game\\')).toMatchObject([
      { fileName: 'a (1).gd', line: 1, column: 2, message: 'own', source: 'json', code: '5', severity: 'error' },
    ]);
    expect(collectBuiltinMarkers(monaco, 'C:\\My')).toEqual([]);
    applyDiagnosticMarkers(monaco, []);
    expect(messages()).toEqual(['own']);
  });
});
