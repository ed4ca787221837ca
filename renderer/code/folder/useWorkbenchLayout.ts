import { useStore } from 'zustand';
import type { WorkbenchLayout } from './workbenchLayout';

export const useWorkbenchLayout = (layout: WorkbenchLayout) => useStore(layout.state);
