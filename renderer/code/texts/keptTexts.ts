import { z } from 'zod';
import type { UnsavedWork } from '../../core/ports/unsavedWork';
import { type UnsavedContents, UnsavedCopy } from '../../core/unsavedCopy';
import { codeFilePath, isAbsoluteCodeRoot, relativeCodePath } from '../model/codePaths';
import { isFileDirty, type OpenFile } from '../model/openFile';
import type { OpenText } from './openText';
import { replacementBetween } from './textEdit';

type Place = ConstructorParameters<typeof UnsavedCopy>[1];

/** A text is kept as what its file held, and the one stretch in which it differs from that. */
const KeptText = z.object({
  /** From the code folder, with "/": the folder may have moved since. What lies outside of it has its whole path. */
  id: z.string(),
  name: z.string(),
  saved: z.string(),
  edit: z.object({ start: z.number(), end: z.number(), text: z.string() }),
});

type LeftText = Pick<OpenFile, 'id' | 'name' | 'content' | 'savedContent'>;

interface LeftTexts {
  texts: LeftText[];
  /** Whether those are all: one whose file's text is gone can't be put together again. */
  isWhole: boolean;
}

/** Keeps unsaved texts for the next start, and knows those that the last one left behind. */
export class KeptTexts {
  private readonly copy: UnsavedCopy;
  private readonly rootPath: string;
  private readonly contents: () => UnsavedContents | null;
  /** Every text that a file held has a name of its own. */
  private readonly names = new Map<OpenText, { savedContent: string; name: string }>();
  private isFollowing = false;
  /** What stays in the copy, whatever becomes of the texts. */
  private left: UnsavedContents | null = null;

  constructor(store: UnsavedWork, place: Place, rootPath: string, texts: () => readonly OpenText[]) {
    this.rootPath = rootPath;
    this.contents = () => this.left ?? this.contentsOf(texts().filter(isFileDirty));
    this.copy = new UnsavedCopy(store, place, this.contents);
  }

  /** Rejects when they can't be read: until they are, or are set aside, nothing may be kept in their place. */
  async read(): Promise<LeftTexts> {
    const left = await this.copy.read(z.array(KeptText));
    if (!left) return { texts: [], isWhole: true };
    const read = left.index.map(async ({ id, name, saved, edit }): Promise<LeftText | null> => {
      const piece = await left.readPiece(saved);
      if (!piece) return null;
      const savedContent = new TextDecoder('utf-8', { ignoreBOM: true }).decode(piece);
      const content = savedContent.slice(0, edit.start) + edit.text + savedContent.slice(edit.end);
      const hasWholePath = !isAbsoluteCodeRoot(this.rootPath) || isAbsoluteCodeRoot(id);
      return { id: hasWholePath ? id : codeFilePath(this.rootPath, id), name, content, savedContent };
    });
    const texts = (await Promise.all(read)).filter((text) => text !== null);
    return { texts, isWhole: texts.length === read.length };
  }

  setAside(): Promise<void> {
    return this.copy.setAside();
  }

  /** What was left is open again: from now on the copy follows the texts. */
  follow(): void {
    this.isFollowing = true;
    this.left = null;
    this.changed();
  }

  /** Keeps what is unsaved now until it follows again, in this run or in a later one. */
  leave(): void {
    const contents = this.contents();
    this.left = contents && { ...contents, outlivesPage: true };
    this.changed();
  }

  changed(): void {
    if (this.isFollowing) this.copy.changed();
  }

  private contentsOf(unsaved: readonly OpenText[]): UnsavedContents | null {
    for (const text of this.names.keys()) if (!unsaved.includes(text)) this.names.delete(text);
    if (unsaved.length === 0) return null;
    const pieces = new Map<string, () => Uint8Array>();
    const index = unsaved.map((text): z.infer<typeof KeptText> => {
      const { id, name, content, savedContent } = text;
      const saved = this.nameOf(text);
      pieces.set(saved, () => new TextEncoder().encode(savedContent));
      return {
        id: relativeCodePath(this.rootPath, id) ?? id,
        name,
        saved,
        edit: replacementBetween(savedContent, content),
      };
    });
    return { index, pieces, folder: this.rootPath };
  }

  private nameOf(text: OpenText): string {
    const { savedContent } = text;
    const known = this.names.get(text);
    if (known?.savedContent === savedContent) return known.name;
    const name = crypto.randomUUID();
    this.names.set(text, { savedContent, name });
    return name;
  }
}
