import { useEffect, useRef, useState } from 'react';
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
  const mounted = useRef(false);
  const [state, setState] = useState<'idle' | 'running' | 'failed'>('idle');

  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);

  const start = async () => {
    if (state === 'running') return;
    setState('running');
    try {
      const { text, fileName } = await collect(() => mounted.current);
      if (!mounted.current) return;
      downloadCsv(text, fileName);
      setState('idle');
    } catch {
      setState('failed');
    }
  };
  return { state, start };
}
