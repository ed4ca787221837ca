// Answers that a test has planned for requests to come: late, failed, broken off, or with a body of the test's own.
import { setTimeout as wait } from 'node:timers/promises';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context } from 'hono';
import { z } from 'zod';
import type { ServiceEnv } from './http';
import { pathBelowBase } from './requestLog';

export const PlannedAnswer = z.object({
  /** Any method when absent. */
  method: z.string().optional(),
  /** Below the API base, without the query; "*" stands for any text. */
  path: z.string(),
  /** How many requests it is for. */
  times: z.union([z.int().positive(), z.literal('always')]).default(1),
  /** The service does what is asked all the same: only its own reply is lost. */
  carriedOut: z.boolean().optional(),
  delayMs: z.number().optional(),
  /** Waits until the control request `/__release`. */
  hold: z.boolean().optional(),
  /** Breaks the connection instead of answering. */
  drop: z.boolean().optional(),
  /** With neither a status nor a body, the service answers as ever. */
  status: z.int().min(200).max(599).optional(),
  headers: z.record(z.string(), z.string()).optional(),
  /** Text is sent as it is, anything else as JSON. */
  body: z.unknown().optional(),
});

type PlannedAnswer = z.infer<typeof PlannedAnswer>;

export class PlannedAnswers {
  private planned: PlannedAnswer[] = [];
  private readonly held = new Set<() => void>();

  add(answer: PlannedAnswer): void {
    this.planned.push({ ...answer });
  }

  /** Lets every held request go on. */
  release(): void {
    for (const goOn of this.held) goOn();
    this.held.clear();
  }

  clear(): void {
    this.planned = [];
    this.release();
  }

  /** The planned answer for this request; none when the service is to answer by itself. */
  async answer(c: Context<ServiceEnv>, carryOut: () => Promise<void>): Promise<Response | undefined> {
    const planned = this.take(c.req.method, pathBelowBase(c));
    if (!planned) return undefined;
    if (planned.carriedOut) await carryOut();
    if (planned.delayMs !== undefined) await wait(planned.delayMs, undefined, { ref: false });
    if (planned.hold) await new Promise<void>((goOn) => this.held.add(goOn));
    if (planned.drop) {
      c.env.outgoing.destroy();
      return RESPONSE_ALREADY_SENT;
    }
    if (planned.status === undefined && planned.body === undefined) return undefined;
    const json = planned.body !== undefined && typeof planned.body !== 'string';
    return new Response(json ? JSON.stringify(planned.body) : (planned.body as string | undefined), {
      status: planned.status ?? 200,
      headers: { ...(json && { 'content-type': 'application/json' }), ...planned.headers },
    });
  }

  private take(method: string, path: string): PlannedAnswer | undefined {
    const planned = this.planned.find(
      (answer) => (answer.method === undefined || answer.method === method) && matches(answer.path, path),
    );
    if (planned && planned.times !== 'always') {
      planned.times -= 1;
      if (planned.times === 0) this.planned.splice(this.planned.indexOf(planned), 1);
    }
    return planned;
  }
}

function matches(pattern: string, path: string): boolean {
  const source = pattern.split('*').map((text) => text.replace(/[.+?^${}()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${source.join('.*')}$`).test(path);
}
