// How the agents tell their turns, and what a test has planned for those to come.
import { z } from 'zod';
import type { Pace } from '../pace';
import type { EventStreams, StreamEvent, StreamName } from '../streams';

const WORD_MS = 24;

/** What the planning agent says and writes in place of its own ideas. */
const PlannedWords = z.strictObject({
  text: z.string(),
  documents: z
    .array(
      z.strictObject({
        /** A new document's id, or that of one which gets a new version. */
        documentId: z.int().positive().optional(),
        name: z.string(),
        version: z.int().positive().default(1),
        markdown: z.string(),
        changeSummary: z.string().default(''),
      }),
    )
    .default([]),
});

export const PlannedTurn = z.strictObject({
  /** Whose next turn it is: that of the next POST to `/agent/plan`, `/agent` or `/agent/summary`. */
  agent: z.enum(['plan', 'code', 'summary']),
  /**
   * Exactly these events in place of the agent's own. Each is laid over the usual envelope, which fills in the ids, the
   * sequence and the time; `id` is the id of its frame.
   */
  events: z.array(z.looseObject({ id: z.string().optional() })).optional(),
  says: PlannedWords.optional(),
  /** The ids that the agents give: of a new conversation, of the turn in it, of a task on code. */
  workChannelId: z.int().positive().optional(),
  messageId: z.int().positive().optional(),
  taskId: z.string().optional(),
  /** Laid over the reply. */
  reply: z.record(z.string(), z.unknown()).optional(),
  /** All events go out before the reply. */
  eventsFirst: z.boolean().optional(),
  /** The turn goes as ever, but the connection breaks before its reply. */
  loseReply: z.boolean().optional(),
  /** The turn goes as ever, but its end is "failed" with this message. */
  failure: z.string().optional(),
  /** Every event comes twice, under the same id. */
  twice: z.boolean().optional(),
  /** After so many events the turn waits for the control request `/__release`. */
  holdAfter: z.int().positive().optional(),
});
export type PlannedTurn = z.input<typeof PlannedTurn>;
type Planned = Partial<z.infer<typeof PlannedTurn>>;

export class AgentSteering {
  private planned: Planned[] = [];

  constructor(
    private readonly streams: EventStreams,
    private readonly pace: Pace,
  ) {}

  plan(turn: Planned): void {
    this.planned.push(turn);
  }

  reset(): void {
    this.planned = [];
  }

  begin(agent: PlannedTurn['agent'], stream: StreamName, email: string): Course {
    const index = this.planned.findIndex((turn) => turn.agent === agent);
    const [planned = {}] = index < 0 ? [] : this.planned.splice(index, 1);
    const { pause, hold, check } = this.pace.begin();
    let sent = 0;
    const send = async (event: StreamEvent) => {
      check();
      const whole = { ...event, id: event.id ?? this.streams.newId(stream), email };
      for (let copies = planned.twice ? 2 : 1; copies > 0; copies--) this.streams.send(stream, whole);
      sent += 1;
      if (sent === planned.holdAfter) await hold();
    };
    return {
      planned,
      pause,
      send,
      say: async (text, tell) => {
        for (const [word] of text.matchAll(/\s*\S+|\s+$/g)) {
          await tell(word);
          await pause(WORD_MS);
        }
      },
    };
  }
}

/** The course of one turn. A reset of the service aborts it. */
export interface Course {
  planned: Planned;
  pause(ms: number): Promise<void>;
  send(event: StreamEvent): Promise<void>;
  /** Tells a text word by word. */
  say(text: string, tell: (word: string) => Promise<void>): Promise<void>;
}
