import { execFile, spawn } from 'node:child_process';

/** What a program prints, or null when it ended with an error code. Rejects when there is no such program. */
export const outputOf = (program: string, args: string[], env: NodeJS.ProcessEnv = {}): Promise<string | null> =>
  new Promise((resolve, reject) => {
    const options = { env: { ...process.env, ...env }, windowsHide: true };
    execFile(program, args, options, (error, output) => {
      if (error && typeof error.code === 'string') reject(error);
      else resolve(error ? null : output);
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
