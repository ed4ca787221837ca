import { closeSync, constants, openSync, writeSync } from 'node:fs';
import type { IPty } from '@lydell/node-pty';
import { errorCode } from '../../shared/errorCode';
import { keepFromPrograms, leakingDescriptors } from '../programs/startProgram';
import { utf8Environment } from './utf8Environment';

/** A program running on a pseudo-terminal. */
export type PtyProcess = Pick<IPty, 'write' | 'resize' | 'pause' | 'resume' | 'kill' | 'onData' | 'onExit'>;

export interface PtyStartOptions {
  program: string;
  args: string[];
  cwd: string;
  cols: number;
  rows: number;
}

export async function startPty({ program, args, ...place }: PtyStartOptions): Promise<PtyProcess> {
  const { spawn } = await import('@lydell/node-pty');
  const terminal = { name: 'xterm-256color', ...place };
  if (process.platform === 'win32') return spawn(program, args, { ...terminal, env: process.env });
  // On macOS bash begins with the advice to choose another shell, which would change nothing here.
  const quietBash = process.platform === 'darwin' && { BASH_SILENCE_DEPRECATION_WARNING: '1' };
  const options = { ...terminal, env: { ...(await utf8Environment(process.env)), ...quietBash } };
  const [first, ...rest] = withoutOtherTerminals([program, ...args]);
  return steadyPty(spawn(first, rest, options) as UnixPty);
}

/** node-pty leaks the descriptors of other terminals into every new shell: they are closed before the `exec`. */
function withoutOtherTerminals(command: [string, ...string[]]): [string, ...string[]] {
  const others = leakingDescriptors();
  if (others.length === 0) return command;
  const close = others.map((descriptor) => `${descriptor}>&-`).join(' ');
  // In POSIX mode bash reads none of the user's startup files here.
  return ['bash', '--posix', '-c', `exec ${close}; exec "$0" "$@"`, ...command];
}

/** What the library offers on Linux and macOS besides its declared interface. */
interface UnixPty extends IPty {
  readonly fd: number;
  readonly ptsName: string;
  on(event: 'close', listener: () => void): void;
}

/** Works around faults of node-pty on Linux and macOS: see `keepFromPrograms`, `PtyInput` and `holdOpen`. */
function steadyPty(pty: UnixPty): PtyProcess {
  const input = new PtyInput(pty.fd);
  const endings = [keepFromPrograms(pty.fd), holdOpen(pty.ptsName), () => input.close()];
  pty.on('close', () => {
    for (const end of endings) end();
  });
  return {
    write: (data) => input.write(String(data)),
    resize: (cols, rows) => pty.resize(cols, rows),
    pause: () => pty.pause(),
    resume: () => pty.resume(),
    kill: () => {
      pty.kill();
      const insist = setInterval(() => pty.kill(), KILL_AGAIN_MS).unref();
      pty.onExit(() => clearInterval(insist));
    },
    onData: pty.onData,
    onExit: pty.onExit,
  };
}

/**
 * Keeps the program's side of the terminal open. Once it is closed everywhere, the last kilobytes of output may be
 * lost.
 */
function holdOpen(ptsName: string): () => void {
  try {
    const held = openSync(ptsName, constants.O_RDWR | constants.O_NOCTTY);
    return () => closeSync(held);
  } catch {
    return () => {};
  }
}

const RETRY_MS = 10;
/** A shell that is just about to read its next line may miss the first signal. */
const KILL_AGAIN_MS = 250;

/**
 * Writes to a terminal without blocking, as fast as its program reads. node-pty's own `write` keeps the whole host busy
 * until all of it is read: a deadlock when the program waits for its output to be read first.
 */
class PtyInput {
  private readonly fd: number;
  private queue: Buffer[] = [];
  private retry: NodeJS.Timeout | undefined;
  private closed = false;

  constructor(fd: number) {
    this.fd = fd;
  }

  write(text: string): void {
    if (this.closed || text === '') return;
    this.queue.push(Buffer.from(text));
    if (this.queue.length === 1) this.flush();
  }

  /** Nothing is written any more: the descriptor's number may be reused. */
  close(): void {
    this.closed = true;
    this.queue = [];
    clearTimeout(this.retry);
  }

  private flush(): void {
    for (let next = this.queue[0]; next; next = this.queue[0]) {
      const written = this.writeSome(next);
      if (written === 0) {
        this.retry = setTimeout(() => this.flush(), RETRY_MS);
        return;
      }
      if (written < next.length) this.queue[0] = next.subarray(written);
      else this.queue.shift();
    }
  }

  private writeSome(bytes: Buffer): number {
    try {
      return writeSync(this.fd, bytes);
    } catch (error) {
      if (errorCode(error) === 'EAGAIN') return 0;
      // The terminal is gone: its input is dropped.
      return bytes.length;
    }
  }
}
