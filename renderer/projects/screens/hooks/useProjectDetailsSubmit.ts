import { useRef, useState } from 'react';
import { useIsMounted } from '../../../core/useIsMounted';
import { failureText } from '../../../ui';
import { type ProjectDetails, validateProjectDetails } from './projectDetails';

/** Once the screen has gone, what comes after the saving (navigation, messages) must not happen any more. */
export type SaveProjectDetails = (details: ProjectDetails, isMounted: () => boolean) => Promise<void>;

/** Checks and saves what a form holds, once at a time. A failure becomes the form's error. */
export function useProjectDetailsSubmit(save: SaveProjectDetails) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const running = useRef(false);
  const isMounted = useIsMounted();

  const submit = async (details: ProjectDetails): Promise<void> => {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    setError(null);
    try {
      await save(validateProjectDetails(details), isMounted);
    } catch (failure) {
      if (isMounted()) setError(failureText(failure));
    } finally {
      running.current = false;
      if (isMounted()) setBusy(false);
    }
  };

  return { submit, busy, error, reset: () => setError(null) };
}
