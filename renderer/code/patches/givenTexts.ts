import { z } from 'zod';
import type { UnsavedWork } from '../../core/ports/unsavedWork';
import { UnsavedCopy } from '../../core/unsavedCopy';
import { BYTE_ORDER_MARK, splitLines } from '../texts/textLines';
import { applyUnifiedPatches, type PatchedFile, type ProposedChange } from './applyUnifiedPatches';
import { parseUnifiedDiff } from './parseUnifiedDiff';
import { patchTarget } from './patchPaths';

const KeptText = z.object({ path: z.string(), at: z.number(), piece: z.string() });

interface GivenText extends z.infer<typeof KeptText> {
  text: string;
}

/** Enough for many questions about a large game. The oldest texts go first. */
const MOST_CHARACTERS = 5_000_000;

/**
 * The texts of a code folder that its agent has been given. Each change is made for one of them, also when its file has gone
 * on since, and when the application was closed before the answer.
 */
export class GivenTexts {
  /** The latest last. */
  private readonly texts: GivenText[] = [];
  private reading: Promise<void> | undefined;
  private readonly copy: UnsavedCopy;

  constructor(store: UnsavedWork, place: { projectId: string; editor: string }) {
    this.copy = new UnsavedCopy(store, place, () => ({
      index: this.texts.map(({ path, at, piece }) => ({ path, at, piece })),
      pieces: new Map(this.texts.map(({ piece, text }) => [piece, () => new TextEncoder().encode(text)])),
      outlivesPage: true,
    }));
  }

  add(path: string, text: string, at = Date.now()): void {
    // A scene with all its meshes in it would push out the others.
    if (text.length > MOST_CHARACTERS / 2) return;
    if (this.texts.findLast((given) => given.path === path)?.text === text) return;
    this.texts.push({ path, at, piece: crypto.randomUUID(), text });
    this.texts.sort((one, other) => one.at - other.at);
    let size = this.texts.reduce((sum, given) => sum + given.text.length, 0);
    while (size > MOST_CHARACTERS) size -= this.texts.shift()?.text.length ?? size;
    void this.read().then(() => this.copy.changed());
  }

  /** The changes with the texts that they were made for, as far as these are known. */
  async withBases(changes: readonly ProposedChange[], proposedAt: number): Promise<ProposedChange[]> {
    await this.read();
    const texts = this.texts.filter(({ at }) => at <= proposedAt).map(({ path, text }) => ({ path, text }));
    return changes.map((change) => {
      const path = patchTarget(change.path);
      const fitting = texts.filter((given) => given.path === path && madeOf(change, given.text));
      const base = (fitting.findLast(({ text }) => isInPlace(change, text)) ?? fitting.at(-1))?.text;
      const made = madeOf(change, base)?.content;
      // The next change builds on this one.
      if (made !== undefined) texts.push({ path, text: made });
      return base === undefined ? change : { ...change, base };
    });
  }

  /** The agent goes on from what it has made itself, without asking for it again. */
  addMade(changes: readonly ProposedChange[], proposedAt: number): void {
    for (const change of changes) {
      const made = madeOf(change, change.base)?.content;
      if (made !== undefined) this.add(patchTarget(change.path), made, proposedAt);
    }
  }

  /** What the last run has left comes first. Without it changes are placed by the lines around them. */
  private read(): Promise<void> {
    this.reading ??= this.readLeft().catch((error: unknown) =>
      console.warn('Nobody knows any more what the agent was given.', error),
    );
    return this.reading;
  }

  private async readLeft(): Promise<void> {
    const left = await this.copy.read(z.array(KeptText));
    if (!left) return;
    const texts = left.index.map(async (kept) => {
      const bytes = await left.readPiece(kept.piece);
      return bytes ? { ...kept, text: new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes) } : [];
    });
    this.texts.unshift(...(await Promise.all(texts)).flat());
  }
}

/** null where the change doesn't fit; without a text there is no file. */
function madeOf(change: ProposedChange, text: string | undefined): PatchedFile | null {
  try {
    return applyUnifiedPatches([change], text === undefined ? [] : [{ path: change.path, content: text }])[0] ?? null;
  } catch {
    return null;
  }
}

/** Whether all lines stand where the diff says; what it has no line below stands at the end. */
function isInPlace(change: ProposedChange, text: string): boolean {
  const lines = splitLines(text.replace(BYTE_ORDER_MARK, ''));
  return parseUnifiedDiff(change).hunks.every(({ oldStart, lines: body }) => {
    const old = body.flatMap((line) => (line.startsWith('+') ? [] : line.slice(1)));
    const start = Math.max(0, oldStart - 1);
    const isAtEnd = start + old.length === lines.length;
    return old.every((line, at) => line === lines[start + at]) && (isAtEnd || body.at(-1)?.startsWith(' ') === true);
  });
}
