// Steering for tests: plain HTTP on the service's origin (and below the API base), without cookies.
// `controlClient.ts` is the typed way to use it.
//
//   GET    /__fixture    everything that the service knows: accounts with their passwords, notices, languages, mail
//   POST   /__fixture    back to the believable data, changed by the seed in the body; clears the log, the planned
//                        answers and the streams, and signs everybody out
//   PATCH  /__fixture    changes the data in place; sessions go on
//   POST   /__expire     ends the session of the request's cookie, else that of `{email}`, else all; with `{access: true}`
//                        only the access cookies, which the next request of each session renews
//   GET    /__requests   the requests so far;  DELETE  forgets them
//   POST   /__answers    plans the answer of the next matching request (plannedAnswers.ts);  DELETE  forgets all plans
//   POST   /__release    lets held requests, turns and generations go on
//   GET    /__streams    the open event streams
//   POST   /__send       one event on a stream: `{stream, data, id?, event?, email?}`
//   POST   /__write      bytes on a stream, `{stream, base64: [...]}`, each piece in a packet of its own
//   POST   /__drop       ends the open streams, `{stream?, broken?, forget?}`; broken ones end without an ending, and
//                        after forgetting nobody can resume the agents' events
//   POST   /__turn       how an agent's next turn goes: its ids, its events, what is lost (agents/steering.ts)
//   POST   /__generation how the next generation goes: its ids, the order and the ids of its events, its outcome
//                        (generation/generationPlan.ts)
//   POST   /__pace       `{pace}`: 1 for agents and generations that take as long as real ones, 0 for no time
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import { getCookie } from 'hono/cookie';
import { z } from 'zod';
import { ROTATED_REFRESH_TOKEN } from './accounts';
import type { Agents } from './agents/agents';
import { PlannedTurn } from './agents/steering';
import { GenerationPlan } from './generation/generationPlan';
import type { Generations } from './generation/generations';
import { ACCESS_COOKIE, readBody, type ServiceEnv } from './http';
import type { Pace } from './pace';
import { PlannedAnswer, type PlannedAnswers } from './plannedAnswers';
import { Seed } from './records';
import type { RequestLog } from './requestLog';
import type { ServiceState } from './state';
import type { EventStreams, StreamName } from './streams';

/** Long enough for a client to read one packet before the next arrives. */
const BETWEEN_PACKETS_MS = 25;

const streamName = z.custom<StreamName>(
  (value) => typeof value === 'string' && /^(progress|agent|run:.+)$/.test(value),
  'must be progress, agent or run:<project id>',
);

export interface Steered {
  state: ServiceState;
  log: RequestLog;
  answers: PlannedAnswers;
  streams: EventStreams;
  pace: Pace;
  agents: Agents;
  generations: Generations;
}

/** A fresh start: nobody is signed in, nothing is planned, logged or streamed. */
export function resetService(steered: Steered, seed?: Seed): void {
  const { state, log, answers, streams, pace, agents, generations } = steered;
  answers.clear();
  pace.reset();
  agents.steering.reset();
  generations.reset();
  streams.reset();
  log.entries = [];
  state.reset(seed);
}

export function controlRoutes(steered: Steered): Hono<ServiceEnv> {
  const { state, log, answers, streams, pace, agents, generations } = steered;
  const routes = new Hono<ServiceEnv>();

  routes.get('/__fixture', (c) =>
    c.json({
      fixture: 'quorvel-next-smoke-v1',
      rotatedRefreshToken: ROTATED_REFRESH_TOKEN,
      accounts: state.accounts,
      notices: state.notices,
      locales: state.locales,
      mails: state.mails,
    }),
  );

  routes.post('/__fixture', async (c) => {
    resetService(steered, await readBody(c, Seed));
    return c.json({});
  });

  routes.patch('/__fixture', async (c) => {
    state.change(await readBody(c, Seed));
    return c.json({});
  });

  routes.post('/__expire', async (c) => {
    const token = getCookie(c, ACCESS_COOKIE);
    const wish = z.strictObject({ email: z.string().optional(), access: z.boolean().optional() });
    const { email, access } = (await c.req.text()) === '' ? {} : await readBody(c, wish);
    if (access) state.endAccess();
    else if (token !== undefined) state.endSession(token);
    else state.endSessions(email);
    return c.json({});
  });

  routes.get('/__requests', (c) => c.json(log.entries));
  routes.delete('/__requests', (c) => {
    log.entries = [];
    return c.json({});
  });

  routes.post('/__answers', async (c) => {
    answers.add(await readBody(c, PlannedAnswer));
    return c.json({});
  });
  routes.delete('/__answers', (c) => {
    answers.clear();
    return c.json({});
  });
  routes.post('/__release', (c) => {
    answers.release();
    pace.release();
    return c.json({});
  });

  routes.get('/__streams', (c) => c.json(streams.open()));

  routes.post('/__send', async (c) => {
    const { stream, ...event } = await readBody(
      c,
      z.strictObject({
        stream: streamName,
        data: z.unknown(),
        id: z.string().optional(),
        event: z.string().optional(),
        email: z.string().optional(),
      }),
    );
    return c.json({ receivers: streams.send(stream, event) });
  });

  routes.post('/__write', async (c) => {
    const { stream, base64 } = await readBody(c, z.strictObject({ stream: streamName, base64: z.array(z.string()) }));
    for (const piece of base64) {
      streams.write(stream, Buffer.from(piece, 'base64'));
      await wait(BETWEEN_PACKETS_MS);
      await nextTurn(); // a reader in this process gets its turn even when the timer is late
    }
    return c.json({});
  });

  routes.post('/__drop', async (c) => {
    const { stream, broken, forget } = await readBody(
      c,
      z.strictObject({ stream: streamName.optional(), broken: z.boolean().optional(), forget: z.boolean().optional() }),
    );
    if (forget) streams.forget();
    streams.drop(stream, broken);
    return c.json({});
  });

  routes.post('/__turn', async (c) => {
    agents.steering.plan(await readBody(c, PlannedTurn));
    return c.json({});
  });
  routes.post('/__generation', async (c) => {
    generations.plan(await readBody(c, GenerationPlan));
    return c.json({});
  });
  routes.post('/__pace', async (c) => {
    pace.factor = (await readBody(c, z.strictObject({ pace: z.number().min(0) }))).pace;
    return c.json({});
  });

  return routes;
}
