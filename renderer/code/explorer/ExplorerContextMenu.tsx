import { useTranslation, useUiText } from '../../text';
import { ContextMenu, ContextMenuItem } from '../../ui';
import type { ExplorerNode } from '../model/explorerNode';

export interface OpenMenu {
  x: number;
  y: number;
  node: ExplorerNode;
}

interface ExplorerContextMenuProps extends OpenMenu {
  isRoot: boolean;
  canRename: boolean;
  onCopyPaths(absolute: boolean): void;
  onReveal?(): void;
  onRefresh?(): void;
  onNew(kind: 'file' | 'folder'): void;
  onRename(): void;
  onDelete(): void;
  onClose(): void;
}

/** What can be done to an entry; the empty part of the explorer stands for the code folder. */
export function ExplorerContextMenu({ x, y, node, isRoot, ...actions }: ExplorerContextMenuProps) {
  const { t } = useTranslation();
  const ui = useUiText();
  const { onReveal, onRefresh } = actions;
  return (
    <ContextMenu label={t('code.explorer')} x={x} y={y} onClose={actions.onClose}>
      <ContextMenuItem onSelect={() => actions.onCopyPaths(true)}>{t('code.explorerCopyPath')}</ContextMenuItem>
      <ContextMenuItem onSelect={() => actions.onCopyPaths(false)}>{t('code.explorerCopyRelative')}</ContextMenuItem>
      {onReveal && <ContextMenuItem onSelect={onReveal}>{t('code.explorerReveal')}</ContextMenuItem>}
      {onRefresh && <ContextMenuItem onSelect={onRefresh}>{t('code.explorerRefresh')}</ContextMenuItem>}
      {node.kind === 'folder' && (
        <>
          <ContextMenuItem onSelect={() => actions.onNew('file')}>{ui('New File')}</ContextMenuItem>
          <ContextMenuItem onSelect={() => actions.onNew('folder')}>{ui('New Folder')}</ContextMenuItem>
        </>
      )}
      {!isRoot && (
        <>
          {node.kind === 'folder' && <hr />}
          <ContextMenuItem disabled={!actions.canRename} onSelect={actions.onRename}>
            {t('code.rename')}
          </ContextMenuItem>
          <ContextMenuItem danger onSelect={actions.onDelete}>
            {t('code.delete')}
          </ContextMenuItem>
        </>
      )}
    </ContextMenu>
  );
}
