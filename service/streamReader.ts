// Reads an event stream as the application does, and waits for what a test expects on it.
import { setTimeout as wait } from 'node:timers/promises';
import { SseFrameParser } from '../shared/sseFrameParser';
import type { TestClient } from './testClient';

const LONGEST_WAIT_MS = 10_000;

interface Frame {
  frameId: string | null;
}

export class StreamReader<Event extends object> {
  readonly events: (Event & Frame)[] = [];
  private taken = 0;

  private constructor(private readonly body: ReadableStream<Uint8Array>) {
    this.read().catch(() => {}); // a broken stream has ended, too
  }

  static async open<Event extends object>(
    client: TestClient,
    path: string,
    lastEventId?: string,
  ): Promise<StreamReader<Event>> {
    const reply = await client.request(
      'GET',
      path,
      undefined,
      lastEventId === undefined ? {} : { 'last-event-id': lastEventId },
    );
    return new StreamReader(reply.body!);
  }

  /** The next event that fits, after the one that was asked for last. */
  async next(fits: (event: Event) => boolean): Promise<Event & Frame> {
    for (const deadline = Date.now() + LONGEST_WAIT_MS; Date.now() < deadline; await wait(5)) {
      const found = this.events.findIndex((event, index) => index >= this.taken && fits(event));
      if (found < 0) continue;
      this.taken = found + 1;
      return this.events[found]!;
    }
    throw new Error(`Waited in vain. The last event was ${JSON.stringify(this.events.at(-1))}`);
  }

  private async read(): Promise<void> {
    const parser = new SseFrameParser();
    const decoder = new TextDecoder();
    for await (const bytes of this.body) {
      const frames = parser.pushFrames(decoder.decode(bytes, { stream: true }));
      for (const { id, data } of frames) this.events.push({ frameId: id, ...JSON.parse(data) });
    }
  }
}
