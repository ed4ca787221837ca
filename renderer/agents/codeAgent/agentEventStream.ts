import type { UnifiedAgentStreamEvent } from '../../../shared/bridge';
import { localeCatalog } from '../../core/api/localeCatalog';
import { serviceNow } from '../../core/api/serviceClock';
import { invokeApi, onUnifiedAgentEvent } from '../../core/desktopBridge';
import { getCurrentLanguage, subscribeLanguage, type UiLanguage } from '../../text';
import { logAgentDebug } from './agentDebugLog';
import type { UnifiedAgentEvent } from './agentEvent';
import { eventIdAt, isEarly, isLater, type StreamStart } from './eventIds';
import { normalizeAgentEvent } from './parseAgentEvent';

const LONGEST_OPENING_MS = 5000;

/**
 * The page's end of the stream that tells what the code agent does for the signed-in user. The host reads it as long as
 * anybody here holds it, and resumes after the last event that was acknowledged.
 */
export class UnifiedAgentEventStream {
  private references = 0;
  /** What all who hold the stream have waited for; null when the host has to be asked anew. */
  private opening: Promise<void> | null = null;
  private isOpen = false;
  private isFirst = true;
  /** The stream's language as the host has it. */
  private language: UiLanguage | null = null;
  private isListening = false;
  /** Where the connection begins that the host has, or is about to have. */
  private start: StreamStart = null;
  /** Where the next one will begin, if any event was acknowledged since. */
  private acknowledged: string | null = null;
  /** The service tells what happens. */
  private isLive = false;
  private onLive: (() => void)[] = [];
  private readonly listeners = new Set<(event: UnifiedAgentEvent) => void>();
  /** Opening and closing run one after another on this chain. */
  private lifecycle: Promise<void> = Promise.resolve();

  get isHeld(): boolean {
    return this.references > 0;
  }

  /** Whoever opens the stream says where it begins; whoever joins takes it as it is. */
  async connect(start: StreamStart): Promise<void> {
    this.references += 1;
    this.opening ??= this.enqueue(() => this.open(start));
    const { opening } = this;
    try {
      await opening;
    } catch (error) {
      // The stream didn't open, so that nobody holds it.
      if (this.opening === opening) {
        this.opening = null;
        this.references = 0;
      }
      throw error;
    }
  }

  /** Tells everything from there again, for somebody who comes to a stream that others hold. */
  rewind(start: Exclude<StreamStart, null>): Promise<void> {
    this.opening = this.enqueue(async () => {
      await this.close();
      await this.open(start);
    });
    return this.opening;
  }

  /** For each `connect` that has succeeded, once. */
  async disconnect(): Promise<void> {
    if (this.references === 0) return;
    this.references -= 1;
    if (this.references > 0) return;
    this.opening = null;
    await this.enqueue(() => this.close());
  }

  subscribe(listener: (event: UnifiedAgentEvent) => void): () => void {
    this.listen();
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  async acknowledgeApplied(eventId: string): Promise<void> {
    const { start } = this;
    this.acknowledged = eventId;
    // The host only ever goes forward, and the service may count its time in another way than we do.
    if (isEarly(start) && !isLater(eventId, start.before)) await this.rewind(eventId);
    else await invokeApi('unifiedAgentSseAck', { eventId });
  }

  /** Resolves once the service tells what happens, or after a while in which it can't be reached. */
  async whenLive(): Promise<void> {
    if (this.isLive) return;
    await new Promise<void>((resolve) => {
      this.onLive.push(resolve);
      setTimeout(resolve, LONGEST_OPENING_MS);
    });
  }

  private enqueue(step: () => Promise<void>): Promise<void> {
    const done = this.lifecycle.then(step);
    this.lifecycle = done.catch(() => {});
    return done;
  }

  private async open(wanted: StreamStart): Promise<void> {
    // Without a place to resume after, what happens while the connection is broken would be missed, or after a kill.
    const start = wanted ?? { before: eventIdAt(new Date(serviceNow())) };
    this.listen();
    this.language = getCurrentLanguage();
    const locale = await localeCatalog.resolve(this.language);
    if (this.references === 0) return;
    // The host still reads for the page as it was before a reload, and is past the events that are wanted now.
    if (this.isFirst) await invokeApi('unifiedAgentSseStopAll');
    this.isFirst = false;
    this.start = start;
    this.acknowledged = null;
    await invokeApi('unifiedAgentSseAcquire', { locale, lastAppliedEventId: isEarly(start) ? start.before : start });
    this.isOpen = true;
    // The language may have changed while the stream opened.
    void this.followLanguage();
  }

  private async close(): Promise<void> {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.isLive = false;
    await invokeApi('unifiedAgentSseRelease');
  }

  private async followLanguage(): Promise<void> {
    const language = getCurrentLanguage();
    if (!this.isOpen || language === this.language) return;
    try {
      const locale = await localeCatalog.resolve(language);
      // A newer change sends its own language; two changes to the same one send it once.
      if (!this.isOpen || language !== getCurrentLanguage() || language === this.language) return;
      this.language = language;
      await invokeApi('unifiedAgentSseSetLocale', { locale });
    } catch (error) {
      console.warn('Failed to update agent stream locale', error);
    }
  }

  private listen(): void {
    if (this.isListening) return;
    onUnifiedAgentEvent((event) => this.receive(event));
    subscribeLanguage(() => void this.followLanguage());
    this.isListening = true;
  }

  private receive(event: UnifiedAgentStreamEvent): void {
    if (event.type === 'status') {
      this.receiveStatus(event);
      return;
    }
    if (typeof event.data !== 'string') return;
    let payload: unknown;
    try {
      payload = JSON.parse(event.data);
    } catch {
      logAgentDebug(`SSE [unified] non-JSON frame #${event.eventId ?? 'unknown'}`);
      return;
    }
    const agentEvent = normalizeAgentEvent(payload, event.eventName, event.eventId);
    if (!agentEvent) return;
    if (agentEvent.eventName === 'replay_reset' && isEarly(this.start)) {
      this.start = agentEvent.eventId ?? this.start;
      agentEvent.isStartUnknown = true;
    }
    for (const listener of [...this.listeners]) listener(agentEvent);
  }

  private receiveStatus({ state, detail }: Extract<UnifiedAgentStreamEvent, { type: 'status' }>): void {
    logAgentDebug(`SSE [unified] ${state}${detail ? ` — ${detail}` : ''}`);
    this.isLive = state === 'open';
    if (state === 'open') {
      for (const resolve of this.onLive.splice(0)) resolve();
    } else if (state === 'closed' && this.isOpen) {
      // The host ends the stream for everybody when an account signs out. Who comes next has to open it again.
      this.isOpen = false;
      this.opening = null;
    } else if (state === 'reconnecting') {
      this.start = this.acknowledged ?? this.start;
    }
  }
}
