import { useRef, useState } from 'react';
import { useTranslation } from '../../text';
import { describeExplorerError } from './describeExplorerError';

export interface ExplorerOperations {
  /** Nothing else can begin meanwhile. */
  running: boolean;
  /** Why the last one failed, until another one begins. */
  error: string | null;
  setError(error: string | null): void;
  /** Fails where another one runs. */
  run<T>(action: () => Promise<T>): Promise<T>;
  /** The same, but never rejects: a failure only appears as `error`. */
  attempt(action: () => Promise<unknown>): Promise<unknown>;
}

/** Does one thing at a time to the files of the explorer. */
export function useExplorerOperations(isImporting: boolean): ExplorerOperations {
  const { t } = useTranslation();
  const [running, setRunning] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** A ref: two fast events both come before the next render. */
  const isRunning = useRef(false);

  const run = async <T>(action: () => Promise<T>): Promise<T> => {
    if (isRunning.current || isImporting) throw new Error('OPERATION_BUSY');
    isRunning.current = true;
    setError(null);
    setRunning(true);
    try {
      return await action();
    } finally {
      isRunning.current = false;
      setRunning(false);
    }
  };
  const attempt = (action: () => Promise<unknown>) =>
    run(action).catch((failure: unknown) => setError(describeExplorerError(failure, t)));
  return { running, error, setError, run, attempt };
}
