import { useState } from 'react';
import { useServices } from '../../core/services';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { failureText } from '../../ui';
import { switchCodeFolder } from '../folder/connectFolder';
import type { CodeFolder } from '../model/codeServices';
import { isFileDirty } from '../model/openFile';
import type { CodeFiles } from './useCodeFiles';
import type { OpenFiles } from './useOpenFiles';

interface Options {
  folder: CodeFolder;
  tabs: OpenFiles;
  files: CodeFiles;
  /** The folder that was chosen is the one that is shown. */
  onSame(): void;
  onSwitched(): void;
}

/** Lets people choose another folder for the plugin's code; unsaved files come first. */
export function useFolderSwitch({ folder, tabs, files, onSame, onSwitched }: Options) {
  const services = useServices();
  const { projectId, pluginType, rootPath } = folder;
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
    await switchCodeFolder(services, { projectId, pluginType, rootPath: path });
    // What was typed meanwhile belongs to the old folder too.
    if (keepsEdits) await files.saveAll();
    files.close(tabs.latest().map(({ id }) => id));
    tabs.activate(null);
    setWaitingPath(null);
    onSwitched();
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
        if (path === rootPath) onSame();
        else if (tabs.latest().some(isFileDirty)) setWaitingPath(path);
        else await switchTo(path, true);
      });
    },
    cancel: () => setWaitingPath(null),
    confirm: (save: boolean) => {
      if (waitingPath === null) return;
      void run(async () => {
        // Into the folder that they belong to, before it is left.
        if (save) await files.saveAll();
        await switchTo(waitingPath, save);
      });
    },
  };
}
