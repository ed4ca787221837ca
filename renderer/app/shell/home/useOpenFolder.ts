/*
 * Opens a project folder through a service and tracks the attempt as idle, opening or failed. A
 * project that comes back first raises the data revision, so that lists read again, and then
 * becomes the open one.
 */
import { useState } from 'react';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useServices } from '../../core/services';

/** Opens a project that lies in a folder of the person's choice. */
export function useOpenFolder() {
  const { openLocalProjectFolder } = useServices();
  const [state, setState] = useState<'idle' | 'opening' | 'failed'>('idle');

  const open = async () => {
    if (state === 'opening' || !openLocalProjectFolder) return;
    setState('opening');
    try {
      const project = await openLocalProjectFolder();
      setState('idle');
      // No project is not a failure: the state is idle again.
      if (!project) return;
      ProjectDataRevisionStore.getState().bump();
      NavigationStore.getState().openProject(project.id);
    } catch {
      setState('failed');
    }
  };
  return { opening: state === 'opening', failed: state === 'failed', open: () => void open() };
}
