import type { PageSender } from '../../shell/shell';
import { deferred } from '../deferred';

let lastId = 0;

/** A page for tests: keeps the events that it is sent, and can be reloaded and closed. */
export class TestPage implements PageSender {
  readonly id = ++lastId;
  private readonly sent: unknown[] = [];
  private destroyed = false;
  private pace = Promise.resolve();
  private readonly destroyedListeners = new Set<() => void>();
  private readonly onNavigation = new Set<() => void>();
  private readonly onGone = new Set<() => void>();
  private readonly onConfirmation = new Set<() => void>();

  /** What came since the last call: channels with their payloads. */
  takeEvents(): unknown[] {
    return this.sent.splice(0);
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  onDestroyed(listener: () => void): () => void {
    this.destroyedListeners.add(listener);
    return () => this.destroyedListeners.delete(listener);
  }

  onTopNavigation(listener: () => void): () => void {
    this.onNavigation.add(listener);
    return () => this.onNavigation.delete(listener);
  }

  onDocumentGone(listener: () => void): () => void {
    this.onGone.add(listener);
    return () => this.onGone.delete(listener);
  }

  onUnloadConfirmed(listener: () => void): () => void {
    this.onConfirmation.add(listener);
    return () => this.onConfirmation.delete(listener);
  }

  /** Whether somebody waits for its document to go. */
  get isWatched(): boolean {
    return this.onGone.size > 0;
  }

  send(channel: string, payload: unknown): void {
    if (!this.destroyed) this.sent.push([channel, payload]);
  }

  caughtUp(): Promise<void> {
    return this.pace;
  }

  /** The page reads nothing more until the answered function is called. */
  fallBehind(): () => void {
    const { promise, resolve } = deferred<void>();
    this.pace = promise;
    return resolve;
  }

  reload(): void {
    this.startNavigation();
    for (const listener of [...this.onGone]) listener();
  }

  /** The document stays until the next one is there. */
  startNavigation(): void {
    for (const listener of [...this.onNavigation]) listener();
  }

  /** The person lets it go without saving. */
  confirmUnload(): void {
    for (const listener of [...this.onConfirmation]) listener();
  }

  destroy(): void {
    this.destroyed = true;
    for (const listener of [...this.onGone]) listener();
    for (const listener of [...this.destroyedListeners]) listener();
  }
}
