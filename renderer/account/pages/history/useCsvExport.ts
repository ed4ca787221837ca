import { useState } from 'react';
import { useIsMounted } from '../../../core/useIsMounted';
import { downloadCsv } from '../../csv';

interface CsvFile {
  text: string;
  fileName: string;
}

/**
 * Saves a file whose content takes a while to read. Once the page is gone nothing is saved any more; `collect` can ask
 * whether it is still there.
 */
export function useCsvExport(collect: (isCurrent: () => boolean) => Promise<CsvFile>) {
  const isMounted = useIsMounted();
  const [state, setState] = useState<'idle' | 'running' | 'failed'>('idle');

  const start = async () => {
    if (state === 'running') return;
    setState('running');
    try {
      const { text, fileName } = await collect(isMounted);
      if (!isMounted()) return;
      downloadCsv(text, fileName);
      setState('idle');
    } catch {
      setState('failed');
    }
  };
  return { state, start };
}
