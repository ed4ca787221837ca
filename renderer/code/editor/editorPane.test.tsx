import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { useStore } from 'zustand';
import { CODE_REFERENCE_MIME } from '../../agents/composer/codeReferences';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { DEFAULT_EDITOR_PREFERENCES } from '../model/codeWorkspaceState';
import { EDITOR_TAB_DRAG } from '../model/dragTypes';
import type { OpenFile } from '../model/openFile';
import { folderOfTexts } from '../testing/folderOfTexts';
import type { FolderTexts } from '../texts/folderTexts';
import { OpenText } from '../texts/openText';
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

const noProblems = { errors: 0, warnings: 0 };
const calls = {
  onSelectTab: vi.fn(),
  onCloseTab: vi.fn(),
  onSave: vi.fn(),
  onReorder: vi.fn(),
  onOpenLocation: vi.fn(),
  onCloseReview: vi.fn(),
  onEditorMount: vi.fn(),
};
beforeEach(() => vi.clearAllMocks());

/** What a test changes from outside. */
let texts: FolderTexts;
let change: (props: Partial<EditorPaneProps>) => void;

/** Keeps the tabs as the workbench does. */
function Workbench({ start }: { start: Partial<EditorPaneProps> }) {
  const { files, activeId, missing } = useStore(texts.state);
  const [props, setProps] = useState(start);
  change = (next) => act(() => setProps((known) => ({ ...known, ...next })));
  return (
    <EditorPane
      openFiles={files}
      activeFileId={activeId}
      missingFileIds={missing}
      tabDiagnostics={() => noProblems}
      // jsdom has no layout, and without sizes the minimap can't be drawn.
      preferences={{ ...DEFAULT_EDITOR_PREFERENCES, minimap: false }}
      {...calls}
      {...props}
    />
  );
}

const file = (name: string, savedContent = '', more: Partial<OpenFile> = {}) =>
  new OpenText({ id: `/game/${name}`, name, savedContent, ...more }, () => {});

/** Shows the tabs of files that hold these texts; the first one is active. */
async function openFiles(contents: Record<string, string>, props: Partial<EditorPaneProps> = {}): Promise<void> {
  const fs = new MemoryExplorerFileSystem('/game');
  texts = folderOfTexts(fs);
  for (const [name, text] of Object.entries(contents)) await fs.writeFile(`/game/${name}`, text);
  const files = Object.keys(contents).map((name) => ({ id: `/game/${name}`, name }));
  await texts.restore(files, { openFileIds: files.map(({ id }) => id), activeFileId: files[0]?.id ?? null });
  render(<Workbench start={props} />);
}

async function openEditor(
  contents: Record<string, string>,
  props?: Partial<EditorPaneProps>,
): Promise<{ monaco: Monaco; editor: SourceEditor }> {
  await openFiles(contents, props);
  await screen.findByRole('textbox', {}, { timeout: 30_000 });
  const monaco = await loadEditorComponent();
  return { monaco, editor: monaco.editor.getEditors().at(-1) as SourceEditor };
}

const contentOf = (name: string) => texts.find(`/game/${name}`)?.content;
const type = (editor: SourceEditor, text: string) => act(() => editor.trigger('keyboard', 'type', { text }));

describe('the tabs', () => {
  const show = async (tabs: readonly OpenText[], props: Partial<EditorPaneProps> = {}) => {
    await openFiles({}, { openFiles: tabs, activeFileId: tabs[0]?.id ?? null, ...props });
    return screen.getAllByRole('tab');
  };

  it('show what their files need', async () => {
    const files = ['a.gd', 'b.gd', 'c.gd'].map((name) => file(name, '', { previewSrc: 'data:,' }));
    files[0]?.change('x');
    const counts = new Map([
      ['/game/a.gd', { errors: 2, warnings: 5 }],
      ['/game/b.gd', { errors: 0, warnings: 1 }],
    ]);
    const tabs = await show(files, {
      missingFileIds: new Set(['/game/c.gd']),
      tabDiagnostics: (id) => counts.get(id) ?? noProblems,
    });
    expect(tabs.map((tab) => tab.textContent)).toEqual(['a.gd', 'b.gd', 'c.gd (File or folder no longer exists)']);
    const dots = screen.getAllByRole('img').map((dot) => dot.getAttribute('aria-label') ?? '');
    expect(dots.filter(Boolean)).toEqual(['Unsaved changes', 'Error', 'Warning']);
    expect(screen.getByRole('tab', { selected: true })).toHaveProperty('title', '/game/a.gd');
  });

  it('are chosen, closed and moved', async () => {
    const user = userEvent.setup();
    const tabs = await show(['a', 'b', 'c'].map((name) => file(name, '', { previewSrc: 'data:,' })));
    const [a, b, c] = tabs as [HTMLElement, HTMLElement, HTMLElement];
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
    drop({ [EDITOR_TAB_DRAG]: '/game/a' }, c);
    expect(calls.onReorder).toHaveBeenLastCalledWith(['/game/b', '/game/a', '/game/c']);
    c.focus();
    await user.keyboard('{Control>}{Shift>}{PageUp}');
    expect(calls.onReorder).toHaveBeenLastCalledWith(['/game/a', '/game/c', '/game/b']);
  });
});

it('loads the editor again after a failure', { timeout: 60_000 }, async () => {
  failures.push(new Error('The editor is gone'));
  await openFiles({ 'a.gd': '' });
  expect(screen.getByRole('status').textContent).toBe('Loading editor…');
  expect((await screen.findByRole('alert', {}, { timeout: 30_000 })).textContent).toContain('The editor is gone');
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }));
  expect(await screen.findByRole('textbox')).toBeTruthy();
});

describe('the text', { timeout: 60_000 }, () => {
  it('is what people type, and what they discard comes back with Ctrl+Z', async () => {
    const { editor } = await openEditor({ 'a.gd': 'x' });
    type(editor, 'a');
    type(editor, 'b');
    expect(contentOf('a.gd')).toBe('abx');
    expect(screen.getByRole('img', { name: 'Unsaved changes' })).toBeTruthy();
    act(() => texts.discard('/game/a.gd'));
    expect(editor.getValue()).toBe('x');
    act(() => editor.trigger('keyboard', 'undo', null));
    expect(contentOf('a.gd')).toBe('abx');
  });

  it('takes changes from outside without losing the place, line ends or a byte order mark', async () => {
    const text = '\ufeffone\r\ntwo 😀\r\nthree';
    const { editor } = await openEditor({ 'a.cs': text });
    act(() => editor.setPosition({ lineNumber: 3, column: 2 }));
    act(() => texts.change('/game/a.cs', text.replace('😀', '😁\r\nmore')));
    expect(editor.getValue()).toBe('one\r\ntwo 😁\r\nmore\r\nthree');
    expect(editor.getPosition()).toMatchObject({ lineNumber: 4, column: 2 });
    type(editor, '!');
    expect(contentOf('a.cs')).toBe('\ufeffone\r\ntwo 😁\r\nmore\r\nt!hree');
    // Above and below at once.
    act(() => editor.setPosition({ lineNumber: 3, column: 2 }));
    act(() => texts.change('/game/a.cs', '\ufeffnew\r\none\r\ntwo 😁\r\nmore\r\nt!hree!'));
    expect(editor.getPosition()).toMatchObject({ lineNumber: 4, column: 2 });
    act(() => editor.setPosition({ lineNumber: 5, column: 3 }));
    act(() => texts.change('/game/a.cs', 'one\ntwo'));
    type(editor, '?');
    expect(contentOf('a.cs')).toMatch(/^one\ntwo\?$/);
  });

  it('keeps the cursor in its line when a formatter has indented a long file anew', async () => {
    const indentedBy = (tab: string) => `one\n${tab}two\n`.repeat(1500);
    const { editor } = await openEditor({ 'a.cs': indentedBy('\t') });
    act(() => editor.setPosition({ lineNumber: 500, column: 2 }));
    act(() => texts.change('/game/a.cs', indentedBy('    ')));
    expect(editor.getPosition()).toMatchObject({ lineNumber: 500, column: 5 });
    act(() => editor.trigger('keyboard', 'undo', null));
    expect(contentOf('a.cs')).toBe(indentedBy('\t'));
  });

  it('keeps the line ends of a mixed file when somebody types in one line', async () => {
    const { editor } = await openEditor({ 'a.gd': 'one\r\ntwo\nthree\r\n' });
    act(() => editor.setPosition({ lineNumber: 2, column: 1 }));
    type(editor, '!');
    expect(contentOf('a.gd')).toBe('one\r\n!two\nthree\r\n');
  });

  it('takes back what came before a text was shown, with its line ends', async () => {
    const { editor } = await openEditor({ 'a.gd': '', 'b.gd': 'one\r\ntwo\r\n' });
    act(() => texts.change('/game/b.gd', 'one\r\nthree\n'));
    act(() => texts.activate('/game/b.gd'));
    expect(contentOf('b.gd')).toBe('one\r\nthree\n');
    act(() => editor.trigger('keyboard', 'undo', null));
    expect(contentOf('b.gd')).toBe('one\r\ntwo\r\n');
  });

  it('is indented as its language wants it, and as it already is', async () => {
    const spaced = 'func a():\n  pass\n  pass\n';
    const { editor } = await openEditor({ 'a.gd': 'extends Node\n', 'b.gd': spaced, 'c.cs': '' });
    const indentations = ['a.gd', 'b.gd', 'c.cs'].map((name) => {
      act(() => texts.activate(`/game/${name}`));
      return editor.getModel()?.getOptions().insertSpaces;
    });
    expect(indentations).toEqual([false, true, true]);
    // A formatter has made spaces of the tabs.
    act(() => texts.activate('/game/a.gd'));
    act(() => texts.change('/game/a.gd', spaced));
    expect(editor.getModel()?.getOptions().insertSpaces).toBe(true);
  });

  it('is completed where it is code, never where it is prose', async () => {
    const { editor } = await openEditor({ 'notes.md': '', 'a.gd': '' });
    const completes = () => editor.getRawOptions().quickSuggestions;
    expect(completes()).toEqual({ other: false });
    act(() => texts.activate('/game/a.gd'));
    expect(completes()).toEqual({ other: true });
  });

  it('goes on a step further in after a line of GDScript that begins a block', async () => {
    const { editor } = await openEditor({ 'a.gd': '' });
    const lines = ['func jump() -> void: # up', 'if tone == "#fff":', 'pass # now:', 'print("a: # b")'];
    const after = lines.map((line) => {
      act(() => editor.setValue(line));
      act(() => editor.setPosition({ lineNumber: 1, column: line.length + 1 }));
      type(editor, '\n');
      return editor.getModel()?.getLineContent(2);
    });
    expect(after).toEqual(['\t', '\t', '', '']);
  });

  it('takes nobody who closes tabs by key, and those who click', async () => {
    const onCloseTab = (id: string) => texts.close([id]);
    await openEditor({ 'a.gd': 'a', 'b.gd': 'b', 'c.gd': 'c', 'd.gd': 'd' }, { onCloseTab });
    const user = userEvent.setup();
    const tab = (name: string) => screen.getByRole('tab', { name });
    tab('a.gd').focus();
    await user.keyboard('{Delete}');
    expect(document.activeElement).toBe(tab('b.gd'));
    screen.getByRole('button', { name: 'Close d.gd' }).focus();
    await user.keyboard('{Enter}');
    expect(document.activeElement).toBe(tab('c.gd'));
    await user.click(screen.getByRole('button', { name: 'Close c.gd' }));
    expect(document.activeElement).toBe(screen.getByRole('textbox', { name: /^Text of the file/ }));
  });

  it('is one for each tab, and gone with it', async () => {
    const { editor, monaco } = await openEditor({ 'a.gd': 'a', 'b.gd': 'b' });
    type(editor, '1');
    act(() => editor.setPosition({ lineNumber: 1, column: 3 }));
    act(() => texts.activate('/game/b.gd'));
    type(editor, '2');
    act(() => texts.activate('/game/a.gd'));
    expect([editor.getValue(), editor.getPosition()?.column]).toEqual(['1a', 3]);
    expect(['a.gd', 'b.gd'].map(contentOf)).toEqual(['1a', '2b']);

    await userEvent.click(screen.getByRole('button', { name: 'Close a.gd' }));
    act(() => texts.close(['/game/a.gd']));
    expect(monaco.editor.getModels()).toHaveLength(1);
    await act(() => texts.open({ id: '/game/a.gd', name: 'a.gd' }));
    expect(editor.getValue()).toBe('a');
  });

  it('keeps what can be undone when its file is renamed', async () => {
    const { editor } = await openEditor({ 'a.gd': 'one\n' });
    act(() => editor.setPosition({ lineNumber: 2, column: 1 }));
    type(editor, 'two');
    act(() => void editor.getModel()?.pushStackElement());
    type(editor, ' three');
    act(() => texts.follow({ id: '/game/a.gd' }, { id: '/game/b.cs', name: 'b.cs' }));
    expect([editor.getModel()?.uri.path, editor.getValue()]).toEqual(['/game/b.cs', 'one\ntwo three']);
    const undo = () => act(() => editor.trigger('keyboard', 'undo', null));
    undo();
    expect(editor.getValue()).toBe('one\ntwo');
    undo();
    expect(contentOf('b.cs')).toBe('one\n');
  });

  it('leads back to edits that were taken back before its file was changed', async () => {
    const { editor } = await openEditor({ 'a.gd': 'one' });
    type(editor, 'typed ');
    const undo = () => act(() => editor.trigger('keyboard', 'undo', null));
    undo();
    act(() => texts.find('/game/a.gd')?.follow('of another branch'));
    expect(editor.getValue()).toBe('of another branch');
    undo();
    expect(editor.getValue()).toBe('typed one');
  });

  it('can only be read where saving would destroy the file', async () => {
    const { editor } = await openEditor({ 'a.txt': '' });
    const [text, log] = [file('a.txt', '\ufffd', { readonlyReason: 'encoding' }), file('a.log')];
    change({ openFiles: [text], activeFileId: text.id });
    type(editor, 'x');
    expect(editor.getValue()).toBe('\ufffd');
    expect(screen.getAllByText(/isn’t UTF-8 text/)[0]).toBeTruthy();
    log.fileHolds('', 'size');
    change({ openFiles: [log], activeFileId: log.id });
    expect(screen.getByText(/larger than 20 MB/)).toBeTruthy();
  });
});

it('joins the editor with the workbench', { timeout: 60_000 }, async () => {
  const text = Array.from({ length: 9 }, (_, line) => `line ${line + 1}`).join('\n');
  const { editor, monaco } = await openEditor({ 'a.gd': text, 'b.gd': 'b' }, { referencePath: 'a.gd' });
  const [a, b] = ['a.gd', 'b.gd'].map((name) => ({ id: `/game/${name}`, name })) as [OpenFile, OpenFile];

  await act(() => texts.open(a, { line: 3, column: 5, endLine: 7, endColumn: 1 }));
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

  // People have been there: coming back to the tab keeps their place.
  act(() => texts.activate(b.id));
  await act(() => editor.getAction('quorvel.save')?.run());
  expect(calls.onSave).toHaveBeenLastCalledWith(b.id);
  act(() => texts.activate(a.id));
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

  change({ review: { path: 'a.gd', original: 'a', modified: 'b', error: 'No such file' } });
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
