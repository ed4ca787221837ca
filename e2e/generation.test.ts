/*
 * Runs the page's generation services against a real host and checks that each result ends up once
 * in the project's folder and its history. The services are bundled once into a string, which
 * `openServices` evaluates in the page and leaves on `window`; helpers then call them there, while
 * `pictures`, `manifest` and `storedJobs` read the disk directly. A restart brings a new page, so
 * the services have to be opened again after it. The tests share one account, one project and one
 * channel of pictures, and must run in order, because later counts include what earlier tests
 * made.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { DEMO_EMAIL, SECOND_EMAIL } from '../service/seed';
import { Application, keptRecord, waitFor } from './application';

// The page's services without its screens: the page gets them once more, over the same host, and the test calls them as a
// workspace does.

interface Entry {
  /**
   * For a generated picture this is the service's message id behind `msg_`: message 40 becomes
   * `msg_40`.
   */
  id: string;
  outputs: { url?: string; localPath?: string }[];
}
/**
 * A question is answered either with the id of one of its options or with the id of its custom
 * input and a text.
 */
interface Curation {
  questions: { questionId: string; options: { id: string }[]; customInput: { id: string } }[];
}
interface Job {
  status: string;
  progress: number;
}
/**
 * Written by hand for just what the tests call. The bundle reaches the page as a string, so the
 * compiler does not compare these types with the real modules, and a difference shows only when a
 * test runs.
 */
interface Parts {
  SessionStore: { getState(): { setAccount(id: string): void } };
  createProject(project: object): { id: string };
  createAppServices(): {
    pluginStream: { ensureStarted(): Promise<void> };
    queue: { save(job: Job): Promise<Job>; listByProject(projectId: string): Promise<Job[]> };
    projects: { list(): Promise<{ id: string }[]>; save(project: object): Promise<{ id: string }> };
    scopedFs: { selectDirectory(): Promise<string | null> };
    mediaGeneration: {
      /**
       * Two promises in a row: the outer one settles before the result is in the folder, and
       * `kept` brings the entry once it is stored.
       */
      generate(request: object): Promise<{ kept: Promise<{ entry: Entry }> }>;
      listHistory(context: object): Promise<Entry[] | null>;
    };
    threeDGeneration: {
      generate(request: object): Promise<unknown>;
      recoverPendingOperations(): Promise<void>;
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
/**
 * Kept for the whole run, since each new page needs it again while bundling it once is enough.
 */
let code: string;
let folder: string;

beforeAll(async () => {
  // The order of these lines counts: modules are evaluated in the order of their imports, so the
  // first has run before any service is loaded.
  const parts = `
    import './renderer/boot/schemasWithoutEval';
    export { createAppServices } from './renderer/boot/createAppServices';
    export { SessionStore } from './renderer/core/sessionStore';
    export { createProject } from './renderer/projects/model/project';`;
  // The text above has no file of its own, so `resolveDir` tells from where its relative paths
  // start. As an `iife` with a global name, the bundle puts its exports into one variable,
  // `parts`.
  const bundle = await build({
    stdin: { contents: parts, resolveDir: root },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'parts',
    // Nothing here asks for it, and what waits for its texts fits into no such bundle.
    external: ['./state/planningChats'],
    jsx: 'automatic',
    loader: { '.svg': 'dataurl' },
  });
  code = bundle.outputFiles[0]!.text;
  app = await Application.launch();
  // The services are opened under this name.
  await app.control.change({ accounts: [{ email: DEMO_EMAIL, customerKey: 'cus_mina' }] });
  await app.signIn();
  folder = join(app.folder, 'Moon');
  mkdirSync(folder);
  await openServices();
  // Has to precede the call below, where `selectDirectory` asks for the folder and gets this one.
  app.answerFolderDialogs(folder);
  await app.page.evaluate(async () => {
    const { projects, scopedFs } = window.services;
    const quorvelRootPath = await scopedFs.selectDirectory();
    await projects.save(window.parts.createProject({ name: 'Moon', storageMode: 'local', quorvelRootPath }));
  });
});
afterAll(() => app?.close());
// A test that fails halfway may leave replies on hold, which would block the tests after it.
afterEach(() => app.control.release());

/** The newest job of the plugin. */
const latestJob = () =>
  app.page.evaluate(async () => {
    const { projects, queue } = window.services;
    return (await queue.listByProject((await projects.list())[0]!.id))[0];
  });

async function openServices(accountId = 'cus_mina'): Promise<void> {
  // Evaluated as a script at the top level of the page, where the bundle's variable becomes
  // `window.parts`. Inside a function it would stay local and be lost.
  const devtools = await app.page.context().newCDPSession(app.page);
  await devtools.send('Runtime.evaluate', { expression: code });
  await devtools.detach();
  await app.page.evaluate(async (accountId) => {
    // The account is set before the services are created, so that they start under its name.
    window.parts.SessionStore.getState().setAccount(accountId);
    window.services = window.parts.createAppServices();
    await window.services.pluginStream.ensureStarted();
    const { queue } = window.services;
    // Bound to the queue because it is called on its own below, where it would otherwise lose its
    // `this`.
    const save = queue.save.bind(queue);
    window.progress = [];
    queue.save = (job) => {
      // Noted before the saving starts, so the list follows the order of the calls. It begins
      // empty at each opening of the services.
      window.progress.push(job.progress);
      return save(job);
    };
  }, accountId);
}

/** Until the result is where the project keeps it. */
function generate(prompt = 'A castle on the moon'): Promise<Entry> {
  // The function is sent to the page as text and sees no variables of the test, so the prompt
  // travels as an argument.
  return app.page.evaluate(async (prompt) => {
    const { projects, mediaGeneration } = window.services;
    const projectId = (await projects.list())[0]!.id;
    const context = { projectId, pluginType: 'image.artwork', category: 'image', pluginName: 'Artwork' };
    const inputs = { prompt, referenceCount: 0, dropdowns: { ratio: '16:9' }, curation: {} };
    const config = { outputKind: 'image', creditCost: 10 };
    return (await mediaGeneration.generate({ context, config, inputs, referenceFiles: [] }).then(({ kept }) => kept))
      .entry;
  }, prompt);
}

/**
 * Paths are relative to the project's folder, and `join` gives them the separator of the system.
 * The prefix tells pictures from sprite sheets, which lie in the same `2d` folder.
 */
const pictures = (prefix = 'ART_GENERATOR') =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((path) =>
    path.startsWith(join('2d', `${prefix}_`)),
  );
/**
 * Read anew at each call, newest entry first. It throws while no result has been kept yet, because
 * the file is missing then.
 */
const manifest = (): { entries: Entry[] } =>
  JSON.parse(readFileSync(join(folder, '.quorvel/plugins/image.artwork/history.json'), 'utf8'));

it('goes from the form to a picture in the folder, and on in the same channel', async () => {
  await app.control.planGeneration({ workChannelId: 5, messageId: 40, progressEvents: 3 });
  await generate();
  // The set drops repeated values and keeps the order in which they first appeared, so saving the
  // same progress twice does no harm.
  expect(await app.page.evaluate(() => [...new Set(window.progress)])).toEqual([0, 10, 15, 20, 25, 100]);
  // The dot after `2d` stands for either separator, slash or backslash.
  expect(pictures()).toEqual([expect.stringMatching(/^2d.ART_GENERATOR_[\d_-]+\.png$/)]);
  // A PNG file starts with one byte that is no letter, followed by these three.
  expect(readFileSync(join(folder, pictures()[0]!)).subarray(1, 4).toString()).toBe('PNG');
  expect(manifest().entries[0]?.id).toBe('msg_40');
  await generate();
  // The field names of both requests tell them apart: only the second names a channel, the one
  // that the first generation opened.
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
  // Not awaited yet: the reply is on hold, and the stream has to be dropped while this is still
  // under way.
  const late = generate('A dragon that is late');
  await waitFor(async () => (await latestJob())?.status === 'running', 'the running job');
  await app.control.release();
  // The finishing event is lost, so the result has to be found by another way once the stream has
  // been cut.
  await app.control.dropStreams();
  expect((await late).id).not.toBe(early.id);
  expect(
    manifest()
      .entries.slice(0, 2)
      .map(({ id }) => id),
  ).toEqual([(await late).id, early.id]);
  // Two pictures from the test before and two from this one.
  expect(pictures()).toHaveLength(4);
});

it('asks what a sprite sheet needs to know, until it is there or cancelled', async () => {
  const make = (roundsToAnswer: number) =>
    app.page.evaluate(async (roundsToAnswer) => {
      const { projects, mediaGeneration } = window.services;
      const canvas = new OffscreenCanvas(64, 64);
      canvas.getContext('2d')?.fillRect(16, 16, 32, 32);
      const figure = new File([await canvas.convertToBlob()], 'figure.png', { type: 'image/png' });
      const projectId = (await projects.list())[0]!.id;
      const context = { projectId, pluginType: 'sprite.sprite', category: 'sprite', pluginName: 'Sprites' };
      const asked: string[][] = [];
      const request = {
        context,
        config: { outputKind: 'spritesheet', creditCost: 65 },
        inputs: { prompt: 'A block', referenceCount: 1, dropdowns: {}, curation: {}, background: true },
        referenceFiles: [figure],
        async onSpriteCuration({ questions }: Curation) {
          // Recorded before the decision, so a round that gets cancelled counts as asked. With
          // `roundsToAnswer` 1, the second round makes the length 2, which is more than 1, and the
          // answer is null.
          asked.push(questions.map(({ questionId }) => questionId));
          if (asked.length > roundsToAnswer) return null;
          // The first round picks an option and later ones send a text, so a run with two answers
          // covers both kinds.
          return questions.map(({ questionId, options, customInput }) =>
            asked.length === 1
              ? { questionId, selectedOptionId: options[0]!.id }
              : { questionId, customInputId: customInput.id, text: 'as it comes' },
          );
        },
      };
      // Only the name of an error is handed back, as a plain string that the test can compare.
      const outcome = await mediaGeneration
        .generate(request)
        .then(async ({ kept }) => (await kept).entry)
        .catch((error: Error) => error.name);
      return { asked, outcome };
    }, roundsToAnswer);

  const { asked, outcome } = await make(2);
  expect(asked).toEqual([['motion'], ['speed']]);
  expect(outcome).toMatchObject({ outputs: [{ name: expect.stringMatching(/_1\.png$/) }, { animated: true }] });
  expect(pictures('CURATION_SPRITE_SHEET_GENERATOR')).toHaveLength(2);

  expect((await make(1)).outcome).toBe('SpriteGenerationCancelled');
  expect(await latestJob()).toMatchObject({ status: 'canceled' });
  const [{ messages = [] } = {}] = (await app.control.fixture()).accounts;
  // Mind the spelling: the service's message is `cancelled`, while the job in the queue is
  // `canceled`.
  expect(messages.at(-1)).toMatchObject({ status: 'cancelled' });
});

it('shows that a model was finished while the application was closed, to the account that asked for it', async () => {
  await app.control.planGeneration({ hold: true });
  await app.page.evaluate(async () => {
    const { projects, threeDGeneration } = window.services;
    const canvas = new OffscreenCanvas(64, 64);
    canvas.getContext('2d')?.fillRect(16, 16, 32, 32);
    const image = new File([await canvas.convertToBlob()], 'figure.png', { type: 'image/png' });
    const projectId = (await projects.list())[0]!.id;
    const context = { projectId, pluginType: 'three_d.ai_maker', category: 'three_d', pluginName: '3D' };
    // Not awaited, because the application quits before the generation can end.
    void threeDGeneration.generate({ context, viewMode: 'single', topology: 'triangle', images: { image } });
  });
  // Looks at the disk instead of the page: what is stored there is all that the next start will
  // know.
  await waitFor(() => storedJobs()[0]?.status === 'running', 'the running job');
  await app.quit();
  // Released between quitting and starting, so the model is finished while nobody listens.
  await app.control.release();
  await app.start();
  await app.signIn(SECOND_EMAIL);
  await openServices('cus_other');
  await app.page.evaluate(() => window.services.threeDGeneration.recoverPendingOperations());
  // The other account can not confirm the result, yet the job must not count as failed, or its
  // owner would never get it.
  expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
  await app.signIn();
  // Recovery is not called again here: the return of the right account has to be enough to finish
  // the job.
  await app.page.evaluate(() => window.parts.SessionStore.getState().setAccount('cus_mina'));
  await waitFor(async () => (await latestJob())?.status === 'succeeded', 'the end of the job');
});

/** As the next start finds them. */
const storedJobs = () => keptRecord<{ jobs: Job[] }>(join(app.userDataDir, 'quorvel.queue.json'))?.jobs ?? [];

/**
 * Where `path` is given, the reply to that request is held; null means that the generation itself
 * is held.
 */
const moments = [
  { moment: 'the request', path: ART },
  { moment: 'the generation', path: null },
  { moment: 'the download', path: '/files/results/*' },
];

it.each(moments)('saves every result once and whole when it is killed during $moment', async ({ moment, path }) => {
  const before = pictures();
  if (path) await app.control.answer({ path, hold: true });
  else await app.control.planGeneration({ hold: true });
  // Emptied so that a request without a status, found below, can only belong to this generation.
  await app.control.clearRequests();
  // The kill takes the page away in the middle of the call, so a rejection is expected and must
  // not fail the run.
  generate(`A knight who is stopped by ${moment}`).catch(() => {});
  // A status of null marks a request that has no reply yet, which places the kill within the
  // chosen moment.
  if (path) await waitFor(async () => (await app.control.requests()).find((sent) => sent.status === null), moment);
  else await waitFor(() => storedJobs()[0]?.status === 'running', moment);
  await app.kill();
  await app.start();
  await app.signIn();
  await openServices();
  await waitFor(async () => {
    // Repeated at each turn, so that a reply held after one release is let go by the next.
    await app.control.release();
    return (await latestJob())?.status === 'succeeded';
  }, 'the end of the job');
  // Exactly one more: none would be a lost result, and two would be one saved again after the
  // restart.
  expect(pictures()).toHaveLength(before.length + 1);
});

it('offers every result after all this, and none twice', async () => {
  await app.page.evaluate(async () => {
    const { projects, mediaHistory, mediaGeneration } = window.services;
    const context = { projectId: (await projects.list())[0]!.id, pluginType: 'image.artwork', category: 'image' };
    for (const entry of (await mediaGeneration.listHistory(context)) ?? []) {
      // Archives once more what is already kept, which must add neither a second file nor a second
      // entry.
      await mediaHistory.archiveEntry(context, entry);
    }
  });
  const [{ messages = [] } = {}] = (await app.control.fixture()).accounts;
  const made = messages.filter(({ workChannelId, status }) => workChannelId === 5 && status === 'completed');
  // Two pictures each from the first two tests, and one for each of the three moments: 7. The
  // sprites and the model are left out by the channel.
  expect(made).toHaveLength(4 + moments.length);
  expect(pictures()).toHaveLength(made.length);
  // Sets compare which ids exist, whatever their order; the count of files above is what would
  // reveal a picture saved twice.
  expect(new Set(manifest().entries.map(({ id }) => id))).toEqual(new Set(made.map(({ id }) => `msg_${id}`)));
});
