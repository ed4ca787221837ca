import { appendFile, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Shell } from './shell';

type Desktop = Pick<Shell, 'pickFolder' | 'openExternal' | 'revealItem'>;

/**
 * The desktop as a test wants it: folder dialogs answer from the list in `pick-folder.json` (null is a cancelled one),
 * and what would be opened is written down, a line each, in `opened.log` and `revealed.log`.
 */
export function controlledDesktop(folder: string): Desktop {
  const answers = join(folder, 'pick-folder.json');
  return {
    pickFolder: async () => {
      const [next, ...rest] = JSON.parse(await readFile(answers, 'utf8')) as Array<string | null>;
      if (next === undefined) throw new Error(`No answer is left in ${answers}`);
      await writeFile(answers, JSON.stringify(rest));
      return next;
    },
    openExternal: (url) => appendFile(join(folder, 'opened.log'), `${url}\n`),
    revealItem: (path) => appendFile(join(folder, 'revealed.log'), `${path}\n`),
  };
}
