// What a person reads when the system refuses something. The system's code stands behind the sentence, where callers and
// logs find it.
import { errorCode } from '../shared/errorCode';

const SENTENCES: Readonly<Record<string, string>> = {
  ENOENT: 'This file or folder does not exist',
  EEXIST: 'There already is a file or folder with this name',
  EACCES: 'The system does not allow access',
  EPERM: 'The system does not allow this',
  EROFS: 'This disk can only be read',
  ENOSPC: 'The disk is full',
  EDQUOT: 'The disk space you may use is full',
  ENOTDIR: 'Part of this path is a file, not a folder',
  EISDIR: 'This is a folder, not a file',
  NOT_A_FILE: 'This is neither a file nor a folder',
  ENOTEMPTY: 'The folder is not empty',
  ENAMETOOLONG: 'This name is too long',
  EINVAL: 'The disk does not accept this name',
  EBUSY: 'Another program is using this file or folder',
  ETXTBSY: 'This program is running',
  EXDEV: 'This can not be moved to another disk',
  ELOOP: 'The links in this path lead in a circle',
  EFBIG: 'This file is too large for the disk',
  ERR_FS_FILE_TOO_LARGE: 'This file is too large to be opened',
  ERR_STRING_TOO_LONG: 'This file is too large to be opened',
  EMFILE: 'Too many files are open',
  ENFILE: 'Too many files are open',
  ...Object.fromEntries(
    ['EIO', 'ENXIO', 'ENODEV', 'ESTALE', 'ENOTCONN', 'ETIMEDOUT', 'EHOSTDOWN', 'EHOSTUNREACH'].map((code) => [
      code,
      'The disk does not respond',
    ]),
  ),
};

interface SystemError extends NodeJS.ErrnoException {
  dest?: string;
}

/** A failure of the system as an error that can be shown; any other as it is. */
export function readableError(error: unknown): unknown {
  const code = errorCode(error);
  if (!(error instanceof Error) || typeof code !== 'string') return error;
  const { syscall, path, dest }: SystemError = error;
  if (syscall === 'connect') return error;
  const sentence = syscall?.startsWith('spawn') ? 'This program could not be started' : SENTENCES[code];
  if (!sentence) return error;
  const place = refusedPlace(code, path, dest);
  return new Error(`${sentence}${place ? `: ${place}` : '.'} (${code})`, { cause: error });
}

/** Of an operation with two places, the refusals that are about the new one: something is in the way, or no room. */
const ABOUT_NEW_PLACE: ReadonlySet<string> = new Set([
  'EEXIST',
  'ENOTEMPTY',
  'EISDIR',
  'ENOTDIR',
  'ENOSPC',
  'EDQUOT',
  'EFBIG',
]);
/** Partial files, whose random names tell people nothing. */
const ON_ITS_WAY = /[/\\]\.quorvel-partial-[^/\\]*$/;

function refusedPlace(code: string, path: string | undefined, dest: string | undefined): string | undefined {
  const isNew = ABOUT_NEW_PLACE.has(code);
  const places = (isNew ? [dest, path] : [path, dest]).filter((place) => place !== undefined);
  const told = places.find((place) => isNew || !ON_ITS_WAY.test(place)) ?? places[0];
  return told?.replace(ON_ITS_WAY, '');
}

/** A failure in the form in which the system tells its own. */
export const systemError = (code: string, syscall: string, path: string): Error =>
  Object.assign(new Error(`${code}: ${syscall} '${path}'`), { code, syscall, path });
