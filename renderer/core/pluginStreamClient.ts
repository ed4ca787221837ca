import type { ApiStreamEvent } from '../../shared/bridge';
import { getCurrentLanguage, subscribeLanguage, type UiLanguage } from '../text';
import { localeCatalog } from './api/localeCatalog';
import { invokeApi, isDesktop, onApiEvent } from './desktopBridge';
import { type PluginStreamEvent, parsePluginStreamEvent } from './pluginStreamEvent';

/** Progress and results of every generation of the signed-in user. Listeners outlive a stop. */
export interface PluginStream {
  /** Starts the stream unless it runs; wait for it before relying on events. */
  ensureStarted(): Promise<void>;
  stop(): Promise<void>;
  subscribe(listener: (event: PluginStreamEvent) => void): () => void;
  /** Called each time the stream opens: at first, and after every interruption. */
  subscribeConnection(listener: () => void): () => void;
}

/** The page's end of the stream that the host holds open. */
export class PluginStreamClient implements PluginStream {
  private started = false;
  /** The language of the stream as the host has it. */
  private language: UiLanguage | null = null;
  private endEvents: (() => void) | null = null;
  private endLanguage: (() => void) | null = null;
  private readonly listeners = new Set<(event: PluginStreamEvent) => void>();
  private readonly connectionListeners = new Set<() => void>();
  /** Starts and stops run one after another on this chain. */
  private lifecycle: Promise<void> = Promise.resolve();

  ensureStarted(): Promise<void> {
    return this.enqueue(() => this.start());
  }

  stop(): Promise<void> {
    return this.enqueue(() => this.end());
  }

  subscribe(listener: (event: PluginStreamEvent) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  subscribeConnection(listener: () => void): () => void {
    this.connectionListeners.add(listener);
    return () => void this.connectionListeners.delete(listener);
  }

  private enqueue(step: () => Promise<void>): Promise<void> {
    this.lifecycle = this.lifecycle.then(step, step);
    return this.lifecycle;
  }

  private async start(): Promise<void> {
    if (this.started) return;
    if (!isDesktop()) throw new Error('The plugin progress stream requires the desktop shell.');
    // Both subscriptions stay when a later step fails; the next start goes on with them.
    this.endEvents ??= onApiEvent((event) => this.receive(event));
    this.endLanguage ??= subscribeLanguage(() => void this.followLanguage());
    await invokeApi('configure');
    this.language = getCurrentLanguage();
    await invokeApi('sseStart', { locale: await localeCatalog.resolve(this.language) });
    this.started = true;
    // The language may have changed while the stream started, as it does at a sign-in.
    void this.followLanguage();
  }

  private async end(): Promise<void> {
    const wasStarted = this.started;
    this.started = false;
    this.endLanguage?.();
    this.endLanguage = null;
    try {
      if (wasStarted) await invokeApi('sseStop');
    } finally {
      this.endEvents?.();
      this.endEvents = null;
    }
  }

  private async followLanguage(): Promise<void> {
    const language = getCurrentLanguage();
    if (!this.started || language === this.language) return;
    try {
      const locale = await localeCatalog.resolve(language);
      // A newer change sends its own language; two changes to the same one send it once.
      if (!this.started || language !== getCurrentLanguage() || language === this.language) return;
      this.language = language;
      await invokeApi('sseSetLocale', { locale });
    } catch (error) {
      console.warn('Failed to update plugin stream locale', error);
    }
  }

  private receive(event: ApiStreamEvent): void {
    if (event.type === 'status' && event.state === 'open') notify(this.connectionListeners, undefined);
    if (event.type !== 'message' || typeof event.data !== 'string') return;
    let parsed: PluginStreamEvent;
    try {
      parsed = parsePluginStreamEvent(event.data);
    } catch (error) {
      console.warn('Unrecognized SSE payload ignored.', error, event.data.slice(0, 400));
      return;
    }
    notify(this.listeners, parsed);
  }
}

function notify<Event>(listeners: ReadonlySet<(event: Event) => void>, event: Event): void {
  for (const listener of listeners) {
    try {
      listener(event);
    } catch (error) {
      console.warn('Plugin stream listener failed.', error);
    }
  }
}
