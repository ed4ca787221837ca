import { randomUUID } from 'node:crypto';
import { closeSync, linkSync, mkdirSync, openSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { errorCode } from '../errorCode';

/** An application that is about to end may have much to write first. */
const PATIENCE_MS = 15_000;
const IN_USE = 'in use';

/** Where the holder of a profile listens. Nobody but the profile's owner can listen or ask there. */
interface Meeting {
  /** Who is there now; null when nobody is. */
  ask(): Promise<string | null>;
  /** null when somebody else was quicker. */
  listen(): Promise<Server | null>;
  leave(): void;
}

/**
 * Keeps a profile to one application at a time; the browser's own lock lets two through that start at the same moment. It
 * is a socket that nobody but its holder can listen on, so that the system frees it however the holder ends.
 */
export class ProfileLock {
  readonly #server: Server;
  readonly #meeting: Meeting;

  private constructor(server: Server, meeting: Meeting) {
    this.#server = server;
    this.#meeting = meeting;
  }

  /**
   * null when another application keeps it, and will. That one is asked by its `onOtherStart`, which is false when it is
   * about to end.
   */
  static async take(profileDir: string, onOtherStart: () => boolean): Promise<ProfileLock | null> {
    mkdirSync(profileDir, { recursive: true, mode: 0o700 });
    const meeting = process.platform === 'win32' ? meetAtPipe(profileDir) : meetInFolder(join(profileDir, 'holder'));
    for (let waited = 0; waited <= PATIENCE_MS; waited += 100) {
      const answer = await meeting.ask();
      if (answer === IN_USE) break;
      const server = answer === null ? await meeting.listen() : null;
      if (server) {
        server.on('connection', (socket) => socket.on('error', () => {}).end(onOtherStart() ? IN_USE : ''));
        return new ProfileLock(server.unref(), meeting);
      }
      await pause(100);
    }
    meeting.leave();
    return null;
  }

  release(): void {
    this.#server.close();
    this.#meeting.leave();
  }
}

/** The system frees the name of a pipe with its holder. Nobody who can't read the profile knows it. */
function meetAtPipe(profileDir: string): Meeting {
  const file = join(profileDir, 'holder');
  const draft = `${file}.${randomUUID()}`;
  writeFileSync(draft, randomUUID());
  try {
    linkSync(draft, file);
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error;
  } finally {
    rmSync(draft);
  }
  const address = `\\\\.\\pipe\\quorvel-desktop-${readFileSync(file, 'utf8')}`;
  return { ask: () => ask(address), listen: () => listen(address), leave: () => {} };
}

/**
 * The files of sockets outlive a holder that was killed, and nobody can tell whether the one that he takes away is still
 * the dead one. So each holder listens under the next number, and the highest counts.
 */
function meetInFolder(folder: string): Meeting {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // The address of a socket may be no longer than a hundred characters. The folder is open as long as somebody listens.
  const opened = process.platform === 'linux' ? openSync(folder, 'r') : null;
  const way = opened === null ? folder : `/proc/self/fd/${opened}`;
  const numbers = () => readdirSync(folder).map(Number).filter(Number.isInteger);
  const highest = () => Math.max(0, ...numbers());
  /** It was asked in vain. A holder who is only just beginning to listen answers the second time. */
  let silent = 0;
  return {
    async ask() {
      const newest = highest();
      if (newest === 0) return null;
      const answer = await ask(`${way}/${newest}`);
      if (answer !== null || silent === newest) return answer;
      silent = newest;
      return '';
    },
    async listen() {
      const own = silent + 1;
      const server = await listen(`${way}/${own}`);
      if (highest() > own) {
        server?.close();
        return null;
      }
      for (const number of server ? numbers() : [])
        if (number < own) rmSync(join(folder, `${number}`), { force: true });
      return server;
    },
    leave: () => {
      if (opened !== null) closeSync(opened);
    },
  };
}

const listen = (address: string): Promise<Server | null> =>
  new Promise((resolve) => {
    const server = createServer();
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') return resolve(null);
      // Some disks can't hold sockets: there the browser's own lock has to do.
      console.warn('The profile could not be locked.', error);
      resolve(server);
    });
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
