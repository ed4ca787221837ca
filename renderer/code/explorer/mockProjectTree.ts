import { type EngineProfile, MOCK_README_TEXT, MOCK_SAMPLE_SOURCES } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';

/** The folder that a workbench without a place on the disk begins with. */
export function buildMockProjectTree({ id, ext }: EngineProfile): ExplorerNode {
  const player: ExplorerNode = {
    id: 'file_player',
    name: `PlayerController.${ext}`,
    kind: 'file',
    content: MOCK_SAMPLE_SOURCES[id],
  };
  return {
    id: 'root',
    name: 'project-root',
    kind: 'folder',
    children: [
      { id: 'dir_scripts', name: 'Scripts', kind: 'folder', children: [player] },
      { id: 'dir_assets', name: 'Assets', kind: 'folder', children: [] },
      { id: 'file_readme', name: 'README.md', kind: 'file', content: MOCK_README_TEXT },
    ],
  };
}
