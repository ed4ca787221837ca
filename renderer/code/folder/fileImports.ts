import { createStore } from 'zustand';
import type { DroppedFileImportResult } from '../../../shared/bridge';
import type { ExplorerNode } from '../model/explorerNode';
import type { OpenCodeFolder } from './openCodeFolder';

type FileImport =
  | { phase: 'idle' }
  | { phase: 'copying'; folderName: string }
  | { phase: 'done'; results: readonly DroppedFileImportResult[] }
  | { phase: 'failed' };

/** Copies files from elsewhere on the computer into a code folder, one drop at a time. */
export class FileImports {
  readonly state = createStore<FileImport>(() => ({ phase: 'idle' }));

  constructor(private readonly folder: Pick<OpenCodeFolder, 'rootPath' | 'prepareRoot' | 'refresh'>) {}

  async take(files: File[], into: ExplorerNode): Promise<void> {
    const { folder, state } = this;
    const bridge = window.quorvelDesktop;
    if (state.getState().phase === 'copying' || !bridge || files.length === 0) return;
    state.setState({ phase: 'copying', folderName: into.name }, true);
    try {
      await folder.prepareRoot();
      const results = await bridge.importDroppedFiles(files, into.id, folder.rootPath);
      if (results.some(({ path }) => path)) await folder.refresh();
      state.setState({ phase: 'done', results }, true);
    } catch {
      state.setState({ phase: 'failed' }, true);
    }
  }
}
