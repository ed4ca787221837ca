import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** How long another start waits for an application that is about to end. */
const PATIENCE_MS = 3_000;

/**
 * Keeps a profile to one application at a time; the browser's own lock lets two through that start at the same moment. It
 * is a socket that nobody but its holder can listen on, so that the system frees it however the holder ends.
 */
export class ProfileLock {
  readonly #server: Server;

  private constructor(server: Server) {
    this.#server = server;
  }

  /** null when another application keeps it; that one is told. */
  static async take(profileDir: string, onOtherStart: () => void): Promise<ProfileLock | null> {
    const address = addressOf(profileDir);
    for (let waited = 0; waited <= PATIENCE_MS; waited += 100) {
      const server = await listen(address);
      if (server) {
        server.on('connection', (socket) => {
          socket.on('error', () => {}).destroy();
          onOtherStart();
        });
        return new ProfileLock(server.unref());
      }
      // Where the address is a file, it outlives a holder that was killed.
      if (waited === 0 && !(await knock(address)) && process.platform === 'darwin') rmSync(address, { force: true });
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

const knock = (address: string): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(address, () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
