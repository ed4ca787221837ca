// The files of the code folder: people open, select, name, move and delete them here, with the mouse or by key alone.
import { useRef, useState } from 'react';
import { useTranslation, useUiText } from '../../text';
import { Spinner } from '../../ui';
import type { ExplorerNode } from '../model/explorerNode';
import { describeExplorerError } from './describeExplorerError';
import { ExplorerContextMenu, type OpenMenu } from './ExplorerContextMenu';
import { ExplorerHeader } from './ExplorerHeader';
import { ExplorerTreeRows } from './ExplorerTreeRows';
import './explorer.css';
import { absolutePath, selectedPaths } from './explorerRows';
import { findExplorerNode } from './explorerTree';
import type { MoveResult } from './projectTree';
import { useExplorerDeletion } from './useExplorerDeletion';
import { useExplorerDrops } from './useExplorerDrops';
import { useExplorerInput } from './useExplorerInput';
import { type Naming, useExplorerNaming } from './useExplorerNaming';
import { useExplorerOperations } from './useExplorerOperations';
import { useExplorerSelection } from './useExplorerSelection';

export interface CodeExplorerPanelProps {
  root: ExplorerNode;
  /** Where the folder lies. To be the panel's `key`, too. */
  rootPath: string;
  loading: boolean;
  width: number;
  activeFileId: string | null;
  /** New entries go there. */
  selectedFolderId: string | null;
  onOpenFile(file: ExplorerNode): void;
  onSelectFolder(folder: ExplorerNode): void;
  /** Called when people open a folder that wasn't read whole. */
  onOpenPartial(folder: ExplorerNode): Promise<void>;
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
  /** What else went wrong with files of the tree. */
  failures?: readonly string[];
}

export function CodeExplorerPanel({ root, rootPath, loading, importBusy = false, ...props }: CodeExplorerPanelProps) {
  const { onRefresh, onReveal, activeFileId, selectedFolderId, failures = [] } = props;
  const { t } = useTranslation();
  const ui = useUiText();
  const area = useRef<HTMLDivElement>(null);
  const operations = useExplorerOperations(importBusy);
  const fail = (failure: unknown) => operations.setError(describeExplorerError(failure, t));
  const tree = useExplorerSelection(root, area, (folder) => void props.onOpenPartial(folder).catch(fail));
  const { rows, selection, focusedId, focusRow } = tree;
  const naming = useExplorerNaming(props, tree, operations);
  const deletion = useExplorerDeletion(root, props.onDelete, tree, operations);
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const busy = loading || importBusy || operations.running;

  const startNaming = (next: Naming) => {
    setMenu(null);
    if (!operations.running && !importBusy) naming.start(next);
  };
  const startDeleting = () => {
    setMenu(null);
    if (!busy) deletion.start();
  };
  const input = useExplorerInput(root, tree, {
    ...props,
    busy,
    onRename: (node) => startNaming({ kind: 'rename', node }),
    onDelete: startDeleting,
    onMenu: setMenu,
  });

  const moveInto = (ids: string[], folder: ExplorerNode) =>
    operations.attempt(async () => {
      const { moved, failures } = await props.onMoveNodes(ids, folder);
      tree.replaceIds(new Map(moved.map(({ before, after }) => [before.id, after.id])));
      const reasons = failures.map((failure) => {
        const [, name, message] = /^(.*?): (.*)$/s.exec(failure) ?? [];
        return name ? `${name}: ${describeExplorerError(message, t)}` : describeExplorerError(failure, t);
      });
      if (reasons.length > 0) operations.setError(reasons.join('; '));
      tree.setExpanded(folder.id, true);
      focusRow(moved[0]?.after.id ?? folder.id);
    });
  const drops = useExplorerDrops({
    busy,
    folderAt: input.folderAt,
    onNodes: moveInto,
    onAsset: (assetId, folder) => void operations.attempt(() => props.onDropAsset(assetId, folder)),
    onFiles: props.onDropFiles && ((files, folder) => void props.onDropFiles?.(files, folder).catch(fail)),
  });

  const fromMenu = ({ node }: OpenMenu, action: () => Promise<unknown>) => {
    setMenu(null);
    void operations.attempt(action).then(() => focusRow(node.id));
  };
  const copyPaths = (absolute: boolean) => {
    const paths = selectedPaths(rows, selection);
    const written = absolute ? paths.map((path) => absolutePath(rootPath, path)) : paths;
    return navigator.clipboard.writeText(written.join('\n'));
  };

  const selectedFolder = () => {
    const folder = selectedFolderId === null ? null : findExplorerNode(root, selectedFolderId);
    return folder?.kind === 'folder' ? folder : root;
  };
  return (
    <section className="explorer" style={{ flexBasis: props.width }} aria-label={t('code.explorer')}>
      <ExplorerHeader
        {...props}
        rootPath={rootPath}
        busy={busy}
        working={operations.running}
        alerts={[...new Set([operations.error, deletion.error, ...failures])].filter((alert) => alert !== null)}
        onRefresh={onRefresh && (() => void operations.attempt(onRefresh))}
        onNew={(kind) => startNaming({ kind, parent: selectedFolder() })}
        onCollapseAll={tree.collapseAll}
      />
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
          data-drop-target={drops.targetId === root.id || undefined}
          className="explorer__tree"
          {...input.handlers}
          {...drops.handlers}
        >
          {root.children?.length === 0 && !naming.editor && failures.length === 0 && (
            <p className="explorer__empty">{ui('This folder is empty. Make a file, or ask the agent for one.')}</p>
          )}
          <ExplorerTreeRows
            rows={rows}
            editor={naming.editor}
            focusedId={focusedId}
            lookOf={(node) => ({
              isStop: node.id === focusedId,
              isSelected: selection.has(node.id),
              isDropTarget: node.id === drops.targetId,
              isOpen: tree.isOpen(node),
              isCurrent: node.id === (node.kind === 'folder' ? selectedFolderId : activeFileId),
            })}
          />
        </div>
      )}
      {menu && (
        <ExplorerContextMenu
          {...menu}
          isRoot={menu.node.id === root.id}
          canRename={selection.size === 1}
          onCopyPaths={(absolute) => fromMenu(menu, () => copyPaths(absolute))}
          onReveal={onReveal && (() => fromMenu(menu, () => onReveal(menu.node)))}
          onRefresh={onRefresh && (() => fromMenu(menu, onRefresh))}
          onNew={(kind) => startNaming({ kind, parent: menu.node })}
          onRename={() => startNaming({ kind: 'rename', node: menu.node })}
          onDelete={startDeleting}
          onClose={() => {
            setMenu(null);
            focusRow(menu.node.id);
          }}
        />
      )}
      {deletion.dialog}
    </section>
  );
}
