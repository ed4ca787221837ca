import { useState } from 'react';
import { useServices } from '../../core/services';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { failureText } from '../../ui';
import { switchCodeFolder } from '../folder/connectFolder';
import type { OpenCodeFolder } from '../folder/openCodeFolder';

/** Lets people choose another folder for the plugin's code; unsaved files come first. */
export function useFolderSwitch({ place, rootPath, texts, tree }: OpenCodeFolder) {
  const services = useServices();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [waitingPath, setWaitingPath] = useState<string | null>(null);

  const run = async (action: () => Promise<void>) => {
    setBusy(true);
    setError(null);
    try {
      await action();
    } catch (failure) {
      setError(failureText(failure));
    } finally {
      setBusy(false);
    }
  };
  const switchTo = async (path: string, keepsEdits: boolean) => {
    await switchCodeFolder(services, { ...place, rootPath: path });
    // What was typed meanwhile belongs to the old folder too.
    if (keepsEdits) await texts.saveAll();
    texts.close(texts.all().map(({ id }) => id));
    setWaitingPath(null);
    ProjectDataRevisionStore.getState().bump();
  };

  return {
    busy,
    error,
    waitingPath,
    choose: () => {
      if (busy) return;
      void run(async () => {
        const path = await services.scopedFs.selectDirectory();
        if (path === null) return;
        if (path === rootPath) {
          // A missing folder may be back.
          if (tree.state.getState().phase === 'failed') await tree.reload();
        } else if (texts.unsaved().length > 0) setWaitingPath(path);
        else await switchTo(path, true);
      });
    },
    cancel: () => setWaitingPath(null),
    confirm: (save: boolean) => {
      if (waitingPath === null) return;
      void run(async () => {
        // Into the folder that they belong to, before it is left.
        if (save) await texts.saveAll();
        await switchTo(waitingPath, save);
      });
    },
  };
}
