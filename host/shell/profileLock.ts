import { randomBytes, randomUUID } from 'node:crypto';
import { closeSync, existsSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs';
import { link, readFile, writeFile } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { errorCode } from '../../shared/errorCode';
import { remove, replace, retryReading } from '../fs/retry';

/** An application that is about to end may have much to write first. */
const PATIENCE_MS = 15_000;
const IN_USE = 'in use';

/** Where the holder of a profile listens. Nobody but the profile's owner can listen or ask there. */
interface Meeting {
  /** The answer of the present holder; null when there is none. */
  ask(): Promise<string | null>;
  /** null when somebody else is there after all. Whoever asks gets what `answer` says. */
  listen(answer: () => string): Promise<Server | null>;
  leave(): void;
}

/**
 * Keeps a profile to one application at a time; the browser's own lock lets two through that start at the same moment. It
 * is a socket that nobody but its holder can listen on, so that the system frees it however the holder ends.
 */
export class ProfileLock {
  private readonly server: Server;
  private readonly meeting: Meeting;

  private constructor(server: Server, meeting: Meeting) {
    this.server = server;
    this.meeting = meeting;
  }

  /**
   * null when another application keeps it, and will. That one is asked by its `onOtherStart`, which is false when it is
   * about to end.
   */
  static async take(profileDir: string, onOtherStart: () => boolean): Promise<ProfileLock | null> {
    mkdirSync(profileDir, { recursive: true, mode: 0o700 });
    const meeting =
      process.platform === 'win32'
        ? meetAtPipe(await secretOf(join(profileDir, 'holder')))
        : meetInFolder(join(profileDir, 'holder'));
    let isHeld = false;
    const answer = () => (isHeld && onOtherStart() ? IN_USE : '');
    for (const end = performance.now() + PATIENCE_MS; performance.now() < end; ) {
      const present = await meeting.ask();
      if (present === IN_USE) break;
      const server = present === null ? await meeting.listen(answer) : null;
      if (server) {
        isHeld = true;
        return new ProfileLock(server.unref(), meeting);
      }
      // A random wait, so that two starts which gave way to each other don't collide again.
      await pause(50 + Math.random() * 100);
    }
    meeting.leave();
    return null;
  }

  release(): void {
    this.server.close();
    this.meeting.leave();
  }
}

/** The system frees the name of a pipe with its holder. */
function meetAtPipe(secret: string): Meeting {
  const address = `\\\\.\\pipe\\quorvel-desktop-${secret}`;
  return { ask: () => ask(address), listen: (answer) => listen(address, answer), leave: () => {} };
}

/**
 * A secret shared by all who can read this file; the first start writes it. Virus scanners hold each new file for a
 * moment.
 */
export async function secretOf(file: string): Promise<string> {
  if (!existsSync(file)) {
    const draft = `${file}.${randomUUID()}`;
    await writeFile(draft, randomUUID(), { flush: true });
    await link(draft, file).catch((error: unknown) => {
      // Not every disk has hard links.
      if (errorCode(error) !== 'EEXIST') return replace(draft, file);
    });
    // Nobody waits for this, and a leftover is harmless.
    remove(draft).catch(() => {});
  }
  return retryReading(() => readFile(file, 'utf8'));
}

/**
 * A holder that was killed leaves a stale socket file. So each start listens under a unique name, and only then asks
 * all others: of two that start at the same moment at least one meets the other, and gives way.
 */
function meetInFolder(folder: string): Meeting {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // The address of a socket may be no longer than a hundred characters. The folder is open as long as somebody listens.
  const opened = process.platform === 'linux' ? openSync(folder, 'r') : null;
  const way = opened === null ? folder : `/proc/self/fd/${opened}`;
  const askAll = async (names: readonly string[]) => {
    for (const name of names) {
      const answer = await ask(`${way}/${name}`);
      if (answer !== null) return answer;
    }
    return null;
  };
  return {
    ask: () => askAll(readdirSync(folder)),
    async listen(answer) {
      const own = randomBytes(4).toString('hex');
      const server = await listen(`${way}/${own}`, answer);
      if (!server?.listening) return server;
      const names = readdirSync(folder);
      const others = names.filter((name) => name !== own);
      // Its own file is missing when another start asked before this one listened, and removed the file as stale.
      if (!names.includes(own) || (await askAll(others)) !== null) {
        server.close();
        return null;
      }
      for (const name of others) rmSync(join(folder, name), { force: true });
      return server;
    },
    leave: () => {
      if (opened !== null) closeSync(opened);
    },
  };
}

const listen = (address: string, answer: () => string): Promise<Server | null> =>
  new Promise((resolve) => {
    const server = createServer((socket) => socket.on('error', () => {}).end(answer()));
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
    // The holder hangs, but still keeps the profile.
    socket.setTimeout(3_000, () => resolve(IN_USE));
    socket.once('error', () => resolve(null));
  });
