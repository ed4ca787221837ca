// The files of the code folder: people open, select, name, move and delete them here, with the mouse or by key alone.
import { CopyMinus, FilePlus, FolderOpen, FolderPlus, RefreshCw } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { errorMessage } from '../../../shared/errorMessage';
import { useTranslation, useUiText } from '../../text';
import { ConfirmDialog, IconButton, isTextField, Spinner } from '../../ui';
import { PROJECT_ASSET_DRAG, TREE_NODES_DRAG } from '../model/dragTypes';
import type { ExplorerNode } from '../model/explorerNode';
import { describeExplorerError } from './describeExplorerError';
import { ExplorerMenu, ExplorerMenuItem } from './ExplorerMenu';
import { ExplorerNameEditor } from './ExplorerNameEditor';
import { ExplorerTreeRows, ROW_HEIGHT, type RowEditor } from './ExplorerTreeRows';
import './explorer.css';
import { absolutePath, endOfFolder, selectedPaths } from './explorerRows';
import { findExplorerNode, findExplorerParent, parseTreeDragIds, topmostNodes } from './explorerTree';
import { useExplorerSelection } from './useExplorerSelection';
import type { MoveResult } from './useProjectTree';
import { useRowsInSight } from './useRowsInSight';

export interface CodeExplorerPanelProps {
  root: ExplorerNode;
  /** Where the folder lies. Give the panel a key with it. */
  rootPath: string;
  loading: boolean;
  width: number;
  activeFileId: string | null;
  /** New entries go there. */
  selectedFolderId: string | null;
  onOpenFile(file: ExplorerNode): void;
  onSelectFolder(folder: ExplorerNode): void;
  onCreate(parent: ExplorerNode, name: string, kind: ExplorerNode['kind']): Promise<ExplorerNode>;
  onRename(node: ExplorerNode, name: string): Promise<ExplorerNode>;
  onDelete(node: ExplorerNode): Promise<void>;
  onMoveNodes(ids: string[], folder: ExplorerNode): Promise<MoveResult>;
  onDropAsset(assetId: string, folder: ExplorerNode): Promise<unknown>;
  /** Absent where files from elsewhere can't be taken in. */
  onDropFiles?(files: File[], folder: ExplorerNode): Promise<void>;
  onRefresh?(): Promise<void>;
  onReveal?(node: ExplorerNode): Promise<void>;
  onOpenFolder?(): void;
  onSaveActive(): void;
  importBusy?: boolean;
  importStatus?: string | null;
  openFolderBusy?: boolean;
  openFolderError?: string | null;
  /** Anything else that went wrong with a file of the tree. */
  moveError?: string | null;
}

type Naming = { kind: 'rename'; node: ExplorerNode } | { kind: 'file' | 'folder'; parent: ExplorerNode };

export function CodeExplorerPanel({ root, rootPath, loading, importBusy = false, ...props }: CodeExplorerPanelProps) {
  const { onOpenFile, onSelectFolder, onRefresh, onReveal, onOpenFolder, activeFileId, selectedFolderId } = props;
  const { t } = useTranslation();
  const ui = useUiText();
  const area = useRef<HTMLDivElement>(null);
  const tree = useExplorerSelection(root, area);
  const { rows, selection, collapsed, focusedId, focusRow } = tree;
  const { range, onScroll } = useRowsInSight(area, ROW_HEIGHT);

  const [menu, setMenu] = useState<{ x: number; y: number; node: ExplorerNode } | null>(null);
  const [naming, setNaming] = useState<Naming | null>(null);
  const [dropTargetId, setDropTargetId] = useState<string | null>(null);
  const [deletion, setDeletion] = useState<{ nodes: ExplorerNode[]; index: number } | null>(null);
  const [operating, setOperating] = useState(false);
  const [operationError, setOperationError] = useState<string | null>(null);
  const [deleteError, setDeleteError] = useState<string | null>(null);
  /** Two fast events both come before the screen knows of the first. */
  const running = useRef(false);
  const busy = loading || importBusy || operating;

  const run = async <T,>(action: () => Promise<T>): Promise<T> => {
    if (running.current || importBusy) throw new Error('OPERATION_BUSY');
    running.current = true;
    setOperationError(null);
    setOperating(true);
    try {
      return await action();
    } finally {
      running.current = false;
      setOperating(false);
    }
  };
  const attempt = (action: () => Promise<unknown>) =>
    run(action).catch((failure: unknown) => setOperationError(describeExplorerError(failure, t)));

  const folderOf = (node: ExplorerNode): ExplorerNode =>
    node.kind === 'folder' ? node : (findExplorerParent(root, node.id) ?? root);
  const nodeAt = (target: EventTarget): ExplorerNode | null => {
    const id = target instanceof Element && target.closest<HTMLElement>('[data-node-id]')?.dataset.nodeId;
    return id ? (rows.find(({ node }) => node.id === id)?.node ?? null) : null;
  };
  const selectedFolder = (): ExplorerNode => {
    const folder = selectedFolderId === null ? null : findExplorerNode(root, selectedFolderId);
    return folder?.kind === 'folder' ? folder : root;
  };

  const startNaming = (next: Naming) => {
    setMenu(null);
    if (running.current || importBusy) return;
    if (next.kind !== 'rename') tree.setExpanded(next.parent.id, true);
    setNaming(next);
  };
  const startDeleting = () => {
    setMenu(null);
    if (running.current || busy) return;
    const nodes = topmostNodes(root, selection);
    const [first] = nodes;
    if (!first) return;
    setDeleteError(null);
    setDeletion({ nodes, index: tree.indexOf(first.id) });
  };

  const commitName = async (name: string) => {
    if (naming?.kind === 'rename') {
      const { node } = naming;
      const renamed = name === node.name ? node : await run(() => props.onRename(node, name));
      setNaming(null);
      tree.selectOnly(renamed.id);
      focusRow(renamed.id);
    } else if (naming) {
      const { parent, kind } = naming;
      const created = await run(() => props.onCreate(parent, name, kind));
      setNaming(null);
      if (kind === 'folder') onSelectFolder(created);
      tree.selectOnly(created.id);
      focusRow(created.id);
    }
  };

  const moveInto = (ids: string[], folder: ExplorerNode) =>
    attempt(async () => {
      const { moved, failures } = await props.onMoveNodes(ids, folder);
      tree.replaceIds(new Map(moved.map(({ before, after }) => [before.id, after.id])));
      const reasons = failures.map((failure) => {
        const [, name, message] = /^(.*?): (.*)$/s.exec(failure) ?? [];
        return name ? `${name}: ${describeExplorerError(message, t)}` : describeExplorerError(failure, t);
      });
      if (reasons.length > 0) setOperationError(reasons.join('; '));
      tree.setExpanded(folder.id, true);
      focusRow(moved[0]?.after.id ?? folder.id);
    });

  const deleteNodes = async () => {
    if (!deletion) return;
    const failures: string[] = [];
    await attempt(async () => {
      for (const node of deletion.nodes) {
        try {
          await props.onDelete(node);
          tree.forget(node);
        } catch (failure) {
          failures.push(`${node.name}: ${errorMessage(failure)}`);
        }
      }
    });
    setDeleteError(failures.length > 0 ? `${t('code.deleteFailed')} ${failures.join('; ')}` : null);
    endDeleting();
  };
  const endDeleting = () => {
    setDeletion(null);
    focusRow(deletion?.nodes[0]?.id ?? root.id, deletion?.index);
  };

  const handleClick = (event: MouseEvent) => {
    const node = nodeAt(event.target);
    if (!node) {
      if (isTextField(event.target as Element)) return;
      tree.clear();
      onSelectFolder(root);
      focusRow(root.id);
      return;
    }
    onSelectFolder(folderOf(node));
    if (!tree.click(node.id, event)) return;
    if (node.kind === 'folder') tree.toggle(node.id);
    else onOpenFile(node);
  };

  const handleKey = (event: KeyboardEvent<HTMLElement>) => {
    if (busy || isTextField(event.target as Element)) return;
    const withMod = event.ctrlKey || event.metaKey;
    const current = nodeAt(event.target)?.id ?? focusedId;
    const chosen = selection.size === 1 ? findExplorerNode(root, [...selection][0] ?? '') : null;
    const next = withMod || event.altKey ? null : tree.step(current, event.key);
    if (next !== null) {
      tree.selectStep(current, next, event.shiftKey && /Up|Down/.test(event.key));
      onSelectFolder(folderOf(findExplorerNode(root, next) ?? root));
    } else if (withMod && event.code === 'KeyA') tree.selectAll();
    else if (withMod && event.code === 'KeyS') props.onSaveActive();
    else if (withMod || event.altKey) return;
    else if (event.key === 'F2' && chosen) startNaming({ kind: 'rename', node: chosen });
    else if (event.key === 'Delete') startDeleting();
    else if (event.key === 'Escape') tree.clear();
    else if (event.key === 'Enter') {
      // Whoever comes with Tab has chosen nothing yet.
      const node = selection.size === 0 ? nodeAt(event.target) : chosen;
      if (node && selection.size === 0) tree.selectOnly(node.id);
      if (node?.kind === 'folder') tree.toggle(node.id);
      else if (node) onOpenFile(node);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };

  const openMenu = (event: MouseEvent) => {
    if (isTextField(event.target as Element)) return;
    event.preventDefault();
    if (busy) return;
    const node = nodeAt(event.target) ?? root;
    if (!selection.has(node.id)) tree.selectOnly(node.id);
    tree.setFocusedId(node.id);
    setMenu({ x: event.clientX, y: event.clientY, node });
  };
  const menuAction = (node: ExplorerNode, action: () => Promise<unknown>) => () => {
    setMenu(null);
    void attempt(action).then(() => focusRow(node.id));
  };
  const copyPaths = (write: (path: string) => string) => () =>
    navigator.clipboard.writeText(selectedPaths(rows, selection).map(write).join('\n'));

  const startDrag = (event: DragEvent) => {
    const node = nodeAt(event.target);
    if (!node || busy) {
      event.preventDefault();
      return;
    }
    if (!selection.has(node.id)) tree.selectOnly(node.id);
    const ids = selection.has(node.id) ? [...selection] : [node.id];
    event.dataTransfer.setData(TREE_NODES_DRAG, JSON.stringify(ids));
    event.dataTransfer.effectAllowed = 'move';
  };
  const dragKind = ({ dataTransfer: { types } }: DragEvent) =>
    types.includes(TREE_NODES_DRAG)
      ? 'nodes'
      : types.includes(PROJECT_ASSET_DRAG)
        ? 'asset'
        : types.includes('Files')
          ? 'files'
          : null;
  const dragOver = (event: DragEvent) => {
    const kind = dragKind(event);
    if (!kind) return;
    event.preventDefault();
    const isRefused = busy || (kind === 'files' && !props.onDropFiles);
    event.dataTransfer.dropEffect = isRefused ? 'none' : kind === 'nodes' ? 'move' : 'copy';
    setDropTargetId(isRefused ? null : folderOf(nodeAt(event.target) ?? root).id);
  };
  const drop = (event: DragEvent) => {
    const kind = dragKind(event);
    if (!kind) return;
    event.preventDefault();
    setDropTargetId(null);
    if (busy) return;
    const folder = folderOf(nodeAt(event.target) ?? root);
    const { dataTransfer } = event;
    if (kind === 'nodes') {
      const ids = parseTreeDragIds(dataTransfer.getData(TREE_NODES_DRAG));
      if (ids.length > 0) void moveInto(ids, folder);
    } else if (kind === 'asset') {
      const assetId = dataTransfer.getData(PROJECT_ASSET_DRAG);
      void attempt(() => props.onDropAsset(assetId, folder));
    } else {
      const importing = props.onDropFiles?.([...dataTransfer.files], folder);
      importing?.catch((failure: unknown) => setOperationError(describeExplorerError(failure, t)));
    }
  };

  const editorOf = (current: Naming): RowEditor => {
    if (current.kind === 'rename') {
      const { node } = current;
      const index = tree.indexOf(node.id);
      return {
        index: Math.max(index, 0),
        depth: rows[index]?.depth ?? 0,
        replaces: node.id,
        content: (
          <ExplorerNameEditor
            key={node.id}
            label={t('code.rename')}
            initial={node.name}
            icon={node.kind}
            onCommit={commitName}
            onCancel={() => {
              setNaming(null);
              focusRow(node.id);
            }}
          />
        ),
      };
    }
    const { kind, parent } = current;
    return {
      ...endOfFolder(rows, parent.id),
      content: (
        <ExplorerNameEditor
          key={`${kind}:${parent.id}`}
          label={t(kind === 'folder' ? 'code.newFolderAria' : 'code.newFileAria')}
          initial={`new-${kind}`}
          icon={kind}
          onCommit={commitName}
          onCancel={() => {
            setNaming(null);
            focusRow(parent.id);
          }}
        />
      ),
    };
  };

  const alerts = [operationError, deleteError, props.moveError].filter(Boolean);
  return (
    <section className="explorer" style={{ flexBasis: props.width }} aria-label={t('code.explorer')}>
      <header className="explorer__head">
        <h2 className="truncate">{t('code.explorer')}</h2>
        <div className="explorer__tools">
          {onRefresh && (
            <IconButton
              label={t('code.explorerRefresh')}
              icon={<RefreshCw />}
              disabled={busy}
              onClick={() => void attempt(onRefresh)}
            />
          )}
          {onOpenFolder && (
            <IconButton
              label={t('code.openFolder')}
              icon={<FolderOpen />}
              disabled={busy || props.openFolderBusy}
              onClick={onOpenFolder}
            />
          )}
          <IconButton
            label={t('code.newFileAria')}
            title={t('code.newFile')}
            icon={<FilePlus />}
            disabled={busy}
            onClick={() => startNaming({ kind: 'file', parent: selectedFolder() })}
          />
          <IconButton
            label={t('code.newFolderAria')}
            title={t('code.newFolder')}
            icon={<FolderPlus />}
            disabled={busy}
            onClick={() => startNaming({ kind: 'folder', parent: selectedFolder() })}
          />
          <IconButton
            label={t('code.collapseFoldersAria')}
            title={t('code.collapseFolders')}
            icon={<CopyMinus />}
            disabled={busy}
            onClick={tree.collapseAll}
          />
        </div>
      </header>
      <div className="explorer__root">
        <p title={rootPath}>
          <bdi>{rootPath}</bdi>
        </p>
        {operating && <span className="explorer__working">{t('common.working')}</span>}
      </div>
      {props.openFolderError && (
        <p role="alert" className="explorer__alert">
          {props.openFolderError}
        </p>
      )}
      {props.importStatus && (
        <p role="status" className="explorer__status">
          {props.importStatus}
        </p>
      )}
      {alerts.map((alert) => (
        <p key={alert} role="alert" className="explorer__alert">
          {alert}
        </p>
      ))}
      {loading && !root.children?.length ? (
        <div className="flex flex-1 items-center justify-center">
          <Spinner label={t('code.loadingFiles')} />
        </div>
      ) : (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't scroll its rows.
        <div
          ref={area}
          role="group"
          aria-label={t('code.explorer')}
          aria-busy={busy}
          tabIndex={focusedId === root.id ? 0 : -1}
          data-drop-target={dropTargetId === root.id || undefined}
          className="explorer__tree"
          onScroll={onScroll}
          onClickCapture={(event) => {
            if (busy && !isTextField(event.target as Element)) event.stopPropagation();
          }}
          onClick={handleClick}
          onKeyDown={handleKey}
          onContextMenu={openMenu}
          onDragStart={startDrag}
          onDragOver={dragOver}
          onDragLeave={({ currentTarget, relatedTarget }) => {
            if (!currentTarget.contains(relatedTarget as Node | null)) setDropTargetId(null);
          }}
          onDragEnd={() => setDropTargetId(null)}
          onDrop={drop}
        >
          {root.children?.length === 0 && !naming && (
            <p className="explorer__empty">{ui('This folder is empty. Make a file, or ask the agent for one.')}</p>
          )}
          <ExplorerTreeRows
            rows={rows}
            range={range}
            editor={naming && editorOf(naming)}
            focusedId={focusedId}
            lookOf={({ id, kind }) => ({
              isStop: id === focusedId,
              isSelected: selection.has(id),
              isDropTarget: id === dropTargetId,
              isOpen: kind === 'folder' && !collapsed.has(id),
              isCurrent: id === (kind === 'folder' ? selectedFolderId : activeFileId),
            })}
          />
        </div>
      )}

      {menu && (
        <ExplorerMenu
          x={menu.x}
          y={menu.y}
          onClose={() => {
            setMenu(null);
            focusRow(menu.node.id);
          }}
        >
          <ExplorerMenuItem
            onSelect={menuAction(
              menu.node,
              copyPaths((path) => absolutePath(rootPath, path)),
            )}
          >
            {t('code.explorerCopyPath')}
          </ExplorerMenuItem>
          <ExplorerMenuItem
            onSelect={menuAction(
              menu.node,
              copyPaths((path) => path),
            )}
          >
            {t('code.explorerCopyRelative')}
          </ExplorerMenuItem>
          {onReveal && (
            <ExplorerMenuItem onSelect={menuAction(menu.node, () => onReveal(menu.node))}>
              {t('code.explorerReveal')}
            </ExplorerMenuItem>
          )}
          {onRefresh && (
            <ExplorerMenuItem onSelect={menuAction(menu.node, onRefresh)}>{t('code.explorerRefresh')}</ExplorerMenuItem>
          )}
          {menu.node.kind === 'folder' && (
            <>
              <ExplorerMenuItem onSelect={() => startNaming({ kind: 'file', parent: menu.node })}>
                {ui('New File')}
              </ExplorerMenuItem>
              <ExplorerMenuItem onSelect={() => startNaming({ kind: 'folder', parent: menu.node })}>
                {ui('New Folder')}
              </ExplorerMenuItem>
            </>
          )}
          {menu.node.id !== root.id && (
            <>
              {menu.node.kind === 'folder' && <hr />}
              <ExplorerMenuItem
                disabled={selection.size !== 1}
                onSelect={() => startNaming({ kind: 'rename', node: menu.node })}
              >
                {t('code.rename')}
              </ExplorerMenuItem>
              <ExplorerMenuItem danger onSelect={startDeleting}>
                {t('code.delete')}
              </ExplorerMenuItem>
            </>
          )}
        </ExplorerMenu>
      )}
      <ConfirmDialog
        open={deletion !== null}
        tone="danger"
        title={t('code.deleteItemsTitle', { count: deletion?.nodes.length ?? 0 })}
        message={
          <>
            <p>{t('code.deleteItemsWarning')}</p>
            <ul className="explorer-delete-list">
              {deletion?.nodes.map(({ id }) => (
                <li key={id}>{id}</li>
              ))}
            </ul>
          </>
        }
        confirmLabel={t('code.delete')}
        busy={operating}
        onConfirm={deleteNodes}
        onCancel={endDeleting}
      />
    </section>
  );
}
