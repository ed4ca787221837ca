// A stand-in for the backend on loopback, for development and tests: accounts, billing, notices, projects, the plugin
// catalogue, generations with true files, event streams and the web pages of sign-in and checkout. Everything lives in
// memory.
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { accountsApi } from './accounts';
import { billingApi } from './billing';
import { channelHistoryApi } from './channelHistory';
import { controlRoutes, resetService, type Steered } from './control';
import { ControlClient } from './controlClient';
import { distributionsApi } from './distributions';
import { filesRoutes } from './files';
import { generationApi } from './generation/generationApi';
import { Generations } from './generation/generations';
import { ResultFiles } from './generation/resultFiles';
import { GenerationSteering } from './generation/steering';
import type { ServiceEnv } from './http';
import { localesApi } from './locales';
import { noticesApi } from './notices';
import { PlannedAnswers } from './plannedAnswers';
import { pluginsApi } from './plugins';
import { projectsApi } from './projects';
import type { Seed } from './records';
import { pathBelowBase, RequestLog } from './requestLog';
import { type Mail, ServiceState } from './state';
import { EventStreams, streamsApi } from './streams';
import { webPages } from './webPages';

const HOST = '127.0.0.1';
const API_BASES = ['/external-api', '/api/v1'];

interface ServiceOptions {
  /** 0, the default: any free port. */
  port?: number;
  seed?: Seed;
  /** 1: generations take as long as real ones. 0, the default: they end at once. */
  pace?: number;
  /** Sees what the service would have mailed. */
  onMail?: (mail: Mail) => void;
}

export interface RunningService {
  /** The origin, without a trailing slash. */
  url: string;
  port: number;
  state: ServiceState;
  control: ControlClient;
  close(): Promise<void>;
}

export async function startService({
  port = 0,
  seed,
  pace = 0,
  onMail = () => {},
}: ServiceOptions = {}): Promise<RunningService> {
  let url = '';
  const origin = () => url;
  const state = new ServiceState(origin, onMail);
  const streams = new EventStreams();
  const results = new ResultFiles(state, origin);
  const steering = new GenerationSteering(pace);
  const generations = new Generations(state, streams, results, steering);
  const steered: Steered = {
    state,
    log: new RequestLog(),
    answers: new PlannedAnswers(),
    streams,
    generations,
    steering,
  };
  const server = createAdaptorServer({ fetch: createApp(steered, results, origin).fetch });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, HOST, resolve);
  });
  const address = server.address() as AddressInfo;
  url = `http://${HOST}:${address.port}`;
  resetService(steered, seed);

  return {
    url,
    port: address.port,
    state,
    control: new ControlClient(url),
    close: () =>
      new Promise((resolve) => {
        steered.answers.clear();
        generations.reset();
        server.close(() => resolve());
        if ('closeAllConnections' in server) server.closeAllConnections();
      }),
  };
}

function createApp(steered: Steered, results: ResultFiles, origin: () => string): Hono<ServiceEnv> {
  const { state, log, answers, streams, generations } = steered;
  const app = new Hono<ServiceEnv>();

  app.use(async (c, next) => {
    if (pathBelowBase(c).startsWith('/__')) return next();
    const entry = await log.record(c);
    const planned = await answers.answer(c);
    if (planned) c.res = planned;
    else await next();
    entry.status = c.res.status;
  });

  const areas = [
    accountsApi(state),
    billingApi(state),
    noticesApi(state),
    projectsApi(state),
    channelHistoryApi(state),
    pluginsApi(origin),
    generationApi(state, generations, results),
    localesApi(state),
    distributionsApi(state),
    streamsApi(state, streams),
    controlRoutes(steered),
  ];
  for (const base of API_BASES) for (const area of areas) app.route(base, area);
  app.route('/', controlRoutes(steered));
  app.route('/files', filesRoutes(state, results));
  app.route('/', webPages(state, origin));

  app.notFound((c) => c.json({ message: `There is nothing at ${c.req.method} ${c.req.path}.` }, 404));
  app.onError((error, c) => {
    const refused = error instanceof HTTPException;
    if (!refused && !c.env.incoming.errored) console.error(error); // a client that leaves is no fault
    return c.json({ message: error.message }, refused ? error.status : 500);
  });
  return app;
}
