import { useState } from 'react';
import { useTranslation } from '../../text';
import type { ExplorerNode } from '../model/explorerNode';
import type { CodeExplorerPanelProps } from './CodeExplorerPanel';
import { ExplorerNameEditor } from './ExplorerNameEditor';
import type { RowEditor } from './ExplorerTreeRows';
import { endOfFolder } from './explorerRows';
import type { ExplorerOperations } from './useExplorerOperations';
import type { ExplorerSelection } from './useExplorerSelection';

export type Naming = { kind: 'rename'; node: ExplorerNode } | { kind: 'file' | 'folder'; parent: ExplorerNode };

/** The field in which people name a new entry, or an old one anew. */
export function useExplorerNaming(
  { onCreate, onRename, onSelectFolder }: Pick<CodeExplorerPanelProps, 'onCreate' | 'onRename' | 'onSelectFolder'>,
  tree: ExplorerSelection,
  { run }: ExplorerOperations,
): { start(next: Naming): void; editor: RowEditor | null } {
  const { t } = useTranslation();
  const [naming, setNaming] = useState<Naming | null>(null);

  const finish = (id: string) => {
    setNaming(null);
    tree.selectOnly(id);
    tree.focusRow(id);
  };
  const fieldFor = (current: Naming) => {
    const [stays, kind, label, initial] =
      current.kind === 'rename'
        ? [current.node, current.node.kind, 'code.rename', current.node.name]
        : [
            current.parent,
            current.kind,
            current.kind === 'folder' ? 'code.newFolderAria' : 'code.newFileAria',
            `new-${current.kind}`,
          ];
    return (
      <ExplorerNameEditor
        key={`${current.kind}:${stays.id}`}
        label={t(label)}
        initial={initial}
        icon={kind}
        onCommit={async (name) => {
          if (current.kind === 'rename') {
            const { node } = current;
            finish(name === node.name ? node.id : (await run(() => onRename(node, name))).id);
            return;
          }
          const created = await run(() => onCreate(current.parent, name, current.kind));
          if (created.kind === 'folder') onSelectFolder(created);
          finish(created.id);
        }}
        onCancel={() => {
          setNaming(null);
          tree.focusRow(stays.id);
        }}
      />
    );
  };
  const placeOf = (current: Naming): Omit<RowEditor, 'content'> => {
    if (current.kind !== 'rename') return endOfFolder(tree.rows, current.parent.id);
    const index = tree.indexOf(current.node.id);
    return { index: Math.max(index, 0), depth: tree.rows[index]?.depth ?? 0, replaces: current.node.id };
  };

  return {
    start: (next) => {
      if (next.kind !== 'rename') tree.setExpanded(next.parent.id, true);
      setNaming(next);
    },
    editor: naming && { ...placeOf(naming), content: fieldFor(naming) },
  };
}
