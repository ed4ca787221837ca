import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { CODE_REFERENCE_MIME } from '../../agents/composer/codeReferences';
import { DEFAULT_EDITOR_PREFERENCES } from '../model/codeWorkspaceState';
import { EDITOR_TAB_DRAG } from '../model/dragTypes';
import type { OpenFile } from '../model/openFile';
import { EditorPane, type EditorPaneProps } from './EditorPane';
import { languageForFileName } from './languageForFileName';
import { loadEditorComponent, type Monaco, type SourceEditor } from './loadEditor';

const { failures } = vi.hoisted(() => ({ failures: [] as Error[] }));
vi.mock('./monaco', async () => (await import('../testing/editorInNode')).editorInNode());
vi.mock('./editorWorkers', () => ({ createEditorWorker: () => ({ postMessage() {}, terminate() {} }) }));
vi.mock('./languageDefaults', async (original) => {
  const { setLanguageDefaults } = await original<typeof import('./languageDefaults')>();
  return {
    setLanguageDefaults: (monaco: Monaco) => {
      const failure = failures.pop();
      if (failure) throw failure;
      setLanguageDefaults(monaco);
    },
  };
});

const file = (name: string, content = '', more: Partial<OpenFile> = {}): OpenFile => ({
  ...{ id: `/game/${name}`, name, content, savedContent: content },
  ...more,
});

const noProblems = { errors: 0, warnings: 0 };
const calls = {
  ...{ onSelectTab: vi.fn(), onCloseTab: vi.fn(), onChange: vi.fn(), onSave: vi.fn(), onReorder: vi.fn() },
  ...{ onOpenLocation: vi.fn(), onCloseReview: vi.fn(), onEditorMount: vi.fn() },
};
beforeEach(() => vi.clearAllMocks());

/** What a test changes from outside. */
let workbench: { set(change: Partial<EditorPaneProps>): void; files: readonly OpenFile[] };

/** Keeps the tabs as the workbench does. */
function Workbench(initial: Partial<EditorPaneProps>) {
  const [props, setProps] = useState<Partial<EditorPaneProps>>(initial);
  const openFiles = props.openFiles ?? [];
  workbench = { set: (change) => act(() => setProps((known) => ({ ...known, ...change }))), files: openFiles };
  return (
    <EditorPane
      missingFileIds={new Set()}
      tabDiagnostics={() => noProblems}
      activeFileId={openFiles[0]?.id ?? null}
      // jsdom has no sizes, and without them it can't be drawn.
      preferences={{ ...DEFAULT_EDITOR_PREFERENCES, minimap: false }}
      {...calls}
      onChange={(id, readText) => {
        const content = readText();
        calls.onChange(id, content);
        const change = (each: OpenFile) => (each.id === id ? { ...each, content } : each);
        setProps((known) => ({ ...known, openFiles: known.openFiles?.map(change) }));
      }}
      {...props}
      openFiles={openFiles}
    />
  );
}

async function openEditor(props: Partial<EditorPaneProps>): Promise<{ monaco: Monaco; editor: SourceEditor }> {
  render(<Workbench {...props} />);
  await screen.findByRole('textbox', {}, { timeout: 30_000 });
  const monaco = await loadEditorComponent();
  return { monaco, editor: monaco.editor.getEditors().at(-1) as SourceEditor };
}

const type = (editor: SourceEditor, text: string) => act(() => editor.trigger('keyboard', 'type', { text }));

describe('the tabs', () => {
  it('show what their files need', () => {
    const files = [file('a.gd', 'x', { savedContent: '' }), file('b.gd'), file('c.gd')];
    const counts = new Map([
      ['/game/a.gd', { errors: 2, warnings: 5 }],
      ['/game/b.gd', { errors: 0, warnings: 1 }],
    ]);
    render(
      <Workbench
        openFiles={files.map((each) => ({ ...each, previewSrc: 'data:,' }))}
        missingFileIds={new Set(['/game/c.gd'])}
        tabDiagnostics={(id) => counts.get(id) ?? noProblems}
      />,
    );
    expect(screen.getAllByRole('tab').map((tab) => tab.textContent)).toEqual([
      'a.gd',
      'b.gd',
      'c.gd (File or folder no longer exists)',
    ]);
    const dots = screen.getAllByRole('img').map((dot) => dot.getAttribute('aria-label') ?? '');
    expect(dots.filter(Boolean)).toEqual(['Unsaved changes', 'Error', 'Warning']);
    expect(screen.getByRole('tab', { selected: true })).toHaveProperty('title', '/game/a.gd');
  });

  it('are chosen, closed and moved', async () => {
    const user = userEvent.setup();
    render(<Workbench openFiles={['a', 'b', 'c'].map((name) => file(name, '', { previewSrc: 'data:,' }))} />);
    const [a, b, c] = screen.getAllByRole('tab') as [HTMLElement, HTMLElement, HTMLElement];
    await user.click(b);
    expect(calls.onSelectTab).toHaveBeenLastCalledWith('/game/b');
    await user.click(screen.getByRole('button', { name: 'Close c' }));
    expect(calls.onCloseTab).toHaveBeenLastCalledWith('/game/c');
    a.focus();
    await user.keyboard('{Delete}');
    expect(calls.onCloseTab).toHaveBeenLastCalledWith('/game/a');

    const drop = (data: Record<string, string>, target: HTMLElement) =>
      fireEvent.drop(target, { dataTransfer: { types: Object.keys(data), getData: (key: string) => data[key] ?? '' } });
    drop({ [EDITOR_TAB_DRAG]: '/game/a' }, a);
    drop({ [EDITOR_TAB_DRAG]: '/elsewhere' }, a);
    drop({ 'text/plain': '/game/c' }, a);
    expect(calls.onReorder).not.toHaveBeenCalled();
    drop({ [EDITOR_TAB_DRAG]: '/game/c' }, a);
    expect(calls.onReorder).toHaveBeenLastCalledWith(['/game/c', '/game/a', '/game/b']);
    c.focus();
    await user.keyboard('{Control>}{Shift>}{PageUp}');
    expect(calls.onReorder).toHaveBeenLastCalledWith(['/game/a', '/game/c', '/game/b']);
  });
});

it('loads the editor again after a failure', { timeout: 60_000 }, async () => {
  failures.push(new Error('The editor is gone'));
  render(<Workbench openFiles={[file('a.gd')]} />);
  expect(screen.getByRole('status').textContent).toBe('Loading editor…');
  expect((await screen.findByRole('alert', {}, { timeout: 30_000 })).textContent).toContain('The editor is gone');
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }));
  expect(await screen.findByRole('textbox')).toBeTruthy();
});

describe('the text', { timeout: 60_000 }, () => {
  it('is what the user types, also while the tab follows late', async () => {
    const told: string[] = [];
    const openFiles = [file('a.gd', 'x')];
    const { editor } = await openEditor({ openFiles, onChange: (_, readText) => told.push(readText()) });
    type(editor, 'a');
    type(editor, 'b');
    expect(told).toEqual(['ax', 'abx']);
    for (const content of told) {
      workbench.set({ openFiles: [file('a.gd', content, { savedContent: 'x' })] });
      expect(editor.getValue()).toBe('abx');
    }
    // What is discarded stays away, and undoing brings it back.
    workbench.set({ openFiles });
    expect(editor.getValue()).toBe('x');
    act(() => editor.trigger('keyboard', 'undo', null));
    expect(told.at(-1)).toBe('abx');
  });

  it('takes changes from outside without losing the place, line ends or a byte order mark', async () => {
    const text = '\ufeffone\r\ntwo 😀\r\nthree';
    const { editor } = await openEditor({ openFiles: [file('a.cs', text)] });
    act(() => editor.setPosition({ lineNumber: 3, column: 2 }));
    workbench.set({ openFiles: [file('a.cs', text.replace('😀', '😁\r\nmore'))] });
    expect(editor.getValue()).toBe('one\r\ntwo 😁\r\nmore\r\nthree');
    expect(editor.getPosition()).toMatchObject({ lineNumber: 4, column: 2 });
    expect(calls.onChange).not.toHaveBeenCalled();
    type(editor, '!');
    expect(calls.onChange).toHaveBeenLastCalledWith('/game/a.cs', '\ufeffone\r\ntwo 😁\r\nmore\r\nt!hree');
    workbench.set({ openFiles: [file('a.cs', 'one\ntwo')] });
    type(editor, '?');
    expect(workbench.files[0]?.content).toMatch(/^one\ntwo\?$/);
  });

  it('is one for each tab, and gone with it', async () => {
    const [a, b] = [file('a.gd', 'a'), file('b.gd', 'b')];
    const { editor, monaco } = await openEditor({ openFiles: [a, b] });
    type(editor, '1');
    act(() => editor.setPosition({ lineNumber: 1, column: 3 }));
    workbench.set({ activeFileId: b.id });
    type(editor, '2');
    workbench.set({ activeFileId: a.id });
    expect([editor.getValue(), editor.getPosition()?.column]).toEqual(['1a', 3]);
    expect(workbench.files.map(({ content }) => content)).toEqual(['1a', '2b']);

    workbench.set({ openFiles: [b] });
    expect(monaco.editor.getModels()).toHaveLength(1);
    workbench.set({ openFiles: [a, b] });
    expect(editor.getValue()).toBe('a');
    expect(calls.onEditorMount).toHaveBeenCalledTimes(3);
  });

  it('keeps what can be undone when its file is renamed', async () => {
    const { editor } = await openEditor({ openFiles: [file('a.gd', 'one\n')] });
    const model = () => editor.getModel();
    act(() => editor.setPosition({ lineNumber: 2, column: 1 }));
    type(editor, 'two');
    act(() => void model()?.pushStackElement());
    type(editor, ' three');
    const [before] = workbench.files;
    if (!before) throw new Error('The tab is gone.');
    const after = { ...before, id: '/game/b.cs', name: 'b.cs', formerId: before.id };
    workbench.set({ openFiles: [after], activeFileId: after.id });
    expect([model()?.uri.path, model()?.getValue()]).toEqual(['/game/b.cs', 'one\ntwo three']);
    const undo = () => act(() => void (model() as unknown as { undo(): void }).undo());
    undo();
    expect(model()?.getValue()).toBe('one\ntwo');
    undo();
    expect(model()?.getValue()).toBe('one\n');
    expect(workbench.files[0]).toMatchObject({ id: '/game/b.cs', content: 'one\n' });
  });

  it('can only be read where saving would destroy the file', async () => {
    const { editor } = await openEditor({ openFiles: [file('a.txt', '\ufffd', { readonlyReason: 'encoding' })] });
    type(editor, 'x');
    expect(editor.getValue()).toBe('\ufffd');
    expect(screen.getAllByText(/isn’t UTF-8 text/)[0]).toBeTruthy();
    workbench.set({ openFiles: [file('a.log', '', { readonlyReason: 'size' })], activeFileId: '/game/a.log' });
    expect(screen.getByText(/larger than 20 MB/)).toBeTruthy();
  });
});

it('joins the editor with the workbench', { timeout: 60_000 }, async () => {
  const text = Array.from({ length: 9 }, (_, line) => `line ${line + 1}`).join('\n');
  const [a, b] = [file('a.gd', text), file('b.gd', 'b')];
  const { editor, monaco } = await openEditor({ openFiles: [a, b], referencePath: 'a.gd' });

  workbench.set({ revealLineRequest: { fileId: a.id, line: 3, column: 5, endLine: 7, endColumn: 1 } });
  expect(await screen.findByText('7:1 · 24 · gdscript · 2')).toBeTruthy();
  const setData = vi.fn();
  const copy = () =>
    fireEvent(
      screen.getByRole('textbox'),
      Object.assign(new Event('copy', { bubbles: true, cancelable: true }), { clipboardData: { setData } }),
    );
  expect(copy()).toBe(false);
  const content = text.slice(text.indexOf('line 3') + 4, text.indexOf('line 7'));
  expect(Object.fromEntries(setData.mock.calls)).toEqual({
    'text/plain': content,
    [CODE_REFERENCE_MIME]: JSON.stringify({ version: 1, path: 'a.gd', startLine: 3, endLine: 6, content }),
  });
  setData.mockClear();
  act(() => editor.setPosition({ lineNumber: 1, column: 1 }));
  copy();
  expect(setData.mock.calls.flat()).not.toContain(CODE_REFERENCE_MIME);

  // The request has been followed: coming back to the tab keeps the user's place.
  workbench.set({ activeFileId: b.id });
  await act(() => editor.getAction('quorvel.save')?.run());
  expect(calls.onSave).toHaveBeenLastCalledWith(b.id);
  workbench.set({ activeFileId: a.id });
  expect(editor.getPosition()).toMatchObject({ lineNumber: 1, column: 1 });

  const elsewhere = monaco.languages.registerDefinitionProvider('gdscript', {
    provideDefinition: () => ({
      uri: monaco.Uri.parse('file:///C:/My%20Game/c.gd'),
      range: new monaco.Range(4, 2, 4, 3),
    }),
  });
  act(() => editor.trigger('keyboard', 'editor.action.revealDefinition', null));
  await waitFor(() => expect(calls.onOpenLocation).toHaveBeenLastCalledWith('C:/My Game/c.gd', 4, 2));
  elsewhere.dispose();

  workbench.set({ review: { path: 'a.gd', original: 'a', modified: 'b', error: 'No such file' } });
  expect(screen.getAllByRole('alert').at(-1)?.textContent).toBe('No such file');
  await userEvent.click(screen.getByRole('button', { name: 'Close comparison' }));
  expect(calls.onCloseReview).toHaveBeenCalled();
});

it('knows the languages of game projects', { timeout: 60_000 }, async () => {
  const names = ['Makefile', '.gitignore', 'player.GD', 'a.b.luau', 'x.tsx', 'a.toml'];
  const languages = ['plaintext', 'plaintext', 'gdscript', 'lua', 'typescript', 'ini'];
  expect(names.map(languageForFileName)).toEqual(languages);

  const { editor } = await loadEditorComponent();
  const tokensOf = (line: string) =>
    editor
      .tokenize(line, 'gdscript')[0]
      ?.map(({ offset, type }, index, all) => [line.slice(offset, all[index + 1]?.offset), type.replace(/\.gd$/, '')])
      .filter(([text]) => text?.trim());
  expect(tokensOf('var x := 5 # c')).toEqual([
    ['var', 'keyword'],
    ['x', 'identifier'],
    [' := ', ''],
    ['5', 'number'],
    ['# c', 'comment'],
  ]);
  expect(tokensOf('Node=1.5e-3+"a\\n"')).toEqual([
    ['Node', 'type'],
    ['=', 'operator'],
    ['1.5e-3', 'number.float'],
    ['+', 'operator'],
    ['"', 'string.quote'],
    ['a', 'string'],
    ['\\n', 'string.escape'],
    ['"', 'string.quote'],
  ]);
  expect(tokensOf('"open')).toEqual([['"open', 'string.invalid']]);
});
