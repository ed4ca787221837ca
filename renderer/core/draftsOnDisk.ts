import { z } from 'zod';
import { presentAccountId, SessionStore } from './sessionStore';

const WRITE_AFTER_MS = 300;
/** Of each account. */
const MOST_STORED = 30;

/**
 * What people have written somewhere and not used yet, for when the page or the application is closed meanwhile. Each
 * account has its own, by the place that it was written in.
 */
export class DraftsOnDisk<Draft> {
  /** By account, then by place. */
  private readonly all;
  /** null for what was used. */
  private readonly changed = new Map<string, Draft | null>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly storageKey: string,
    draft: z.ZodType<Draft>,
  ) {
    this.all = z.record(z.string(), z.record(z.string(), draft));
    SessionStore.subscribe((next, previous) => {
      if (next.accountId !== previous.accountId) this.write(previous.accountId);
    });
    globalThis.addEventListener?.('pagehide', () => this.write());
  }

  find(place: string): Draft | null {
    const changed = this.changed.get(place);
    if (changed !== undefined) return changed;
    return this.read()[SessionStore.getState().accountId ?? '']?.[place] ?? null;
  }

  /** null takes it away. */
  keep(place: string, draft: Draft | null): void {
    // The latest ones stand last.
    this.changed.delete(place);
    this.changed.set(place, draft);
    this.timer ??= setTimeout(() => this.write(), WRITE_AFTER_MS);
  }

  /** Writes at once, where the next reader must not find a stale draft. */
  write(accountId = SessionStore.getState().accountId): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.changed.size === 0) return;
    const owner = accountId ?? '';
    const stored = this.read();
    const drafts = new Map(Object.entries(stored[owner] ?? {}));
    for (const [place, draft] of this.changed) {
      drafts.delete(place);
      if (draft !== null) drafts.set(place, draft);
    }
    this.changed.clear();
    try {
      const latest = Object.fromEntries([...drafts].slice(-MOST_STORED));
      localStorage.setItem(this.storageKey, JSON.stringify({ ...stored, [owner]: latest }));
    } catch (error) {
      console.warn('Could not keep what was written.', error);
    }
  }

  private read(): Record<string, Record<string, Draft>> {
    try {
      const stored = this.all.parse(JSON.parse(localStorage.getItem(this.storageKey) ?? '{}'));
      const drafts: typeof stored = {};
      for (const [accountId, own] of Object.entries(stored)) {
        const owner = presentAccountId(accountId) ?? '';
        // What was written under the present id is the newer one.
        drafts[owner] = owner === accountId ? { ...drafts[owner], ...own } : { ...own, ...drafts[owner] };
      }
      return drafts;
    } catch {
      return {};
    }
  }
}
