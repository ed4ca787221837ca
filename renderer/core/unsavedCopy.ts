import type { z } from 'zod';
import { errorCode } from '../../shared/errorCode';
import type { UnsavedWork } from './ports/unsavedWork';
import { SessionStore } from './sessionStore';

const WRITE_AFTER_MS = 250;
const TRY_AGAIN_AFTER_MS = 5_000;

/** A larger message would block the page while people draw. */
const MOST_BYTES_AT_ONCE = 100_000;

type Bytes = Uint8Array | Promise<Uint8Array>;

export interface UnsavedContents {
  /** Becomes JSON. */
  index: unknown;
  /** By name. A piece never changes under its name, and so is written only once. */
  pieces: ReadonlyMap<string, () => Bytes>;
  /** The project's folder. While it is missing nobody can save, and leaving the page doesn't discard the copy. */
  folder?: string;
  /** Not discarded when the page is left without saving: the next start needs it. */
  outlivesPage?: boolean;
}

interface LeftCopy<Index> {
  index: Index;
  /** null for one that is gone for good. */
  readPiece(name: string): Promise<Uint8Array<ArrayBuffer> | null>;
}

/** An account's copies of a project lie within one place. */
const placeOfProject = (accountId: string | null, projectId: string) =>
  encodeURIComponent(JSON.stringify([accountId, projectId]));

/** For a project that is deleted: nobody can go on with what was unsaved in it. */
export async function dropUnsavedCopies(store: UnsavedWork, projectId: string): Promise<void> {
  const { accountId, otherId } = SessionStore.getState();
  await store.drop(placeOfProject(accountId, projectId));
  if (otherId !== null) await store.drop(placeOfProject(otherId, projectId));
}

interface Place {
  projectId: string;
  editor: string;
}

/** Permanent: no retry can succeed. */
export class DamagedCopyError extends Error {
  override readonly name = 'DamagedCopyError';

  constructor(cause: unknown) {
    super('The copy is damaged.', { cause });
  }
}

/** What becomes of unsaved work that can't be read: the next copy would replace it. */
export type UnreadAnswer = 'again' | 'without';

/** Reads what the last run has left; as long as it can't be read, people are asked. */
export async function readOrAsk<Left>(
  copy: { read(): Promise<Left>; setAside(): Promise<void> },
  ask: (error: unknown) => Promise<UnreadAnswer>,
): Promise<Left | null> {
  for (let answer: UnreadAnswer = 'again'; ; ) {
    try {
      if (answer === 'again') return await copy.read();
      await copy.setAside();
      return null;
    } catch (error) {
      answer = await ask(error);
    }
  }
}

/**
 * The copy of what an editor has unsaved, for the next start after a kill or a crash. It follows the work within a second
 * and is removed only when people have answered what becomes of the work: never because a screen goes.
 */
export class UnsavedCopy {
  private readonly work: string;
  /** Under the account's other id, where the copy may lie until there is a newer one. */
  private earlierWork: string | null;
  private written: ReadonlySet<string> = new Set();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private last: Promise<void> = Promise.resolve();
  /** Grows with each answer: contents that were taken before it are stale, and not written. */
  private answers = 0;

  constructor(
    private readonly store: UnsavedWork,
    { projectId, editor }: Place,
    /** What is unsaved now; null once nothing is any more. */
    private readonly take: () => UnsavedContents | null,
  ) {
    const { accountId, otherId } = SessionStore.getState();
    const workOf = (id: string | null) => `${placeOfProject(id, projectId)}/${encodeURIComponent(editor)}`;
    this.work = workOf(accountId);
    this.earlierWork = otherId === null ? null : workOf(otherId);
  }

  /** What an earlier run has left. Rejects when it can't be read: nobody may begin another copy in its place. */
  async read<Index>(schema: z.ZodType<Index>): Promise<LeftCopy<Index> | null> {
    await this.last;
    const left = await this.readAt(this.work, schema);
    return left ?? (this.earlierWork === null ? null : await this.readAt(this.earlierWork, schema));
  }

  /** For people who go on without a copy that can't be read. */
  async setAside(): Promise<void> {
    await this.last;
    await this.store.setAside(this.work);
    if (this.earlierWork !== null) await this.store.setAside(this.earlierWork);
  }

  private async readAt<Index>(work: string, schema: z.ZodType<Index>): Promise<LeftCopy<Index> | null> {
    const text = await this.store.read(work);
    if (text === null) return null;
    const readPiece = (name: string) =>
      this.store.readPiece(work, name).catch((error: unknown) => {
        if (errorCode(error) === 'ENOENT') return null;
        throw error;
      });
    try {
      return { index: schema.parse(JSON.parse(text)), readPiece };
    } catch (cause) {
      throw new DamagedCopyError(cause);
    }
  }

  /** There is something new to keep. */
  changed(): void {
    this.timer ??= setTimeout(() => this.writeSoon(), WRITE_AFTER_MS);
  }

  /** Writes a debounced change at once: the screen or the page is about to go. */
  flush(): Promise<void> {
    if (this.timer !== undefined) this.writeSoon();
    return this.last;
  }

  /** For what has to be on the disk before anything else happens: fails when it can't be written. */
  write(): Promise<void> {
    this.stopWaiting();
    const writing = this.last.then(() => this.writeLatest());
    this.last = writing.catch(() => {});
    return writing;
  }

  /** People have saved, discarded or replaced it. */
  drop(): Promise<void> {
    this.stopWaiting();
    this.answers += 1;
    this.written = new Set();
    return this.next(() => this.dropAll());
  }

  private async dropAll(): Promise<void> {
    await this.store.drop(this.work);
    await this.dropEarlier();
  }

  private async dropEarlier(): Promise<void> {
    if (this.earlierWork !== null) await this.store.drop(this.earlierWork);
    this.earlierWork = null;
  }

  private writeSoon(): void {
    this.stopWaiting();
    const { answers } = this;
    void this.next(async () => {
      if (answers === this.answers) await this.writeLatest();
    });
  }

  private async writeLatest(): Promise<void> {
    const { answers } = this;
    // As late as possible: the work may have gone on since.
    const contents = this.take();
    if (!contents) {
      this.written = new Set();
      return this.dropAll();
    }
    const { index, pieces: all, ...fate } = contents;
    const keep = (copy: Parameters<UnsavedWork['keep']>[1]) => this.store.keep(this.work, { ...copy, ...fate });
    const names = [...all.keys()];
    const reading = [...all]
      .filter(([name]) => !this.written.has(name))
      .map(async ([name, read]) => ({ name, bytes: await read() }));
    // A failure counts when the piece's turn comes: until then it must not be an unhandled rejection.
    for (const piece of reading) piece.catch(() => {});
    let pieces: { name: string; bytes: Uint8Array }[] = [];
    let size = 0;
    for (const next of reading) {
      const piece = await next;
      if (answers !== this.answers) return;
      pieces.push(piece);
      size += piece.bytes.length;
      if (size < MOST_BYTES_AT_ONCE) continue;
      await keep({ pieces });
      pieces = [];
      size = 0;
    }
    if (answers !== this.answers) return;
    await keep({ index: JSON.stringify(index), pieces, uses: names });
    if (answers === this.answers) this.written = new Set(names);
    await this.dropEarlier();
  }

  private next(run: () => Promise<void>): Promise<void> {
    this.last = this.last.then(run).catch((error: unknown) => {
      console.warn('Could not keep a copy of unsaved work.', error);
      this.timer ??= setTimeout(() => this.writeSoon(), TRY_AGAIN_AFTER_MS);
    });
    return this.last;
  }

  private stopWaiting(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
