// Crash recovery: copies of unsaved work, in the application's own folder. They outlive a kill, a power cut and a crash
// of the page. Only people's answers remove them.
import { createHash, randomUUID } from 'node:crypto';
import { access, mkdir, open, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { UnsavedWorkOps } from '../../shared/bridge';
import { errorCode } from '../../shared/errorCode';
import { isRecord, type OpHandlers, textArg } from '../ops';
import type { PageSender } from '../shell/shell';
import { remove, replace } from './retry';

const INDEX = 'index.json';
const nameOf = (text: string): string => createHash('sha256').update(text).digest('hex').slice(0, 40);
/** The folder's name for a place of work. What lies within a place ("project/editor") begins with the place's own name. */
const placeOf = (work: unknown): string => textArg(work).split('/').map(nameOf).join('-');

export class UnsavedCopies {
  private readonly folder: () => string;
  /** The last operation on each place of work, after which the next one runs. */
  private readonly last = new Map<string, Promise<unknown>>();
  /** What each page works on, and has a copy of, with the folder that it belongs to. */
  private readonly open = new Map<PageSender, Map<string, unknown>>();
  /** Discarded with their page: its late writes are ignored until the work is read again. */
  private readonly givenUp = new Set<string>();
  /** Pieces that no index needs yet. */
  private readonly loose = new Map<string, string[]>();

  constructor(folder: () => string) {
    this.folder = folder;
  }

  readonly ops: OpHandlers<UnsavedWorkOps> = {
    keepUnsavedWork: async (args, page) => {
      const work = placeOf(args.work);
      if (this.givenUp.has(work)) return { kept: true };
      if (args.outlivesPage === true) this.open.get(page)?.delete(work);
      else this.openedBy(page).set(work, args.folder);
      return this.inTurn(work, async () => {
        const folder = join(this.folder(), work);
        const loose = this.loose.get(work) ?? [];
        this.loose.set(work, loose);
        try {
          await mkdir(folder, { recursive: true });
          const pieces = Array.isArray(args.pieces) ? args.pieces.filter(isRecord) : [];
          const writing = pieces.map(async ({ name, bytes }) => {
            if (!(bytes instanceof Uint8Array)) throw new Error('keepUnsavedWork requires byte arrays.');
            const path = join(folder, nameOf(textArg(name)));
            loose.push(path);
            await writeWhole(path, bytes);
          });
          await Promise.allSettled(writing);
          await Promise.all(writing);
          if (args.index === undefined) return { kept: true } as const;
          await writeWhole(join(folder, INDEX), textArg(args.index));
          this.loose.delete(work);
        } catch (error) {
          // A copy that doesn't fit would keep the disk full, also for a smaller one.
          this.loose.delete(work);
          await Promise.all(loose.map(remove));
          throw error;
        }
        const used = new Set([
          INDEX,
          ...(Array.isArray(args.uses) ? args.uses : []).map((name) => nameOf(textArg(name))),
        ]);
        const unused = (await readdir(folder)).filter((name) => !used.has(name));
        await Promise.all(unused.map((name) => remove(join(folder, name))));
        return { kept: true } as const;
      });
    },
    // Reading isn't working on it yet: people may turn away before they see what was left.
    readUnsavedWork: (args) => {
      const work = placeOf(args.work);
      this.givenUp.delete(work);
      return this.inTurn(work, async () => {
        const index = await readFile(join(this.folder(), work, INDEX), 'utf8').catch((error: unknown) => {
          if (errorCode(error) === 'ENOENT') return null;
          throw error;
        });
        return { index };
      });
    },
    readUnsavedPiece: ({ work, name }) =>
      this.inTurn(placeOf(work), async () => ({
        bytes: await readFile(join(this.folder(), placeOf(work), nameOf(textArg(name)))),
      })),
    setUnsavedWorkAside: (args) => {
      const work = placeOf(args.work);
      return this.inTurn(work, async () => {
        // Under this name it is removed with its project, but not by the next copy of the same editor.
        const aside = join(this.folder(), `${work}.aside-${Date.now()}`);
        await replace(join(this.folder(), work), aside).catch((error: unknown) => {
          if (errorCode(error) !== 'ENOENT') throw error;
        });
        return { setAside: true } as const;
      });
    },
    dropUnsavedWork: async (args, page) => {
      const place = placeOf(args.work);
      this.open.get(page)?.delete(place);
      await this.drop(place);
      const kept = await readdir(this.folder()).catch(() => []);
      await Promise.all(kept.filter((work) => work.startsWith(`${place}-`)).map((work) => this.drop(work)));
      return { dropped: true };
    },
  };

  /** Waits until every copy is on the disk. */
  async finish(): Promise<void> {
    await Promise.allSettled(this.last.values());
  }

  /** The places of work open in a page. Their copies are discarded when the person leaves the page without saving. */
  private openedBy(page: PageSender): Map<string, unknown> {
    const known = this.open.get(page);
    if (known) return known;
    const open = new Map<string, unknown>();
    this.open.set(page, open);
    page.onUnloadConfirmed(() => {
      for (const [work, folder] of open) {
        this.givenUp.add(work);
        this.drop(work, folder).catch(console.error);
      }
    });
    page.onTopNavigation(() => open.clear());
    page.onDestroyed(() => this.open.delete(page));
    return open;
  }

  /** Removes a copy, unless the project's folder is missing, as with an unplugged drive: nobody could save the work then. */
  private drop(work: string, folder?: unknown): Promise<void> {
    return this.inTurn(work, async () => {
      if (typeof folder === 'string' && (await isMissing(folder))) return;
      // The index goes first: what is left without it doesn't count as a copy.
      await remove(join(this.folder(), work, INDEX));
      await remove(join(this.folder(), work));
    });
  }

  private inTurn<T>(work: string, run: () => Promise<T>): Promise<T> {
    const before = this.last.get(work) ?? Promise.resolve();
    const now = before.catch(() => {}).then(run);
    this.last.set(work, now);
    const forget = () => {
      if (this.last.get(work) === now) this.last.delete(work);
    };
    now.then(forget, forget);
    return now;
  }
}

const isMissing = (folder: string): Promise<boolean> =>
  access(folder).then(
    () => false,
    () => true,
  );

/** An atomic write: the file is whole or absent, also after a power cut. */
async function writeWhole(path: string, contents: string | Uint8Array): Promise<void> {
  const partial = `${path}.${randomUUID()}`;
  try {
    const file = await open(partial, 'wx');
    try {
      await file.writeFile(contents);
      await file.sync();
    } finally {
      await file.close();
    }
    await replace(partial, path);
  } catch (error) {
    await remove(partial);
    throw error;
  }
}
