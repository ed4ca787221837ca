import { useRef, useState } from 'react';
import type { DroppedFileImportResult } from '../../../shared/bridge';
import { useTranslation } from '../../text';
import type { ProjectTree } from '../explorer/useProjectTree';
import type { ExplorerNode } from '../model/explorerNode';
import { useLatest } from './useCodeFiles';

interface Options {
  rootPath: string;
  tree: Pick<ProjectTree, 'refresh'>;
  prepareRoot(): Promise<void>;
  onImported(): void;
}

/** Copies files from elsewhere on the computer into a folder of the code. */
export function useDroppedFiles({ rootPath, tree, prepareRoot, onImported }: Options) {
  const { t } = useTranslation();
  const running = useRef(false);
  const [busy, setBusy] = useState(false);
  const [status, setStatus] = useState<{ root: string; text: string } | null>(null);
  const currentRoot = useLatest(() => rootPath);
  const bridge = typeof window === 'undefined' ? undefined : window.quorvelDesktop;

  const importFiles = async (files: File[], folder: ExplorerNode) => {
    if (running.current || !bridge || files.length === 0) return;
    running.current = true;
    setBusy(true);
    const say = (text: string) => {
      // Whoever has opened another folder meanwhile doesn't look at this one.
      if (currentRoot() === rootPath) setStatus({ root: rootPath, text });
    };
    say(t('code.importCopying', { name: folder.name }));
    try {
      await prepareRoot();
      const results = await bridge.importDroppedFiles(files, folder.id, rootPath);
      if (results.some(({ path }) => path)) {
        onImported();
        if (currentRoot() === rootPath) await tree.refresh();
      }
      say(summarize(results));
    } catch {
      say(t('code.importFailed'));
    } finally {
      running.current = false;
      setBusy(false);
    }
  };
  const summarize = (results: readonly DroppedFileImportResult[]) => {
    const failed = results.filter(({ error }) => error);
    const counts = t('code.importResult', {
      copied: results.filter(({ path }) => path).length,
      failed: failed.length,
      skipped: results.reduce((sum, { skipped }) => sum + skipped.length, 0),
    });
    const reasons = failed.map(({ name, error }) => `${name || '?'}: ${error}`);
    return reasons.length > 0 ? `${counts} (${reasons.join(', ')})` : counts;
  };

  return {
    importBusy: busy,
    importStatus: status?.root === rootPath ? status.text : null,
    onDropFiles: bridge ? importFiles : undefined,
  };
}
