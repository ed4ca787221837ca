import type { PluginStream } from '../../core/pluginStreamClient';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';

/**
 * The events of the progress stream since before a request was sent: its result may come before its answer does. The
 * stream tells nothing twice, so the log also knows when something may have been missed.
 */
export class StreamLog {
  events: PluginStreamEvent[] = [];
  /** The stream has opened since anybody last asked what had happened meanwhile. */
  hasGap = false;
  private workChannelId: number | null = null;
  private readonly ends: (() => void)[];

  constructor(readonly stream: PluginStream) {
    this.ends = [
      stream.subscribe((event) => {
        if (this.isWanted(event)) this.events.push(event);
      }),
      stream.subscribeConnection(() => {
        this.hasGap = true;
      }),
    ];
  }

  /** Once the request's channel is known, the events of others needn't be kept. */
  keepOnly(workChannelId: number): void {
    this.workChannelId = workChannelId;
    this.events = this.events.filter((event) => this.isWanted(event));
  }

  /** For a connection that has died silently. The stream's listeners stay. */
  async reopenStream(): Promise<void> {
    try {
      await this.stream.stop();
      await this.stream.ensureStarted();
    } catch (error) {
      console.warn('Could not open the progress stream again.', error);
    }
  }

  close(): void {
    for (const end of this.ends) end();
  }

  private isWanted(event: PluginStreamEvent): boolean {
    return this.workChannelId === null || event.work_channel_id === this.workChannelId;
  }
}
