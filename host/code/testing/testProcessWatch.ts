import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { join } from 'node:path';

/**
 * For tests: a named pipe that a shell opens with `exec 9>alive`. Everything that the shell starts inherits it, so it
 * ends when the last of those processes is gone.
 */
export function watchProcesses(folder: string): { started: Promise<unknown>; gone: Promise<unknown> } {
  const pipe = join(folder, 'alive');
  execFileSync('mkfifo', [pipe]);
  const reader = createReadStream(pipe);
  const watch = { started: once(reader, 'open'), gone: once(reader, 'end') };
  reader.resume();
  return watch;
}
