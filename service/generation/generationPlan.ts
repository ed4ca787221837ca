// What a test may plan for a generation to come.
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
    /** The connection breaks in place of the reply; the generation goes on. */
    lostReply: z.boolean(),
    /** How many "streaming" events come before the end. */
    progressEvents: z.int().min(0),
    /** How many rounds of questions a sprite sheet asks. */
    rounds: z.int().min(0).max(2),
    /** The end waits for the control request `/__release`. */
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
