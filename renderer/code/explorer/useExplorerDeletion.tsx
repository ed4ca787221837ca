import { type ReactNode, useState } from 'react';
import { useTranslation } from '../../text';
import { ConfirmDialog, failureText } from '../../ui';
import type { ExplorerNode } from '../model/explorerNode';
import { topmostNodes } from './explorerTree';
import type { ExplorerOperations } from './useExplorerOperations';
import type { ExplorerSelection } from './useExplorerSelection';

/** Deletes the selected entries once people have said yes; says which ones stayed, and why. */
export function useExplorerDeletion(
  root: ExplorerNode,
  onDelete: (node: ExplorerNode) => Promise<void>,
  tree: ExplorerSelection,
  { attempt, running }: ExplorerOperations,
): { start(): void; error: string | null; dialog: ReactNode } {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<{ nodes: ExplorerNode[]; index: number } | null>(null);
  const [error, setError] = useState<string | null>(null);

  const end = () => {
    setAsked(null);
    tree.focusRow(asked?.nodes[0]?.id ?? root.id, asked?.index);
  };
  const confirm = async () => {
    const failures: string[] = [];
    await attempt(async () => {
      for (const node of asked?.nodes ?? []) {
        try {
          await onDelete(node);
          tree.forget(node);
        } catch (failure) {
          failures.push(`${node.name}: ${failureText(failure)}`);
        }
      }
    });
    setError(failures.length > 0 ? `${t('code.deleteFailed')} ${failures.join('; ')}` : null);
    end();
  };

  return {
    start: () => {
      const nodes = topmostNodes(root, tree.selection);
      const [first] = nodes;
      if (!first) return;
      setError(null);
      setAsked({ nodes, index: tree.indexOf(first.id) });
    },
    error,
    dialog: (
      <ConfirmDialog
        open={asked !== null}
        tone="danger"
        title={t('code.deleteItemsTitle', { count: asked?.nodes.length ?? 0 })}
        message={
          <>
            <p>{t('code.deleteItemsWarning')}</p>
            <ul className="explorer-delete-list">
              {asked?.nodes.map(({ id }) => (
                <li key={id}>{id}</li>
              ))}
            </ul>
          </>
        }
        confirmLabel={t('code.delete')}
        busy={running}
        onConfirm={confirm}
        onCancel={end}
      />
    ),
  };
}
