import { type DragEvent, useState } from 'react';
import { PROJECT_ASSET_DRAG, TREE_NODES_DRAG } from '../model/dragTypes';
import type { ExplorerNode } from '../model/explorerNode';
import { parseTreeDragIds } from './explorerTree';

interface DropTargets {
  busy: boolean;
  folderAt(target: EventTarget): ExplorerNode;
  onNodes(ids: string[], folder: ExplorerNode): void;
  onAsset(assetId: string, folder: ExplorerNode): void;
  /** Absent where files from elsewhere can't be taken in. */
  onFiles?(files: File[], folder: ExplorerNode): void;
}

/** Takes into a folder of the explorer what people drop there: its own entries, project assets, files from elsewhere. */
export function useExplorerDrops({ busy, folderAt, onNodes, onAsset, onFiles }: DropTargets) {
  const [targetId, setTargetId] = useState<string | null>(null);
  const kindOf = ({ dataTransfer: { types } }: DragEvent) =>
    types.includes(TREE_NODES_DRAG)
      ? 'nodes'
      : types.includes(PROJECT_ASSET_DRAG)
        ? 'asset'
        : types.includes('Files')
          ? 'files'
          : null;

  return {
    targetId,
    handlers: {
      onDragOver: (event: DragEvent) => {
        const kind = kindOf(event);
        if (!kind) return;
        event.preventDefault();
        const isRefused = busy || (kind === 'files' && !onFiles);
        event.dataTransfer.dropEffect = isRefused ? 'none' : kind === 'nodes' ? 'move' : 'copy';
        setTargetId(isRefused ? null : folderAt(event.target).id);
      },
      onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setTargetId(null);
      },
      onDragEnd: () => setTargetId(null),
      onDrop: (event: DragEvent) => {
        const kind = kindOf(event);
        if (!kind) return;
        event.preventDefault();
        setTargetId(null);
        if (busy) return;
        const folder = folderAt(event.target);
        const { dataTransfer } = event;
        if (kind === 'files') onFiles?.([...dataTransfer.files], folder);
        else if (kind === 'asset') onAsset(dataTransfer.getData(PROJECT_ASSET_DRAG), folder);
        else {
          const ids = parseTreeDragIds(dataTransfer.getData(TREE_NODES_DRAG));
          if (ids.length > 0) onNodes(ids, folder);
        }
      },
    },
  };
}
