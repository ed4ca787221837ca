import type { ExplorerNode } from '../model/explorerNode';
import type { MoveResult } from './useProjectTree';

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

export function CodeExplorerPanel(_props: CodeExplorerPanelProps) {
  return null;
}
