// How fast generations go, and what a test has planned for those to come.
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';

export const GenerationPlan = z
  .strictObject({
    /** The ids of this generation; the channel's only if the generation makes one. */
    workChannelId: z.int().positive(),
    messageId: z.int().positive(),
    asyncJobId: z.string().min(1),
    /** All events go out before the reply. */
    eventsFirst: z.boolean(),
    /** The reply names no message. */
    anonymousReply: z.boolean(),
    /** How many "streaming" events come before the end. */
    progressEvents: z.int().min(0),
    /** How many rounds of questions a sprite sheet asks. */
    rounds: z.int().min(0).max(2),
    /** The end waits for the control request `/__finish`. */
    hold: z.boolean(),
    /** Anything but "completed" gives the credits back. */
    outcome: z.enum(['completed', 'failed', 'timeout', 'cancelled', 'error']),
    /** Added to what the history and the last event tell of the result: another `result`, an `error`. */
    content: z.record(z.string(), z.unknown()),
    /** What the events say in place of the truth; null leaves an id out. `lost` keeps the last one from going out. */
    events: z
      .strictObject({
        workChannelId: z.int(),
        messageId: z.int().nullable(),
        withoutResult: z.boolean(),
        lost: z.boolean(),
      })
      .partial(),
  })
  .partial();
export type GenerationPlan = z.infer<typeof GenerationPlan>;

/** The way that one generation takes. Its waits fail when the service starts afresh. */
export interface Course {
  plan: GenerationPlan;
  /** How long something takes that would take so long at the real pace. */
  pause(ms: number): Promise<void>;
  /** Waits for `/__finish` when the plan says so. */
  finish(): Promise<void>;
}

export class GenerationSteering {
  /** 1: as long as it takes. 0: at once. */
  pace: number;
  private plans: GenerationPlan[] = [];
  private readonly held = new Set<() => void>();
  private afresh = new AbortController();

  constructor(private readonly usualPace: number) {
    this.pace = usualPace;
  }

  plan(next: GenerationPlan): void {
    this.plans.push(next);
  }

  begin(): Course {
    const plan = this.plans.shift() ?? {};
    const { signal } = this.afresh;
    return {
      plan,
      pause: async (ms) => {
        if (this.pace > 0) await wait(ms * this.pace, undefined, { signal, ref: false });
        signal.throwIfAborted();
      },
      finish: async () => {
        if (plan.hold) await new Promise<void>((goOn) => this.held.add(goOn));
        signal.throwIfAborted();
      },
    };
  }

  /** Lets every held generation end. */
  finish(): void {
    for (const goOn of this.held) goOn();
    this.held.clear();
  }

  reset(): void {
    this.afresh.abort();
    this.afresh = new AbortController();
    this.finish();
    this.plans = [];
    this.pace = this.usualPace;
  }
}
