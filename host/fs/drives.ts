// Which drive a path lies on. It is read from the system's own list: to ask the file system would mean to ask the drive,
// and one on the network may never answer.
import { fstatSync, lstatSync, readFileSync, realpathSync, type Stats } from 'node:fs';
import { type FileHandle, lstat, realpath } from 'node:fs/promises';
import path from 'node:path';
import { errorCode } from '../../shared/errorCode';
import { systemError } from '../systemErrors';

interface Drive {
  mountPoint: string;
  /** A local drive answers at once, or fails at once when it is gone. */
  isLocal: boolean;
}

const LOCAL_SYSTEMS = new Set(
  'ext2 ext3 ext4 btrfs xfs zfs f2fs tmpfs overlay vfat exfat ntfs ntfs3 hfsplus squashfs iso9660'.split(' '),
);
/** How long the list of drives is cached. */
const LIST_AGE_MS = 1_000;
const SMALL_BYTES = 65_536;

let mounts = new Map<string, boolean>();
let readAt = Number.NEGATIVE_INFINITY;

export function driveOf(target: string): Drive {
  const { root } = path.parse(target);
  if (process.platform === 'darwin') {
    const [volume] = /^\/(Volumes|Network)\/[^/]+/.exec(target) ?? [];
    return { mountPoint: volume ?? root, isLocal: volume === undefined };
  }
  if (process.platform !== 'linux') {
    const mountPoint = root.toLowerCase();
    return { mountPoint, isLocal: mountPoint === `${process.env.SystemDrive?.toLowerCase()}\\` };
  }
  const now = performance.now();
  if (now - readAt > LIST_AGE_MS) {
    mounts = new Map(readFileSync('/proc/self/mounts', 'utf8').split('\n').map(readMount));
    readAt = now;
  }
  let folder = target;
  while (folder !== root && !mounts.has(folder)) folder = path.dirname(folder);
  return { mountPoint: folder, isLocal: mounts.get(folder) ?? false };
}

// Local drives are read synchronously, which is several times as fast.

export async function realPathOf(target: string): Promise<string> {
  try {
    return driveOf(target).isLocal ? realpathSync.native(target) : await realpath(target);
  } catch (error) {
    return ownRealPath(target, error);
  }
}

export function realPathSync(target: string): string {
  try {
    return realpathSync.native(target);
  } catch (error) {
    return ownRealPath(target, error);
  }
}

/** On some virtual drives Windows can't resolve a path. Node.js then follows the links itself. */
function ownRealPath(target: string, failure: unknown): string {
  if (errorCode(failure) !== 'EISDIR') throw failure;
  return realpathSync(target);
}

/** The status of a link itself, not of its target. */
export const statusOf = async (target: string): Promise<Stats> =>
  driveOf(target).isLocal ? lstatSync(target) : lstat(target);

/** The contents of an opened file. Large ones are read asynchronously: they would hold up the host. */
export async function contentsOf(file: FileHandle, target: string): Promise<Buffer<ArrayBuffer>> {
  const { isLocal } = driveOf(target);
  const status = isLocal ? fstatSync(file.fd) : await file.stat();
  assertFile(status, target);
  return isLocal && status.size < SMALL_BYTES ? readFileSync(file.fd) : file.readFile();
}

/** Opening a pipe or a device can block for ever. */
export function assertFile(present: Stats, path: string): void {
  if (!present.isFile()) throw systemError(present.isDirectory() ? 'EISDIR' : 'NOT_A_FILE', 'open', path);
}

/** `<device> <folder> <file system> …`; blanks and the like are escaped as `\040`. */
function readMount(line: string): [mountPoint: string, isLocal: boolean] {
  const [, folder = '', system = ''] = line.split(' ');
  const character = (_: string, code: string) => String.fromCharCode(Number.parseInt(code, 8));
  return [folder.replace(/\\([0-7]{3})/g, character), LOCAL_SYSTEMS.has(system)];
}
