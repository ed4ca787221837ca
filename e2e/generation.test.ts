import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { Application, waitFor } from './application';

// The page's services without its screens: the page gets them once more, over the same host, and the test calls them as a
// workspace does.

interface Entry {
  id: string;
  outputs: { url?: string; localPath?: string }[];
}
interface Job {
  status: string;
  progress: number;
}
interface Parts {
  SessionStore: { getState(): { setAccount(id: string): void } };
  createProject(project: object): { id: string };
  createAppServices(): {
    pluginStream: { ensureStarted(): Promise<void> };
    queue: { save(job: Job): Promise<Job>; listByProject(projectId: string): Promise<Job[]> };
    projects: { list(): Promise<{ id: string }[]>; save(project: object): Promise<{ id: string }> };
    scopedFs: { selectDirectory(): Promise<string | null> };
    mediaGeneration: {
      generate(request: object): Promise<{ historyEntry: Entry }>;
      listHistory(context: object): Promise<Entry[] | null>;
    };
    mediaHistory: {
      archiveEntry(context: object, entry: Entry): Promise<Entry>;
      listEntries(context: object): Promise<Entry[]>;
    };
  };
}
declare global {
  interface Window {
    parts: Parts;
    services: ReturnType<Parts['createAppServices']>;
    /** The progress of every job as it was saved. */
    progress: number[];
    context: { projectId: string; pluginType: string; category: string; pluginName: string };
  }
}

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const ART = '/plugins/art-generator';

let app: Application;
let code: string;
let folder: string;

beforeAll(async () => {
  const parts = `
    import './renderer/boot/schemasWithoutEval';
    export { createAppServices } from './renderer/boot/createAppServices';
    export { SessionStore } from './renderer/core/sessionStore';
    export { createProject } from './renderer/projects/model/project';`;
  const bundle = await build({
    stdin: { contents: parts, resolveDir: root },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'parts',
    jsx: 'automatic',
    loader: { '.svg': 'dataurl' },
  });
  code = bundle.outputFiles[0]!.text;
  app = await Application.launch();
  await app.signIn();
  folder = join(app.folder, 'Moon');
  mkdirSync(folder);
  await openServices();
  app.answerFolderDialogs(folder);
  await app.page.evaluate(async () => {
    const { projects, scopedFs } = window.services;
    const quorvelRootPath = await scopedFs.selectDirectory();
    await projects.save(window.parts.createProject({ name: 'Moon', storageMode: 'local', quorvelRootPath }));
  });
});
afterAll(() => app?.close());
afterEach(() => app.control.release());

/** The newest job of the plugin. */
const latestJob = () =>
  app.page.evaluate(async () => {
    const { projects, queue } = window.services;
    return (await queue.listByProject((await projects.list())[0]!.id))[0];
  });

async function openServices(): Promise<void> {
  const devtools = await app.page.context().newCDPSession(app.page);
  await devtools.send('Runtime.evaluate', { expression: code });
  await devtools.detach();
  await app.page.evaluate(async () => {
    window.parts.SessionStore.getState().setAccount('cus_mina');
    window.services = window.parts.createAppServices();
    await window.services.pluginStream.ensureStarted();
    const { queue } = window.services;
    const save = queue.save.bind(queue);
    window.progress = [];
    queue.save = (job) => {
      window.progress.push(job.progress);
      return save(job);
    };
  });
}

/** As a workspace does it: the result is archived as soon as it is there. */
function generate(prompt = 'A castle on the moon'): Promise<Entry> {
  return app.page.evaluate(async (prompt) => {
    const { projects, mediaGeneration, mediaHistory } = window.services;
    const projectId = (await projects.list())[0]!.id;
    const context = { projectId, pluginType: 'image.artwork', category: 'image', pluginName: 'Artwork' };
    const inputs = { prompt, referenceCount: 0, dropdowns: { ratio: '16:9' }, curation: {} };
    const config = { outputKind: 'image', creditCost: 10 };
    const { historyEntry } = await mediaGeneration.generate({ context, config, inputs, referenceFiles: [] });
    return mediaHistory.archiveEntry(context, historyEntry);
  }, prompt);
}

const pictures = () => (existsSync(join(folder, '2d')) ? readdirSync(join(folder, '2d')) : []);
const manifest = (): { entries: Entry[] } =>
  JSON.parse(readFileSync(join(folder, '.quorvel/plugins/image.artwork/history.json'), 'utf8'));

it('goes from the form to a picture in the folder, and on in the same channel', async () => {
  await app.control.planGeneration({ workChannelId: 5, messageId: 40, progressEvents: 3 });
  await generate();
  expect(await app.page.evaluate(() => window.progress)).toEqual([0, 10, 15, 20, 25, 100]);
  expect(pictures()).toEqual([expect.stringMatching(/^ART_GENERATOR_[\d_-]+\.png$/)]);
  expect(
    readFileSync(join(folder, '2d', pictures()[0]!))
      .subarray(1, 4)
      .toString(),
  ).toBe('PNG');
  expect(manifest().entries[0]?.id).toBe('msg_40');
  await generate();
  const sent = (await app.control.requests(`POST ${ART}`)).map(({ parts }) => parts?.map(({ name }) => name).join(' '));
  expect(sent).toEqual([
    'projectId prompt aspectRatio imageType',
    'projectId workChannelId prompt aspectRatio imageType',
  ]);
});

it('finds its result before the reply, and after a silence of the stream', async () => {
  await app.control.planGeneration({ eventsFirst: true });
  const early = await generate('A dragon that is early');
  await app.control.planGeneration({ hold: true, events: { lost: true } });
  const late = generate('A dragon that is late');
  await waitFor(async () => (await latestJob())?.status === 'running', 'the running job');
  await app.control.release();
  await app.control.dropStreams();
  expect((await late).id).not.toBe(early.id);
  expect(
    manifest()
      .entries.slice(0, 2)
      .map(({ id }) => id),
  ).toEqual([(await late).id, early.id]);
  expect(pictures()).toHaveLength(4);
});

/** As after a power cut, with the service going on meanwhile. */
async function killAndStart(): Promise<void> {
  await app.kill();
  await app.control.release();
  await app.start();
  await app.signIn();
  await openServices();
}

it('loses no result and has none twice, whenever the application is killed', async () => {
  const answered = pictures().length;
  const moments = {
    // The request is on its way: nobody hears which message it became.
    'the request': { path: ART, status: 'failed' },
    'the generation': { path: null, status: 'succeeded' },
    'the download': { path: '/files/results/*', status: 'succeeded' },
  };
  for (const [moment, { path, status }] of Object.entries(moments)) {
    if (path) await app.control.answer({ path, hold: true });
    else await app.control.planGeneration({ hold: true });
    await app.control.clearRequests();
    generate(`A knight who is stopped by ${moment}`).catch(() => {});
    if (path) await waitFor(async () => (await app.control.requests()).find((sent) => sent.status === null), moment);
    else await waitFor(async () => (await latestJob())?.status === 'running', moment);
    await killAndStart();
    await waitFor(async () => {
      await app.control.release();
      return (await latestJob())?.status === status;
    }, `the end of ${moment}`);
    expect(pictures()).toHaveLength(answered);
  }

  // Everything is offered, and what people save of it is there once.
  await app.page.evaluate(async () => {
    const { projects, mediaHistory, mediaGeneration } = window.services;
    const context = { projectId: (await projects.list())[0]!.id, pluginType: 'image.artwork', category: 'image' };
    for (const entry of (await mediaGeneration.listHistory(context)) ?? []) {
      await mediaHistory.archiveEntry(context, entry);
    }
  });
  const [{ messages = [] } = {}] = (await app.control.fixture()).accounts;
  const made = messages.filter(({ workChannelId, status }) => workChannelId === 5 && status === 'completed');
  expect(made).toHaveLength(answered + 3);
  expect(pictures()).toHaveLength(made.length);
  expect(new Set(manifest().entries.map(({ id }) => id))).toEqual(new Set(made.map(({ id }) => `msg_${id}`)));
});
