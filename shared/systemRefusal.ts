// What a person reads when the system refuses something. Its own message, which names a code, is for callers and logs.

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
  EMFILE: 'Too many files are open',
  ENFILE: 'Too many files are open',
  BROKEN: 'The server has sent a broken file',
  ...Object.fromEntries(
    ['EIO', 'ENXIO', 'ENODEV', 'ESTALE', 'ENOTCONN', 'ETIMEDOUT', 'EHOSTDOWN', 'EHOSTUNREACH'].map((code) => [
      code,
      'The disk does not respond',
    ]),
  ),
};

/** Node.js refuses these itself, without a code in the message. */
const TOO_LARGE = /^(File size \(.*\) is greater than|Cannot create a string longer than) /;

/** A refusal's message as a sentence with its place; any other message as it is. */
export function plainRefusal(message: string, translate = (sentence: string) => sentence): string {
  if (TOO_LARGE.test(message)) return `${translate('This file is too large to be opened')}.`;
  const [, program] = /^spawn (.+) E[A-Z]+$/s.exec(message) ?? [];
  if (program) return `${translate('This program could not be started')}: ${program}`;
  const [, code = '', path, dest] = /^([A-Z_]+): [^']*(?:'(.*?)'(?: -> '(.*)')?)?$/s.exec(message) ?? [];
  const sentence = SENTENCES[code];
  if (!sentence) return translate(message);
  const place = refusedPlace(code, path, dest);
  return translate(sentence) + (place ? `: ${place}` : '.');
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
