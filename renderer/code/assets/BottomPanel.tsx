import type { ComponentType, ReactNode } from 'react';
import type { ProjectAsset } from '../model/projectAsset';

export type BottomTab = 'terminal' | 'assets';

/** What the shell lends the preview of a model. */
export interface ModelViewProps {
  model: 'character';
  /** Ends in "#" and the file's name, which tells its format. */
  modelUrl: string;
  fill: boolean;
  fallbackToMock: false;
  onLoadError(): void;
}

export interface BottomPanelProps {
  headerActions?: ReactNode;
  /** Takes the full height. */
  fill?: boolean;
  tab?: BottomTab;
  onTabChange?(tab: BottomTab): void;
  rootPath: string;
  /** Makes sure that the code folder is there. */
  prepareRoot(): Promise<void>;
  height?: number;
  /** The code folder lies on the disk. */
  live: boolean;
  assets: readonly ProjectAsset[];
  assetsLoading: boolean;
  assetsError?: string | null;
  /** The folder that assets are copied into. */
  assetTargetName: string;
  /** Gives the copy's path, or nothing when there is none; `force` makes another copy. */
  onAddAsset(assetId: string, force: boolean): Promise<string | null | undefined>;
  /** Earlier copies in that folder, by the assets' ids. */
  addedAssetPaths: Readonly<Record<string, string>>;
  Viewport3D?: ComponentType<ModelViewProps>;
}

export function BottomPanel(_props: BottomPanelProps) {
  return null;
}
