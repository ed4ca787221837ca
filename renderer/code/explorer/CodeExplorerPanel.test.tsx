import { createEvent, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { gate } from '../../core/testing/gate';
import { PROJECT_ASSET_DRAG, TREE_NODES_DRAG } from '../model/dragTypes';
import type { ExplorerNode } from '../model/explorerNode';
import { CodeExplorerPanel, type CodeExplorerPanelProps } from './CodeExplorerPanel';
import { findExplorerNode, insertExplorerChild, removeExplorerNode, replaceExplorerNode } from './explorerTree';
import { classifyFileKind } from './fileKinds';

const file = (id: string): ExplorerNode => ({ id, name: id.split('/').at(-1) ?? '', kind: 'file' });
const folder = (id: string, ...children: ExplorerNode[]): ExplorerNode => ({ ...file(id), kind: 'folder', children });
const GAME = folder(
  'r',
  folder(
    'r/scripts',
    file('r/scripts/a.gd'),
    file('r/scripts/b.gd'),
    folder('r/scripts/deep', file('r/scripts/deep/c.gd')),
  ),
  file('r/README.md'),
  file('r/z.txt'),
);

type Handlers = Pick<
  CodeExplorerPanelProps,
  | 'onOpenFile'
  | 'onSelectFolder'
  | 'onCreate'
  | 'onRename'
  | 'onDelete'
  | 'onMoveNodes'
  | 'onDropAsset'
  | 'onSaveActive'
>;

/** Keeps the tree as the workbench does. */
function Workbench({ start, ...handlers }: { start: ExplorerNode } & Handlers & Partial<CodeExplorerPanelProps>) {
  const [root, setRoot] = useState(start);
  const [selectedFolderId, setSelectedFolderId] = useState<string | null>(null);
  return (
    <CodeExplorerPanel
      root={root}
      rootPath="C:\work\game\"
      loading={false}
      width={248}
      activeFileId={null}
      selectedFolderId={selectedFolderId}
      {...handlers}
      onSelectFolder={(node) => setSelectedFolderId(node.id)}
      onOpenPartial={async (node) => setRoot((tree) => replaceExplorerNode(tree, { ...node, isPartial: false }))}
      onCreate={async (parent, name, kind) => {
        const node = await handlers.onCreate(parent, name, kind);
        setRoot((tree) => insertExplorerChild(tree, parent.id, node));
        return node;
      }}
      onDelete={async (node) => {
        await handlers.onDelete(node);
        setRoot((tree) => removeExplorerNode(tree, node.id));
      }}
    />
  );
}

function open(props: Partial<CodeExplorerPanelProps> = {}, start = GAME) {
  const calls = {
    onOpenFile: vi.fn(),
    onDelete: vi.fn(async (_node: ExplorerNode) => {}),
    onMoveNodes: vi.fn(async (_ids: string[], _folder: ExplorerNode) => ({ moved: [], failures: [] as string[] })),
    onDropAsset: vi.fn(async () => {}),
    onSaveActive: vi.fn(),
    onSelectFolder: vi.fn(),
    onCreate: vi.fn(async (parent: ExplorerNode, name: string, kind: ExplorerNode['kind']) => ({
      ...(kind === 'folder' ? folder(`${parent.id}/${name}`) : file(`${parent.id}/${name}`)),
    })),
    onRename: vi.fn(async (node: ExplorerNode, _name: string) => node),
  };
  render(<Workbench start={start} {...calls} {...props} />);
  return { ...calls, user: userEvent.setup() };
}

const area = () => screen.getByLabelText('Explorer', { selector: '[role="group"]' });
const rows = () => [...area().querySelectorAll('button')];
function row(name: string): HTMLButtonElement {
  const found = rows().find(({ textContent }) => textContent === name);
  if (!found) throw new Error(`${name} isn't shown`);
  return found;
}
const shown = () => rows().map(({ textContent }) => textContent);
const selected = () => rows().flatMap((each) => (each.ariaPressed === 'true' ? each.textContent : []));

it.each([
  ['.env.local', 'config'],
  ['Dockerfile', 'config'],
  ['Player.GD', 'code'],
  ['a.unitypackage', 'archive'],
  ['readme', 'file'],
  ['x.tscn', 'file'],
])('%s is a %s', (name, kind) => expect(classifyFileKind(name)).toBe(kind));

describe('CodeExplorerPanel', () => {
  it('selects as people know it, and opens on a plain click', async () => {
    const { user, onOpenFile } = open();
    await user.click(row('a.gd'));
    expect(onOpenFile).toHaveBeenCalledWith(findExplorerNode(GAME, 'r/scripts/a.gd'));
    await user.keyboard('{Shift>}');
    await user.click(row('README.md'));
    await user.keyboard('{/Shift}');
    expect(selected()).toEqual(['a.gd', 'b.gd', 'README.md']);
    await user.keyboard('{Control>}');
    await user.click(row('b.gd'));
    await user.keyboard('{/Control}');
    expect(selected()).toEqual(['a.gd', 'README.md']);
    expect(onOpenFile).toHaveBeenCalledOnce();
    await user.dblClick(row('scripts'));
    expect(shown()).toEqual(['scripts', 'README.md', 'z.txt']);
  });

  it('shows what lies in a deep or full folder once somebody looks into it', async () => {
    const deep = { ...folder('r/deep', file('r/deep/a.gd')), isPartial: true };
    const { user } = open({}, folder('r', deep));
    expect([shown(), row('deep').ariaExpanded]).toEqual([['deep'], 'false']);
    await user.click(row('deep'));
    expect(shown()).toEqual(['deep', 'a.gd']);
    await user.keyboard('{ArrowLeft}');
    expect(shown()).toEqual(['deep']);
  });

  it('is one Tab stop that arrow keys walk through', async () => {
    const { user, onOpenFile, onSaveActive } = open();
    const stops = () => [area(), ...rows()].filter(({ tabIndex }) => tabIndex === 0);
    const press = async (keys: string, focused: string) => {
      await user.keyboard(keys);
      await waitFor(() => expect(document.activeElement?.textContent).toBe(focused));
      expect(stops()).toEqual([document.activeElement]);
    };
    area().focus();
    await press('{ArrowDown}', 'scripts');
    await press('{ArrowRight}', 'deep');
    await press('{ArrowLeft}', 'deep');
    expect(shown()).not.toContain('c.gd');
    await press('{ArrowRight}', 'deep');
    await press('{Shift>}{ArrowDown}{/Shift}', 'c.gd');
    await press('{Shift>}{ArrowDown}{/Shift}', 'a.gd');
    expect(selected()).toEqual(['deep', 'c.gd', 'a.gd']);
    await press('{ArrowDown}', 'b.gd');
    await user.keyboard('{Enter}{Control>}s{/Control}');
    expect(onOpenFile).toHaveBeenCalledExactlyOnceWith(findExplorerNode(GAME, 'r/scripts/b.gd'));
    expect(onSaveActive).toHaveBeenCalledOnce();
    await press('{ArrowLeft}', 'scripts');
    await user.keyboard('{ArrowLeft}{ArrowLeft}');
    await waitFor(() => expect(document.activeElement).toBe(area()));
    expect(selected()).toEqual([]);
  });

  it('creates one entry for two quick clicks and Enters, and keeps a refused name in its field', async () => {
    const wait = gate();
    const onCreate = vi.fn(async (parent: ExplorerNode, name: string) => {
      await wait.passed;
      if (name === 'taken.gd') throw new Error('NAME_CONFLICT');
      return file(`${parent.id}/${name}`);
    });
    const { user } = open({ onCreate });
    await user.click(row('a.gd'));
    await user.dblClick(screen.getByRole('button', { name: 'New file' }));
    const field = screen.getByRole<HTMLInputElement>('textbox');
    expect(field.value).toBe('new-file');
    await user.clear(field);
    await user.keyboard('taken.gd{Enter}{Enter}');
    wait.open();
    expect((await screen.findByRole('alert')).textContent).toBe(
      'An item with this name already exists in this folder.',
    );
    expect(onCreate).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 'r/scripts' }), 'taken.gd', 'file');
    expect(document.activeElement).toBe(field);
    field.setSelectionRange(0, 5);
    await user.keyboard('free{Enter}');
    await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull());
    await waitFor(() => expect(document.activeElement?.textContent).toBe('free.gd'));
    expect(selected()).toEqual(['free.gd']);
  });

  it('renames with F2, selects the name without its ending, and gives up on Escape', async () => {
    const { user, onRename } = open();
    await user.click(row('README.md'));
    await user.keyboard('{F2}');
    const field = screen.getByRole<HTMLInputElement>('textbox');
    expect(field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)).toBe('README');
    await user.keyboard('x{Escape}');
    await waitFor(() => expect(document.activeElement).toBe(row('README.md')));
    expect(onRename).not.toHaveBeenCalled();
  });

  it.each(['{Delete}', '{Backspace}', '{Control>}{Backspace}{/Control}'])('asks about deleting at %s', async (keys) => {
    const { user } = open();
    await user.click(row('z.txt'));
    await user.keyboard(keys);
    await screen.findByRole('dialog', { name: /^Delete/ });
  });

  it('deletes a folder once with all in it, and says what could not go', async () => {
    const onDelete = vi.fn(async ({ name }: ExplorerNode) => {
      if (name === 'z.txt') throw new Error('EBUSY');
    });
    const { user } = open({ onDelete });
    await user.click(row('z.txt'));
    await user.keyboard('{Control>}');
    for (const name of ['a.gd', 'scripts']) await user.click(row(name));
    await user.keyboard('{/Control}{Delete}');
    const dialog = await screen.findByRole('dialog', { name: 'Delete 2 selected items?' });
    expect(
      within(dialog)
        .getAllByRole('listitem')
        .map(({ textContent }) => textContent),
    ).toEqual(['r/scripts', 'r/z.txt']);
    await user.click(within(dialog).getByRole('button', { name: 'Delete' }));
    expect((await screen.findByRole('alert')).textContent).toBe(
      'Some items could not be deleted. They remain selected: z.txt: EBUSY',
    );
    expect(onDelete).toHaveBeenCalledTimes(2);
    expect(selected()).toEqual(['z.txt']);
    // The first of them is gone: the row in its place has the focus.
    await waitFor(() => expect(document.activeElement).toBe(row('README.md')));
  });

  it('copies the paths of what is shown', async () => {
    const { user } = open();
    const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
    const choose = async (entry: string) => {
      fireEvent.contextMenu(row('a.gd'));
      await user.click(screen.getByRole('menuitem', { name: entry }));
    };
    await user.click(row('b.gd'));
    await user.keyboard('{Control>}');
    await user.click(row('a.gd'));
    await user.keyboard('{/Control}');
    await choose('Copy absolute path');
    await choose('Copy project-relative path');
    await user.click(screen.getByRole('button', { name: 'Collapse folders' }));
    fireEvent.contextMenu(area());
    await user.click(screen.getByRole('menuitem', { name: 'Copy project-relative path' }));
    expect(copied.mock.calls.flat()).toEqual([
      'C:\\work\\game\\scripts\\a.gd\nC:\\work\\game\\scripts\\b.gd',
      'scripts/a.gd\nscripts/b.gd',
      '.',
    ]);
  });

  it('takes what it knows, where it is dropped', async () => {
    const onDropFiles = vi.fn(async () => {});
    const { onMoveNodes, onDropAsset } = open({ onDropFiles });
    const drop = (name: string, types: Record<string, string>, files: File[] = []) => {
      const dataTransfer = { types: Object.keys(types), getData: (type: string) => types[type], files, dropEffect: '' };
      const over = createEvent.dragOver(row(name), { dataTransfer });
      fireEvent(row(name), over);
      fireEvent.drop(row(name), { dataTransfer });
      return over.defaultPrevented && dataTransfer.dropEffect;
    };
    onMoveNodes.mockResolvedValue({ moved: [], failures: ['a.gd: EPERM'] });
    expect(drop('deep', { [TREE_NODES_DRAG]: '["r/z.txt"]' })).toBe('move');
    expect(onMoveNodes).toHaveBeenCalledWith(['r/z.txt'], expect.objectContaining({ id: 'r/scripts/deep' }));
    await screen.findByText(/^a\.gd: Permission denied/);
    expect(drop('scripts', { [PROJECT_ASSET_DRAG]: 'x:1' })).toBe('copy');
    expect(onDropAsset).toHaveBeenCalledWith('x:1', expect.objectContaining({ id: 'r/scripts' }));
    await waitFor(() => expect(area().getAttribute('aria-busy')).toBe('false'));
    const picture = new File(['x'], 'x.png');
    expect(drop('b.gd', { Files: '' }, [picture])).toBe('copy');
    expect(onDropFiles).toHaveBeenCalledWith([picture], expect.objectContaining({ id: 'r/scripts' }));
    expect(drop('b.gd', { 'text/plain': 'x' })).toBe(false);
  });

  it('draws the rows in sight of ten thousand, and the focused one', async () => {
    const two = (number: number) => String(number).padStart(2, '0');
    const folders = Array.from({ length: 100 }, (_, at) =>
      folder(
        `r/${two(at)}`,
        ...Array.from({ length: 100 }, (_, each) => file(`r/${two(at)}/${two(at)}-${two(each)}.gd`)),
      ),
    );
    open({}, folder('r', ...folders));
    expect(shown().length).toBeLessThan(100);
    row('00-03.gd').focus();
    fireEvent.click(row('00-03.gd'));
    row('00-03.gd').parentElement!.getBoundingClientRect = () => new DOMRect(0, -5_000 * 27);
    fireEvent.scroll(document.documentElement);
    expect(shown()).toContain('49-50.gd');
    expect(shown().length).toBeLessThan(100);
    expect(document.activeElement).toBe(row('00-03.gd'));
  });
});
