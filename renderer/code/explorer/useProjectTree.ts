import { useStore } from 'zustand';
import type { ProjectTree } from './projectTree';

export const useProjectTree = (tree: ProjectTree) => useStore(tree.state);
