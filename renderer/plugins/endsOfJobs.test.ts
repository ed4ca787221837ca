// @vitest-environment node
// What ends a job. Whatever else the service lists under the number of a request, the job ends alike when somebody follows it
// and when the next start finds it again: with the same entry in the history, and the same file.
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { GenerationContext } from '../projects/model/generationContext';
import type { GenerationPorts } from './generation/generationJobs';
import { HttpMediaGenerationService } from './generation/httpMediaGenerationService';
import type { Kept } from './generation/keepResult';
import { startGenerationApp } from './testing/generationApp';
import { HttpThreeDGenerationService } from './threeD/httpThreeDGenerationService';

/** One kind of work, from the request on. */
interface Kind {
  pluginType: string;
  path: string;
  open(ports: GenerationPorts): {
    generate(context: GenerationContext): Promise<{ kept: Promise<Kept> }>;
    recover(): Promise<void>;
  };
}

const media = (pluginType: string, path: string): Kind => ({
  pluginType,
  path,
  open: (ports) => {
    const service = new HttpMediaGenerationService(ports);
    const order = {
      config: { outputKind: 'image', creditCost: 10 },
      inputs: { prompt: 'a hero', referenceCount: 0, dropdowns: { ratio: '16:9' }, curation: {} },
      referenceFiles: [],
    } as const;
    return {
      generate: (context) => service.generate({ context, ...order }),
      recover: () => service.recoverPendingResults(),
    };
  },
});

const picture = media('image.artwork', '/plugins/art-generator');
const soundCode = media('sound.code', '/plugins/curation-generator/sound/code');
const sheet = media('sprite.sprite', '/plugins/curation-generator/sprite-sheet/generate');

const models = (
  path: string,
  run: (service: HttpThreeDGenerationService, context: GenerationContext) => Made,
): Kind => ({
  pluginType: 'three_d.ai_maker',
  path: `/plugins/3d-generator${path}`,
  open: (ports) => {
    const service = new HttpThreeDGenerationService(ports);
    return {
      generate: async (context) => {
        const project = await ports.projects.getById(context.projectId);
        const pluginBindings = { [context.pluginType]: { remoteWorkspaceId: CHANNEL } };
        if (project) await ports.projects.save({ ...project, pluginBindings });
        return run(service, context);
      },
      recover: () => service.recoverPendingOperations(),
    };
  },
});
type Made = Promise<{ kept: Promise<Kept> }>;

const model = models('', (service, context) =>
  service.generate({ context, viewMode: 'single', topology: 'quad', images: {}, creditCost: 120 }),
);
const converted = models('/convert', (service, context) =>
  service.convert({ context, sourceMessageId: MODEL, format: 'obj', name: 'robot' }),
);

const BEGUN = '2026-06-18T12:00:00Z';
const CHANNEL = 5;
const REQUEST = 40;
/** The message of an older model. */
const MODEL = 30;
const asked = { prompt: 'a hero', inspector_tags: [{ aspect_ratio: '16:9' }] };
const listed = (content: unknown, more: object = {}) => ({
  id: REQUEST,
  role: 'assistant',
  status: 'completed',
  createdAt: BEGUN,
  content,
  ...more,
});
const result = (name = 'hero.png') => listed({ ...asked, result: `https://files.example/${name}` });
/** With an id of its own beside the number of the request. */
const said = (content: unknown, more: object = {}) =>
  listed(content, { id: 90, work_channel_message_id: REQUEST, ...more });

const robot = { mode: 'image', result: 'https://files.example/robot.glb', result_format: 'glb' };
const robotAs = (requested_format: string) => ({
  [requested_format]: {
    status: 'completed',
    requested_format,
    result: `https://files.example/robot.${requested_format}`,
  },
});
const older = (more: object = {}) => listed({ ...robot, ...more }, { id: MODEL });

const made = { status: 'succeeded', files: 1 };
const open = { status: 'result_unconfirmed', files: 0 };

/** What the history of the channel lists in the end, the newest first, and what the job leaves. */
const rows: [string, Kind, object[], { status: string; files: number; reason?: string }][] = [
  ['a result', picture, [result()], made],
  [
    'a result with its animated form',
    sheet,
    [listed({ ...asked, result: 'https://x/a.png', apng: 'https://x/a.apng' })],
    { ...made, files: 2 },
  ],
  ['a program', soundCode, [listed({ ...asked, result: 'play()' })], made],
  ['a word before the result', picture, [result(), said('Understood.')], made],
  ['a word after the result', picture, [said('Here it is.'), result()], made],
  ['a question that is kept as text', sheet, [result(), said('Which way does the hero look?')], made],
  ['what people said, after its answer', picture, [said('a hero', { role: 'user' }), result()], made],
  ['a word alone', picture, [said('Understood.')], open],
  ['what was asked for, and nothing else', picture, [listed(asked)], open],
  [
    'results of others alone',
    picture,
    [
      { ...result(), id: 41 },
      { ...result(), id: 39 },
    ],
    open,
  ],
  ['work that goes on', picture, [listed(asked, { status: 'pending' })], open],
  [
    'a failure beside a word',
    picture,
    [said('Understood.'), listed({ error: 'Too many heroes.' }, { status: 'failed' })],
    { status: 'failed', files: 0, reason: 'Too many heroes.' },
  ],
  [
    'the end that somebody else has asked for',
    picture,
    [listed(asked, { status: 'cancelled' })],
    { status: 'canceled', files: 0 },
  ],
  ['a model', model, [listed(robot)], made],
  ['a word before the model', model, [listed(robot), said('Understood.')], made],
  ['a word after the model', model, [said('Here it is.'), listed(robot)], made],
  ['a model without a file', model, [listed({ mode: 'image' })], open],
  [
    'a model that could not be made',
    model,
    [listed({ mode: 'image', error: { message: 'No arms were found.' } }, { status: 'failed' })],
    { status: 'failed', files: 0, reason: 'No arms were found.' },
  ],
  ['a converted file with its model', converted, [older({ converted_results: robotAs('obj') })], made],
  [
    'a converted file in a message of its own',
    converted,
    [listed({ mode: 'convert', source_message_id: MODEL, ...robotAs('obj').obj }), older()],
    made,
  ],
  ['a file in another format alone', converted, [older({ converted_results: robotAs('fbx') })], open],
];

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function leave(
  { pluginType, path, open: openService }: Kind,
  messages: object[],
  way: 'followed' | 'found again',
) {
  // Files are called after the time.
  vi.setSystemTime(BEGUN);
  const app = await startGenerationApp();
  const context = app.contextOf(pluginType);
  const history = `/ai-workspace/work-channels/${CHANNEL}/history`;
  app.server.on('POST', path, () => ({ workChannelId: CHANNEL, workChannelMessageId: REQUEST }));
  app.server.on('GET', history, () => ({ items: [] }));
  const generating = openService(app.ports).generate(context);
  generating.catch(() => {});
  await vi.advanceTimersByTimeAsync(1000);
  expect(await app.jobs()).toMatchObject([{ status: 'running' }]);
  app.server.on('GET', history, () => ({ items: messages }));
  vi.setSystemTime(BEGUN);
  if (way === 'followed') {
    app.stream.reopen();
    // Longer than anybody waits.
    await vi.advanceTimersByTimeAsync(60 * 60_000);
    await generating.then(({ kept }) => kept).catch(() => {});
  } else {
    app.restart();
    await openService(app.ports).recover();
  }
  const [job] = await app.jobs();
  const entries = await app.ports.mediaHistory.listEntries(context);
  return {
    job: { status: job?.status, reason: job?.status === 'failed' && job.errorMessage, url: job?.result?.url },
    entries: entries.map(({ id, origin, inputs: { prompt }, outputs }) => ({ id, origin, prompt, outputs })),
    files: app.results(),
  };
}

it.each(rows)('ends alike, followed or found again: %s', async (_what, kind, messages, expected) => {
  const followed = await leave(kind, messages, 'followed');
  const { status, files, reason } = expected;
  expect([followed.job.status, followed.files.length]).toEqual([status, files]);
  if (reason) expect(followed.job.reason).toBe(reason);
  expect(await leave(kind, messages, 'found again')).toEqual(followed);
});
