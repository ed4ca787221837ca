import { execFile, spawn } from 'node:child_process';

/** How a program ended, and what it said. */
export interface Outcome {
  code: number;
  output: string;
  complaint: string;
}

/** Rejects when there is no such program. */
export const outcomeOf = (program: string, args: string[], env: NodeJS.ProcessEnv = {}): Promise<Outcome> =>
  new Promise((resolve, reject) => {
    const options = { env: { ...process.env, ...env }, windowsHide: true };
    execFile(program, args, options, (error, output, complaint) => {
      if (typeof error?.code === 'string') reject(error);
      else resolve({ code: error ? (error.code ?? -1) : 0, output, complaint: complaint.trim() });
    });
  });

/** Programs that open something may stay as long as what they opened: a while without a failure counts as success. */
const PATIENCE_MS = 2_000;

export const start = (program: string, args: string[], options: { verbatim?: boolean } = {}): Promise<void> =>
  new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      detached: true,
      stdio: 'ignore',
      windowsVerbatimArguments: options.verbatim ?? false,
    });
    child.unref();
    const timer = setTimeout(resolve, PATIENCE_MS);
    timer.unref();
    child.once('error', reject);
    child.once('exit', (code) => {
      clearTimeout(timer);
      // The file manager of Windows always ends with 1.
      if (code === 0 || program === 'explorer.exe') resolve();
      else reject(new Error(`${program} ended with code ${code}`));
    });
  });
