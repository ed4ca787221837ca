// What the project's other plugins made, and its way into the code folder.
import { useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useServices } from '../../core/services';
import { localRoot, type Project } from '../../projects/model/project';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { failureText } from '../../ui';
import { findExplorerNode } from '../explorer/explorerTree';
import type { ProjectTree } from '../explorer/projectTree';
import { relativeCodePath } from '../model/codePaths';
import type { CodeFolder } from '../model/codeServices';
import type { ExplorerNode } from '../model/explorerNode';
import { AssetImportRegistry, assetTargetKey } from './assetImportRegistry';
import type { BottomPanelProps } from './BottomPanel';
import { collectProjectAssets, hasOlderResults } from './collectProjectAssets';
import { queueAssetCopy } from './copyAsset';

interface ProjectAssetsOptions {
  /** Not there while it is being loaded. */
  project: Project | null | undefined;
  codeFolder: CodeFolder;
  projectTree: Pick<ProjectTree, 'mode' | 'tree' | 'reload'>;
  /** The explorer's folder; the code folder itself when it is gone. */
  selectedFolderId: string | null;
  /** The panel is visible. Only then are they loaded: in a large project that takes hundreds of requests. */
  shown: boolean;
}

type AssetPanelProps = Pick<
  BottomPanelProps,
  'assets' | 'assetsLoading' | 'onSeekAssets' | 'assetsError' | 'assetTargetName' | 'onAddAsset' | 'addedAssetPaths'
>;

interface ProjectAssets {
  panel: AssetPanelProps;
  /** Gives the copy's path, or null when there is none; the panel says why. */
  addAssetToFolder(assetId: string, folder: ExplorerNode, force?: boolean): Promise<string | null>;
}

export function useProjectAssets(options: ProjectAssetsOptions): ProjectAssets {
  const { project, codeFolder, projectTree, selectedFolderId, shown } = options;
  const { mode, tree } = projectTree;
  const services = useServices();
  const { scopedFs } = services;
  const { projectId, pluginType } = codeFolder;
  const revision = ProjectDataRevisionStore((state) => state.revision);
  /** When somebody has last looked for more than the newest. */
  const [soughtAt, setSoughtAt] = useState<number | null>(null);
  const list = useQuery({
    queryKey: ['code-project-assets', projectId, revision, soughtAt],
    queryFn: async ({ signal }) => {
      if (!project) return { assets: NO_ASSETS, hasOlder: false };
      const reading = soughtAt === null ? { atLeast: NEWEST, isDoubted: true } : { since: soughtAt };
      const assets = await collectProjectAssets(services, project, { ...reading, signal });
      return { assets, hasOlder: hasOlderResults(services, project) };
    },
    enabled: Boolean(project) && shown,
    // Whoever comes back may have made something meanwhile.
    staleTime: 0,
    placeholderData: (before) => before,
    structuralSharing: false,
  });
  const [error, setError] = useState<string | null>(null);
  const [added, setAdded] = useState<Readonly<Record<string, string>>>({});

  const selected = selectedFolderId === null ? null : findExplorerNode(tree, selectedFolderId);
  const target = selected?.kind === 'folder' ? selected : tree;
  const targetKey = assetTargetKey(projectId, pluginType, target.id);
  const shownKey = useRef(targetKey);
  const { assets = NO_ASSETS, hasOlder = false } = list.data ?? {};

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tree may lack some of the copies.
  useEffect(() => {
    shownKey.current = targetKey;
    if (!shown) return;
    let isCurrent = true;
    const findCopies = async () => {
      const recorded = Object.entries(AssetImportRegistry.list(targetKey));
      const there = await Promise.all(recorded.map(([, path]) => scopedFs.exists(path)));
      return Object.fromEntries(recorded.filter((_, index) => there[index]));
    };
    const show = (paths: Record<string, string>) => {
      if (isCurrent) setAdded(paths);
    };
    void findCopies().then(show, () => show({}));
    return () => {
      isCurrent = false;
    };
  }, [scopedFs, targetKey, shown, tree]);

  const latest = useRef({ ...options, assets, services });
  latest.current = { ...options, assets, services };

  const addAssetToFolder = useCallback(async (assetId: string, folder: ExplorerNode, force = false) => {
    const { projectTree, project, codeFolder, assets, services } = latest.current;
    const asset = assets.find(({ id }) => id === assetId);
    if (projectTree.mode !== 'disk' || !asset) return null;
    setError(null);
    const key = assetTargetKey(codeFolder.projectId, codeFolder.pluginType, folder.id);
    const { scopedFs, codeGraph } = services;
    try {
      const earlier = AssetImportRegistry.list(key)[assetId];
      if (!force && earlier && (await scopedFs.exists(earlier))) return earlier;
      const path = await queueAssetCopy(scopedFs, asset, project && localRoot(project), codeFolder.rootPath, folder.id);
      AssetImportRegistry.record(key, assetId, path);
      if (shownKey.current === key) setAdded((paths) => ({ ...paths, [assetId]: path }));
      const relative = relativeCodePath(codeFolder.rootPath, path);
      await Promise.all([
        projectTree.reload({ silent: true }),
        codeGraph.invalidate(codeFolder, relative === null ? undefined : [relative]),
      ]);
      return path;
    } catch (failure) {
      setError(failureText(failure));
      return null;
    }
  }, []);

  return {
    addAssetToFolder,
    panel: {
      assets,
      assetsLoading: list.isPending || list.isPlaceholderData,
      onSeekAssets: hasOlder && !list.isPlaceholderData ? () => setSoughtAt(performance.now()) : undefined,
      assetsError: error ?? (list.error && failureText(list.error)),
      assetTargetName: target.name,
      onAddAsset: (assetId, force) => addAssetToFolder(assetId, target, force),
      addedAssetPaths: mode === 'disk' ? added : {},
    },
  };
}

const NO_ASSETS: BottomPanelProps['assets'] = [];
/** As many of the server's results are enough for the first look at each kind. */
const NEWEST = 100;
