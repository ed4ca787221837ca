import type { PageSender } from '../shell/shell';

interface Held<Part> {
  parts: Part[];
  stopWatching: () => void;
}

/**
 * Parts of long contents on their way between a page and the disk, by the name of the whole. They are kept until the
 * document is gone: while the next one loads, it may still send the rest, which alone would be half a file.
 */
export class HeldParts<Part> {
  private readonly held = new Map<string, Held<Part>>();

  add(name: string, parts: readonly Part[], page: PageSender): void {
    let held = this.held.get(name);
    if (!held) {
      held = { parts: [], stopWatching: page.onDocumentGone(() => this.remove(name)) };
      this.held.set(name, held);
    }
    held.parts.push(...parts);
  }

  takeAll(name: string): Part[] {
    const { parts } = this.find(name);
    this.remove(name);
    return parts;
  }

  takeNext(name: string): { part: Part; isLast: boolean } {
    const { parts } = this.find(name);
    const [part] = parts.splice(0, 1);
    const isLast = parts.length === 0;
    if (isLast) this.remove(name);
    return { part: part as Part, isLast };
  }

  /** Fails when the parts are gone: the rest alone would be half a file. */
  private find(name: string): Held<Part> {
    const held = this.held.get(name);
    if (!held) throw new Error('A part of these contents is gone.');
    return held;
  }

  private remove(name: string): void {
    this.held.get(name)?.stopWatching();
    this.held.delete(name);
  }
}
