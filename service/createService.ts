// A stand-in for the backend on loopback, for development and tests: accounts, billing, notices, projects, the plugin
// catalogue, generations with true files, agents, event streams and the web pages of sign-in and checkout. Everything
// lives in memory.
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { accountsApi } from './accounts';
import { Agents } from './agents/agents';
import { agentsApi } from './agents/agentsApi';
import { billingApi } from './billing';
import { channelHistoryApi } from './channelHistory';
import { controlRoutes, resetService, type Steered } from './control';
import { ControlClient } from './controlClient';
import { distributionsApi } from './distributions';
import { characterModel, filesRoutes } from './files';
import { generationApi } from './generation/generationApi';
import { Generations } from './generation/generations';
import { addPastWork } from './generation/pastWork';
import { ResultFiles } from './generation/resultFiles';
import { failure, refuse, type ServiceEnv, speaking } from './http';
import { localesApi } from './locales';
import { type MannerName, mannerOf } from './manner';
import type { ServiceMemory } from './memory';
import { noticesApi } from './notices';
import { Pace } from './pace';
import { PlannedAnswers } from './plannedAnswers';
import { pluginsApi } from './plugins';
import { projectsApi } from './projects';
import type { Seed } from './records';
import { pathBelowBase, RequestLog } from './requestLog';
import { requestRules } from './requestRules';
import { type Mail, ServiceState } from './state';
import { EventStreams, streamsApi } from './streams';
import { webPages } from './webPages';

const HOST = '127.0.0.1';
const API_BASES = ['/external-api', '/api/v1'];

interface ServiceOptions {
  /** 0, the default: any free port. */
  port?: number;
  seed?: Seed;
  /** How it answers where the API leaves a choice; comfortable by default. */
  manner?: MannerName;
  /** 1: agents and generations take as long as real ones. 0, the default: no time. */
  pace?: number;
  /** The demo account has generated things before. */
  pastWork?: boolean;
  /** Keeps everything for the next time; without one it lives in memory. */
  memory?: ServiceMemory;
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
  manner: mannerName = 'comfortable',
  pace: usualPace = 0,
  pastWork = false,
  memory,
  onMail = () => {},
}: ServiceOptions = {}): Promise<RunningService> {
  let url = '';
  const origin = () => url;
  const manner = mannerOf(mannerName);
  const state = new ServiceState(manner, origin, onMail);
  const streams = new EventStreams(manner);
  const pace = new Pace(usualPace);
  const generations = new Generations(state, streams, new ResultFiles(state, origin), pace);
  const steered: Steered = {
    state,
    log: new RequestLog(),
    answers: new PlannedAnswers(),
    streams,
    pace,
    agents: new Agents(state, streams, pace),
    generations,
  };
  const server = createAdaptorServer({ fetch: createApp(steered, origin).fetch });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, HOST, resolve);
  });
  const address = server.address() as AddressInfo;
  url = `http://${HOST}:${address.port}`;
  state.hadEarlierRuns = memory !== undefined;
  resetService(steered, seed);
  if (pastWork) addPastWork(state, generations.results);
  memory?.begin(url, state, generations);

  return {
    url,
    port: address.port,
    state,
    control: new ControlClient(url),
    close: async () => {
      if (memory) {
        pace.stopWaiting();
        await memory.end(url, state, generations);
      }
      await new Promise<void>((resolve) => {
        steered.answers.clear();
        pace.reset();
        server.close(() => resolve());
        if ('closeAllConnections' in server) server.closeAllConnections();
      });
    },
  };
}

function createApp(steered: Steered, origin: () => string): Hono<ServiceEnv> {
  const { state, log, answers, streams, pace, agents, generations } = steered;
  const app = new Hono<ServiceEnv>();

  app.use(speaking(state.manner));
  app.use(async (c, next) => {
    if (pathBelowBase(c).startsWith('/__')) return next();
    const entry = await log.record(c);
    const planned = await answers.answer(c, next);
    if (planned) c.res = planned;
    else await next();
    entry.status = c.res.status;
  });

  const areas = [
    accountsApi(state),
    billingApi(state, pace),
    noticesApi(state),
    projectsApi(state),
    channelHistoryApi(state),
    pluginsApi(state, origin),
    generationApi(state, pace, generations),
    agentsApi(state, agents),
    localesApi(state, pace),
    distributionsApi(state),
    streamsApi(state, streams),
    controlRoutes(steered),
  ];
  for (const base of API_BASES) {
    app.use(`${base}/*`, requestRules);
    for (const area of areas) app.route(base, area);
  }
  app.route('/', controlRoutes(steered));
  app.route('/files', filesRoutes(state, generations.results));
  app.get('/models/character.fbx', characterModel);
  app.route('/', webPages(state, origin));

  app.notFound((c) => refuse(404, `There is nothing at ${c.req.method} ${c.req.path}.`));
  app.onError((error, c) => {
    const isRefused = error instanceof HTTPException;
    if (!isRefused && !c.env.incoming.errored) console.error(error); // no error of ours: the client has disconnected
    return failure(c, state.manner, error);
  });
  return app;
}
