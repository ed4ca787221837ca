import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** An application that is about to end may have much to write first. */
const PATIENCE_MS = 15_000;
const IN_USE = 'in use';

/**
 * Keeps a profile to one application at a time; the browser's own lock lets two through that start at the same moment. It
 * is a socket that nobody but its holder can listen on, so that the system frees it however the holder ends.
 */
export class ProfileLock {
  readonly #server: Server;

  private constructor(server: Server) {
    this.#server = server;
  }

  /**
   * null when another application keeps it, and will. That one is asked by its `onOtherStart`, which is false when it is
   * about to end.
   */
  static async take(profileDir: string, onOtherStart: () => boolean): Promise<ProfileLock | null> {
    const address = addressOf(profileDir);
    for (let waited = 0; waited <= PATIENCE_MS; waited += 100) {
      const server = await listen(address);
      if (server) {
        server.on('connection', (socket) => socket.on('error', () => {}).end(onOtherStart() ? IN_USE : ''));
        return new ProfileLock(server.unref());
      }
      const answer = await ask(address);
      if (answer === IN_USE) return null;
      // Where the address is a file, it outlives a holder that was killed.
      if (answer === null && process.platform === 'darwin') rmSync(address, { force: true });
      await pause(100);
    }
    return null;
  }

  release(): void {
    this.#server.close();
  }
}

function addressOf(profileDir: string): string {
  const owner = `${userInfo().username}:${profileDir}`;
  const name = `quorvel-desktop-${createHash('sha256').update(owner).digest('hex').slice(0, 32)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  // Linux has names for sockets that are no files.
  return process.platform === 'linux' ? `\0${name}` : join(tmpdir(), name);
}

const listen = (address: string): Promise<Server | null> =>
  new Promise((resolve, reject) => {
    const server = createServer();
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    );
    server.listen(address, () => resolve(server));
  });

/** null when nobody listens. */
const ask = (address: string): Promise<string | null> =>
  new Promise((resolve) => {
    let answer = '';
    const socket = connect(address);
    socket.setEncoding('utf8').on('data', (text: string) => {
      answer += text;
    });
    socket.once('end', () => resolve(answer));
    // It hangs, and keeps the profile all the same.
    socket.setTimeout(3_000, () => resolve(IN_USE));
    socket.once('error', () => resolve(null));
  });
