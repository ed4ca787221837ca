import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import type { GenerationPlan } from '../service/generation/steering';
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
afterEach(() => app.control.finishGenerations());

async function openServices(): Promise<void> {
  const devtools = await app.page.context().newCDPSession(app.page);
  await devtools.send('Runtime.evaluate', { expression: code });
  await devtools.detach();
  await app.page.evaluate(async () => {
    window.parts.SessionStore.getState().setAccount('cus_mina');
    window.services = window.parts.createAppServices();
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
