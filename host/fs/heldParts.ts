import { randomUUID } from 'node:crypto';
import type { PageSender } from '../shell/shell';

type Part = string | Uint8Array;

interface Held {
  parts: Part[];
  stopWatching: (() => void)[];
}

/** Parts of long files on their way between a page and the disk. They go with the page. */
export class HeldParts {
  private readonly held = new Map<string, Held>();

  /** Gives the name under which they are asked for. */
  hold(parts: Part[], page: PageSender): string {
    const name = randomUUID();
    const forget = () => this.remove(name);
    this.held.set(name, { parts, stopWatching: [page.onTopNavigation(forget), page.onDestroyed(forget)] });
    return name;
  }

  append(name: string, part: Part): void {
    this.find(name).parts.push(part);
  }

  takeAll(name: string): Part[] {
    const { parts } = this.find(name);
    this.remove(name);
    return parts;
  }

  takeNext(name: string): Part {
    const { parts } = this.find(name);
    const [next] = parts.splice(0, 1);
    if (parts.length === 0) this.remove(name);
    return next as Part;
  }

  /** Fails when they are gone: without them it would be half a file. */
  private find(name: string): Held {
    const held = this.held.get(name);
    if (!held) throw new Error('A part of these contents is gone.');
    return held;
  }

  private remove(name: string): void {
    const held = this.held.get(name);
    this.held.delete(name);
    for (const stop of held?.stopWatching ?? []) stop();
  }
}
