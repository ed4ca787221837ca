// Reads an event stream as the application does, and waits for what a test expects on it.
import { setTimeout as wait } from 'node:timers/promises';
import { SseFrameParser } from '../../../shared/sseFrameParser';
import type { TestClient } from '../../testClient';
import type { Question } from '../planning/questions';

const LONGEST_WAIT_MS = 10_000;

/** What the events of both agents carry, as far as tests look at it. */
export interface AgentEvent {
  frameId: string | null;
  type?: string;
  taskId?: string;
  sequence?: number;
  status: string;
  resume_from_event_id?: string;
  data: {
    type?: string;
    text?: string;
    message?: string;
    /** Planning. */
    interaction_id?: string;
    questions?: Question[];
    document_event?: string;
    document_id?: number;
    base_version?: number;
    markdown_delta?: string;
    /** Code. */
    delta_type?: string;
    unified_diff_delta?: string;
    deducted_credit?: string;
    snapshot?: Record<string, unknown>;
    revision?: number;
    item?: {
      responseType: string;
      interactionId: string;
      answerKind?: string;
      data: {
        displayText: string;
        queries: { queryId: string; path: string; query?: string; delivery?: string }[];
        questions: { questionId: string; options: { id: string; label: string }[] }[];
        patch?: { baseGraphVersion: number; changes: { path: string; operation: string; unifiedDiff: string }[] };
      };
    };
  };
}

/**
 * Reading and waiting run side by side: `read` appends to `events` in the background from
 * construction on, and `next` polls that array. Events that arrive before a test asks for them are
 * therefore not lost.
 */
export class StreamReader {
  readonly events: AgentEvent[] = [];
  /**
   * Index of the first event that `next` may still return. A match at index 4 sets it to 5, so
   * events skipped on the way can't be returned later, though they stay in `events`.
   */
  private taken = 0;

  private constructor(private readonly body: ReadableStream<Uint8Array>) {
    this.read().catch(() => {}); // a broken stream has ended, too
  }

  static async open(client: TestClient, path: string, lastEventId?: string): Promise<StreamReader> {
    const reply = await client.request(
      'GET',
      path,
      undefined,
      lastEventId === undefined ? {} : { 'last-event-id': lastEventId },
    );
    return new StreamReader(reply.body!);
  }

  /** The next event that fits, after the one that was asked for last. */
  async next(fits: (event: AgentEvent) => boolean): Promise<AgentEvent> {
    // `continue` leads to the 5 ms wait in the loop's header, which gives `read` its chance to add
    // events. A stream that has ended isn't noticed here; the wait just runs out.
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
    // One decoder serves the whole stream, since a character of several bytes may be split between
    // two chunks; `stream: true` holds its first part back until the rest comes.
    const decoder = new TextDecoder();
    for await (const bytes of this.body) {
      const frames = parser.pushFrames(decoder.decode(bytes, { stream: true }));
      for (const { id, data } of frames) this.events.push({ frameId: id, ...JSON.parse(data) });
    }
  }
}
