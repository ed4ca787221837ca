// Autosave of an editor without a host: a copy of the open animation in IndexedDB. There is one draft; each replaces
// the last.
import { type IDBPDatabase, openDB } from 'idb';
import { TaskChains } from '../../projects/model/files/taskChains';
import type { LoadedSprite } from '../document/loadedSprite';
import type { SpriteProject } from '../document/spriteProject';
import { decodeBitmaps, encodeBitmaps } from './framePictures';
import { parseStoredProject } from './storedProject';

const STORE = 'drafts';
const DOCUMENT = 'draft:doc';
const FRAME = 'draft:frame:';

const chains = new TaskChains();

/** Opened for one use, so that no connection stands in the way of a later version. */
async function withDrafts<T>(use: (drafts: IDBPDatabase) => Promise<T>): Promise<T> {
  const drafts = await openDB('quorvel-sprite', 1, { upgrade: (database) => void database.createObjectStore(STORE) });
  try {
    return await use(drafts);
  } finally {
    drafts.close();
  }
}

const allFrames = () => IDBKeyRange.bound(FRAME, `${FRAME}\uffff`);

/** Whether all of it was written; if not, the last draft stays. Never fails. */
export async function saveDraft(project: SpriteProject): Promise<boolean> {
  // Encodes before its turn in the queue: the pixels go on changing.
  const encoding = encodeBitmaps(project);
  encoding.catch(() => {}); // Awaited below: no unhandled rejection.
  try {
    await chains.run(STORE, async () => {
      const pictures = await encoding;
      await withDrafts((drafts) => writeDraft(drafts, project, pictures));
    });
    return true;
  } catch (error) {
    console.warn('[quorvel] autosave failed:', error);
    return false;
  }
}

async function writeDraft(drafts: IDBPDatabase, project: SpriteProject, pictures: ReadonlyMap<string, Blob>) {
  const transaction = drafts.transaction(STORE, 'readwrite');
  await Promise.all([
    transaction.store.put(JSON.stringify(project), DOCUMENT),
    transaction.store.delete(allFrames()),
    ...[...pictures].map(([id, picture]) => transaction.store.put(picture, FRAME + id)),
    transaction.done,
  ]);
}

export async function restoreDraft(): Promise<LoadedSprite | null> {
  const stored = await withDrafts(async (drafts) => {
    const { store } = drafts.transaction(STORE);
    return Promise.all([store.get(DOCUMENT), store.getAllKeys(allFrames()), store.getAll(allFrames())]);
  });
  const [document, keys, pictures]: [string | undefined, IDBValidKey[], Blob[]] = stored;
  if (document === undefined || JSON.parse(document).schemaVersion !== 1) return null;
  const project = parseStoredProject(document);
  const byFrame = new Map(pictures.map((picture, at) => [String(keys[at]).slice(FRAME.length), picture]));
  return { project, bitmaps: await decodeBitmaps(project, byFrame) };
}

export async function clearDraft(): Promise<void> {
  await chains.run(STORE, () =>
    withDrafts(async (drafts) => {
      const transaction = drafts.transaction(STORE, 'readwrite');
      await Promise.all([transaction.store.delete(DOCUMENT), transaction.store.delete(allFrames()), transaction.done]);
    }),
  );
}
