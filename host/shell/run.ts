import { startProgram } from '../programs/startProgram';

/** How a program ended, and what it said. */
export interface Outcome {
  code: number;
  output: string;
  complaint: string;
}

/** Rejects when there is no such program, or when it is ended by the signal. */
export const outcomeOf = (
  program: string,
  args: string[],
  { env = {}, signal }: { env?: NodeJS.ProcessEnv; signal?: AbortSignal } = {},
): Promise<Outcome> =>
  new Promise((resolve, reject) => {
    const child = startProgram(program, args, {
      env: { ...process.env, ...env },
      windowsHide: true,
      ...(signal && { signal }),
    });
    let output = '';
    let complaint = '';
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      complaint += text;
    });
    child.once('error', reject);
    child.once('close', (code) => resolve({ code: code ?? -1, output, complaint: complaint.trim() }));
  });

/** Programs that open something may stay as long as what they opened: a while without a failure counts as success. */
const PATIENCE_MS = 2_000;

export const start = (program: string, args: string[], options: { verbatim?: boolean } = {}): Promise<void> =>
  new Promise((resolve, reject) => {
    const child = startProgram(program, args, {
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
