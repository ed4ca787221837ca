import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { start } from './run';

// Addresses and paths travel in argument lists: no shell ever reads them.

export function openExternal(url: string): Promise<void> {
  // Normalised, it begins with its scheme and can't be taken for an option.
  const address = new URL(url).href;
  if (process.platform === 'win32') return start('rundll32.exe', ['url.dll,FileProtocolHandler', address]);
  return open(address);
}

/** Takes a path: Windows finds no file by a URL with other than ASCII letters. */
export const openFile = (path: string): Promise<void> =>
  process.platform === 'win32' ? start('explorer.exe', [path]) : open(path);

const open = (target: string) => start(process.platform === 'darwin' ? 'open' : 'xdg-open', [target]);

export function revealItem(path: string): Promise<void> {
  if (process.platform === 'darwin') return start('open', ['-R', path]);
  // The file manager reads its own command line; nothing on a Windows disk has quotes in its name.
  if (process.platform === 'win32')
    return start('explorer.exe', [`/select,"${path.replaceAll('"', '')}"`], { verbatim: true });
  const address = pathToFileURL(path).href.replaceAll(',', '%2C');
  return start('dbus-send', [
    '--session',
    '--print-reply',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${address}`,
    'string:',
  ]).catch(() => start('xdg-open', [dirname(path)]));
}
