import { resolveAddress } from '../../../core/routes/appAddress';

/** Turns what people, servers and records call things into names that files and folders can have. */

export const METADATA_FOLDER = '.quorvel';
export const LEGACY_PROJECT_FILE = 'quorvel.project.json';
const RESERVED_FOLDER_NAMES: ReadonlySet<string> = new Set([METADATA_FOLDER, LEGACY_PROJECT_FILE]);

/** Windows keeps these names for devices, with any ending, and makes neither a folder nor a file of them. */
const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** Everywhere, since projects move between computers. */
const unlessDevice = (name: string): string => name.replace(DEVICE_NAME, '$1_');

/**
 * Cuts a name that disks can't hold: most take 255 bytes, 85 letters of Korean, and channels on the server may be
 * called by whole sentences. The cut leaves room for a number, so that the name isn't cut again.
 */
function shortened(name: string, extension = ''): string {
  const lettersIn = (bytes: number) => new TextEncoder().encodeInto(name, new Uint8Array(bytes)).read;
  return lettersIn(250) === name.length ? name : name.slice(0, lettersIn(240 - extension.length)) + extension;
}

export function safeFolderName(name: string, fallback = 'untitled'): string {
  const printable = name
    .trim()
    // biome-ignore lint/suspicious/noControlCharactersInRegex: folders can't hold them.
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '');
  const safe = shortened(printable)
    .replace(/[. ]+$/, '')
    .trim();
  return safe === '' || RESERVED_FOLDER_NAMES.has(safe.toLowerCase()) ? fallback : unlessDevice(safe);
}

export function safeFileName(name: string, fallback = 'untitled'): string {
  return singleName(name.replace(/[<>:"|?*#]/g, '_'), fallback);
}

/** A single name: without separators, it can't lead into another folder. */
function singleName(name: string, fallback = 'untitled'): string {
  const whole = name.replace(/[/\\]/g, '_').trim();
  const single = shortened(whole, /\.\w{1,9}$/.exec(whole)?.[0]);
  return ['', '.', '..'].includes(single) ? fallback : unlessDevice(single);
}

/** A name that every system accepts, for files that move between them. */
export function portableName(name: string, fallback = 'untitled'): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: Windows makes no file with them.
  const accepted = singleName(name, fallback).replace(/[<>:"|?*\u0000-\u001f]/g, '_');
  return accepted.replace(/[. ]+$/, '') || fallback;
}

/** The name of a record's file or folder. Ids may come from elsewhere; those made here stay as they are. */
export function encodedName(id: string): string {
  return id === '.' || id === '..' ? id.replaceAll('.', '%2E') : encodeURIComponent(id);
}

/** The reverse of `encodedName`. A name that wasn't encoded stands for itself. */
export function decodedName(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** A dot at the start begins no extension. */
export function splitFileExtension(fileName: string): { base: string; extension: string } {
  const dot = fileName.lastIndexOf('.');
  if (dot <= 0) return { base: fileName, extension: '' };
  return { base: fileName.slice(0, dot), extension: fileName.slice(dot) };
}

/** The time on this computer's clock, as "2026-06-18_23-20-00". */
function resultTimestamp(time: string | number): string {
  const date = new Date(time);
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())];
  return `${day.join('-')}_${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join('-')}`;
}

/** The file name of a generation's result; with an index for one of several. */
export function resultFileName(prefix: string, time: string | number, extension: string, index?: number): string {
  const position = index === undefined ? '' : `_${index + 1}`;
  return safeFileName(`${prefix}_${resultTimestamp(time)}${position}`, 'result') + extension;
}

const urlPath = (address: string) => resolveAddress(address)?.pathname ?? '';

/** In lower case, with its dot; empty when there is none. */
export function extensionFromUrl(address: string): string {
  return /\.[a-z0-9]+$/i.exec(urlPath(address))?.[0].toLowerCase() ?? '';
}

export function fileNameFromUrl(address: string, fallback: string): string {
  const [encoded = ''] = urlPath(address).split('/').slice(-1);
  try {
    return singleName(decodeURIComponent(encoded), fallback);
  } catch {
    return fallback;
  }
}

export function slugify(text: string, fallback = ''): string {
  return (
    text
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || fallback
  );
}
