import { useTranslation, useUiText } from '../../text';
import type { ExplorerNode } from '../model/explorerNode';
import { ExplorerMenu, ExplorerMenuItem } from './ExplorerMenu';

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
    <ExplorerMenu x={x} y={y} onClose={actions.onClose}>
      <ExplorerMenuItem onSelect={() => actions.onCopyPaths(true)}>{t('code.explorerCopyPath')}</ExplorerMenuItem>
      <ExplorerMenuItem onSelect={() => actions.onCopyPaths(false)}>{t('code.explorerCopyRelative')}</ExplorerMenuItem>
      {onReveal && <ExplorerMenuItem onSelect={onReveal}>{t('code.explorerReveal')}</ExplorerMenuItem>}
      {onRefresh && <ExplorerMenuItem onSelect={onRefresh}>{t('code.explorerRefresh')}</ExplorerMenuItem>}
      {node.kind === 'folder' && (
        <>
          <ExplorerMenuItem onSelect={() => actions.onNew('file')}>{ui('New File')}</ExplorerMenuItem>
          <ExplorerMenuItem onSelect={() => actions.onNew('folder')}>{ui('New Folder')}</ExplorerMenuItem>
        </>
      )}
      {!isRoot && (
        <>
          {node.kind === 'folder' && <hr />}
          <ExplorerMenuItem disabled={!actions.canRename} onSelect={actions.onRename}>
            {t('code.rename')}
          </ExplorerMenuItem>
          <ExplorerMenuItem danger onSelect={actions.onDelete}>
            {t('code.delete')}
          </ExplorerMenuItem>
        </>
      )}
    </ExplorerMenu>
  );
}
