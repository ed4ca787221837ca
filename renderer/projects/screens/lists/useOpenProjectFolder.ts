/*
 * Lets the user pick a project folder, announces the changed project data and goes to the project.
 * Busy and error belong to the component that calls the hook. Failures end in the error state and
 * not in a rejection, so callers can drop the promise.
 */
import { useState } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { useIsMounted } from '../../../core/useIsMounted';
import { failureText } from '../../../ui';
import { ProjectDataRevisionStore } from '../../model/revisionStores';

/** Adds the project in a folder that the user picks, and opens it. */
export function useOpenProjectFolder() {
  const { openLocalProjectFolder } = useServices();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isMounted = useIsMounted();

  const open = async (): Promise<void> => {
    if (busy || !openLocalProjectFolder) return;
    setBusy(true);
    setError(null);
    try {
      const project = await openLocalProjectFolder();
      // No project means nothing to announce or open; the finally block still clears busy.
      if (!project) return;
      ProjectDataRevisionStore.getState().bump();
      // Someone who has left the screen meanwhile isn't pulled into the project, though the bump
      // above still happens.
      if (isMounted()) NavigationStore.getState().openProject(project.id);
    } catch (failure) {
      setError(failureText(failure));
    } finally {
      setBusy(false);
    }
  };
  return { open, busy, error };
}
