import { closeSync, constants, openSync, writeSync } from 'node:fs';
import type { IPty } from '@lydell/node-pty';
import { errorCode } from '../errorCode';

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
  const pty = spawn(program, args, { name: 'xterm-256color', env: process.env, ...place });
  return process.platform === 'win32' ? pty : steadyPty(pty as UnixPty);
}

/** What the library offers on Linux and macOS besides its declared interface. */
interface UnixPty extends IPty {
  readonly fd: number;
  readonly ptsName: string;
  on(event: 'close', listener: () => void): void;
}

/** Mends two habits of the library on Linux and macOS: see `PtyInput` and `holdOpen`. */
function steadyPty(pty: UnixPty): PtyProcess {
  const input = new PtyInput(pty.fd);
  const release = holdOpen(pty.ptsName);
  pty.on('close', () => {
    input.close();
    release();
  });
  return {
    write: (data) => input.write(String(data)),
    resize: (cols, rows) => pty.resize(cols, rows),
    pause: () => pty.pause(),
    resume: () => pty.resume(),
    kill: () => pty.kill(),
    onData: pty.onData,
    onExit: pty.onExit,
  };
}

/**
 * Keeps the program's side of the terminal open. Once nobody holds it, the last kilobytes of output may be taken for
 * read and be lost.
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

/**
 * Feeds a terminal as fast as its program reads. The library's own `write` keeps the whole host spinning until all of
 * it is read, for ever when the program waits for its output to be read first.
 */
class PtyInput {
  readonly #fd: number;
  #queue: Buffer[] = [];
  #retry: NodeJS.Timeout | undefined;
  #closed = false;

  constructor(fd: number) {
    this.#fd = fd;
  }

  write(text: string): void {
    if (this.#closed || text === '') return;
    this.#queue.push(Buffer.from(text));
    if (this.#queue.length === 1) this.#flush();
  }

  /** From here on the descriptor may belong to somebody else. */
  close(): void {
    this.#closed = true;
    this.#queue = [];
    clearTimeout(this.#retry);
  }

  #flush(): void {
    for (let next = this.#queue[0]; next; next = this.#queue[0]) {
      const written = this.#writeSome(next);
      if (written === 0) {
        this.#retry = setTimeout(() => this.#flush(), RETRY_MS);
        return;
      }
      if (written < next.length) this.#queue[0] = next.subarray(written);
      else this.#queue.shift();
    }
  }

  #writeSome(bytes: Buffer): number {
    try {
      return writeSync(this.#fd, bytes);
    } catch (error) {
      if (errorCode(error) === 'EAGAIN') return 0;
      // Nobody will ever read it.
      return bytes.length;
    }
  }
}
