import type { PageSender } from '../shell/shell';

type Part = string | Uint8Array;

interface Sent {
  parts: Part[];
  stopWatching: (() => void)[];
}

/** The first parts of long files, until the write comes that names them, or their page goes. */
export class PartsAhead {
  private readonly sent = new Map<string, Sent>();

  add(name: string, part: unknown, page: PageSender): void {
    if (typeof part !== 'string' && !(part instanceof Uint8Array)) throw new Error('sendAhead requires contents.');
    let sent = this.sent.get(name);
    if (!sent) {
      const forget = () => void this.remove(name);
      sent = { parts: [], stopWatching: [page.onTopNavigation(forget), page.onDestroyed(forget)] };
      this.sent.set(name, sent);
    }
    sent.parts.push(part);
  }

  /** Fails when they are gone: what is left would be half a file. */
  take(name: string): Part[] {
    const sent = this.remove(name);
    if (!sent) throw new Error('The beginning of these contents is gone.');
    return sent.parts;
  }

  private remove(name: string): Sent | undefined {
    const sent = this.sent.get(name);
    this.sent.delete(name);
    for (const stop of sent?.stopWatching ?? []) stop();
    return sent;
  }
}
