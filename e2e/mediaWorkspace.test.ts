import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application, waitFor } from './application';

// The tests go on in the project that the first lines create, one plugin after the other.
let app: Application;
let project: string;
let folder: string;

beforeAll(async () => {
  app = await Application.launch();
  const games = join(app.folder, 'games');
  folder = join(games, 'Skyforge');
  mkdirSync(games);
  await app.signIn();
  await visit('/projects');
  await button('New Project').click();
  const dialog = app.page.getByRole('dialog');
  await dialog.getByRole('textbox').first().fill('Skyforge');
  app.answerFolderDialogs(games);
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByText(folder).waitFor();
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await app.page.waitForURL(/\/projects\/prj_/);
  project = /prj_[\w-]+/.exec(app.page.url())![0];
});
afterAll(() => app?.close());

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const prompt = () => app.page.getByRole('textbox', { name: 'Prompt' });
const generateButton = () => button(/^Generate - \d+$/);
const recent = () => app.page.getByRole('complementary', { name: 'Category history' });
const picture = () => button('View fullscreen').getByRole('img');

async function visit(path: string): Promise<void> {
  await app.page.goto(new URL(path, app.page.url()).href);
}

async function openPlugin(pluginType: string): Promise<void> {
  const category = pluginType.startsWith('sound') ? 'sound' : '2d';
  await visit(`/projects/${project}?category=${category}&plugin=${pluginType}`);
  await app.page.getByRole('tab', { name: 'Workspace' }).waitFor();
}

async function generate(text: string): Promise<void> {
  await prompt().fill(text);
  await waitFor(() => generateButton().isEnabled(), 'the button');
  await prompt().press('Enter');
}

async function choose(label: string, option: string): Promise<void> {
  await app.page.getByRole('combobox', { name: label }).click();
  await app.page.getByRole('option', { name: option }).click();
}

const results = (tab = '2d') => (existsSync(join(folder, tab)) ? readdirSync(join(folder, tab)).sort() : []);
const historyOf = (pluginType: string): { id: string }[] =>
  JSON.parse(readFileSync(join(folder, `.quorvel/plugins/${pluginType}/history.json`), 'utf8')).entries;
const jobs = (): { status: string; pluginType: string }[] =>
  JSON.parse(readFileSync(join(app.userDataDir, 'quorvel.queue.json'), 'utf8')).jobs;

it('makes an image from a prompt, shows how far it is, and saves it in the project', async () => {
  const { page, control } = app;
  await openPlugin('image.artwork');
  expect(await generateButton().isDisabled()).toBe(true);
  await choose('Aspect ratio', '16:9');
  await control.planGeneration({ workChannelId: 5, messageId: 40, progressEvents: 3, hold: true });
  await generate('A lighthouse on a floating island');
  const progress = page.getByRole('progressbar');
  await waitFor(async () => (await progress.getAttribute('value')) === '25', 'the progress of three events');
  expect(await recent().getByRole('status').textContent()).toBe('Generating…');

  await control.release();
  await picture().waitFor();
  await waitFor(() => results().length === 1, 'the saved picture');
  expect(results()[0]).toMatch(/^ART_GENERATOR_[\d_-]+\.png$/);
  await waitFor(() => historyOf('image.artwork')[0]?.id === 'msg_40', 'the entry of the history');
  await recent().getByRole('img', { name: 'Saved locally' }).waitFor();

  await generate('The same at night');
  await waitFor(() => results().length === 2, 'the second picture');
  const sent = await control.requests('POST /plugins/art-generator');
  const forms = sent.map(({ parts }) => parts?.map(({ name, text }) => [name, text]));
  const remoteProjectId = expect.stringMatching(/^\d+$/);
  expect(forms[0]).toEqual([
    ['projectId', remoteProjectId],
    ['prompt', 'A lighthouse on a floating island'],
    ['aspectRatio', '2048x1152'],
    ['imageType', 'illustration'],
  ]);
  expect(forms[1]?.slice(0, 2)).toEqual([
    ['projectId', remoteProjectId],
    ['workChannelId', '5'],
  ]);
});

it('shows its own result, also when it is there before the reply or while nobody listens', async () => {
  const { control } = app;
  const [before] = [await picture().getAttribute('src')];
  await control.planGeneration({ eventsFirst: true });
  await generate('A dragon that is early');
  await waitFor(() => results().length === 3, 'the early picture');
  const early = await waitFor(async () => {
    const src = await picture().getAttribute('src');
    return src !== before && src;
  }, 'the early picture on the stage');

  await control.planGeneration({ hold: true, events: { lost: true } });
  await generate('A dragon that is late');
  await app.page.getByRole('progressbar').waitFor();
  await control.release();
  await control.dropStreams();
  await waitFor(() => results().length === 4, 'the late picture');
  await waitFor(async () => ![early, before].includes(await picture().getAttribute('src')), 'it on the stage');
});

it('takes a huge picture as reference, refuses what is none, and keeps both and the prompt on the way to the shop', async () => {
  const { page, control } = app;
  const [broken, huge] = [join(app.folder, 'broken.png'), join(app.folder, 'huge.png')];
  writeFileSync(broken, 'no picture');
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
  const size = { width: 4200, height: 3000 };
  await sharp({ create: { ...size, channels: 3, background: 'white', noise } })
    .png({ compressionLevel: 0 })
    .toFile(huge);
  await app.pickFiles('input[type=file]', [broken, huge]);
  await page.getByText('Could not read broken.png as an image.').waitFor();
  const reference = page.getByRole('img', { name: 'huge.webp' });
  await reference.waitFor();

  await control.answer({ path: '/plugins/art-generator', status: 402, body: { message: 'There are 3 credits left.' } });
  await generate('A harbour in the mist');
  await page.getByText('There are 3 credits left.').waitFor();
  await button('Buy credits').click();
  await page.waitForURL(/\/pricing/);
  await page.goBack();
  await reference.waitFor();
  expect(await prompt().inputValue()).toBe('A harbour in the mist');
  const [sent] = (await control.requests('POST /plugins/art-generator')).slice(-1);
  const files = sent?.parts?.flatMap(({ filename, size = 0 }) => (filename ? [[filename, size < 30_000_000]] : []));
  expect(files).toEqual([['huge.webp', true]]);
});

it('hands a result on to the sprite sheets, which ask twice, until somebody has had enough', async () => {
  const { page, control } = app;
  const question = page.getByRole('region', { name: 'Choose your options' });
  await choose('Use in', 'Sprite sheet');
  await page.getByRole('img', { name: /^ART_GENERATOR/ }).waitFor();
  const SPRITES = 'POST /plugins/curation-generator/sprite-sheet/generate';
  const begin = async () => {
    await control.clearRequests();
    await control.planGeneration({ rounds: 2 });
    await generate('Walks on');
    await question.getByRole('group').first().getByRole('button').first().click();
    await question.getByRole('button', { name: 'Confirm' }).click();
  };
  const answerInOwnWords = async () => {
    await control.waitForRequests(SPRITES, 2);
    await question.getByRole('textbox').first().waitFor();
    for (const field of await question.getByRole('textbox').all()) await field.fill('#88ccff');
    // What is half answered is still there after a look at the history.
    await page.getByRole('tab', { name: 'History' }).click();
    await page.getByRole('status').getByRole('button', { name: 'Workspace' }).click();
  };
  await begin();
  await answerInOwnWords();
  await question.getByRole('button', { name: 'Confirm' }).click();
  await waitFor(() => results().filter((name) => name.startsWith('CURATION_SPRITE')).length === 2, 'both files');
  const sent = await control.requests(SPRITES);
  const answers = sent.flatMap(({ body }) => (body ? JSON.parse(body).input.answers : []));
  expect(answers[0]).toEqual({ questionId: expect.any(String), selectedOptionId: expect.any(String) });
  expect(answers.at(-1)).toMatchObject({ customInputId: expect.any(String), text: '#88ccff' });

  await begin();
  await answerInOwnWords();
  await question.getByRole('button', { name: 'Cancel' }).click();
  await waitFor(() => jobs()[0]?.status === 'canceled', 'the cancelled job');
  await picture().first().waitFor();
  expect(await page.getByRole('alert').count()).toBe(0);
});

it('keeps generated sound code away from everything, and goes on after code that fails or never ends', async () => {
  const { page, control } = app;
  await openPlugin('sound.code');
  const play = () => page.getByRole('button', { name: 'Play sound code' }).first();
  const alert = page.getByText('Could not run the generated sound code.');
  const makeSound = async (code: string) => {
    const saved = results('sound').length;
    await control.planGeneration({ content: { result: code } });
    await generate(`Sound ${saved}`);
    await waitFor(() => results('sound').length === saved + 1, 'the saved code');
    await waitFor(() => generateButton().isEnabled(), 'the end');
  };
  const ended = () => waitFor(() => play().isEnabled(), 'the end of the sound');

  await makeSound(`
    const leak = '${app.service.url}/external-api/leak';
    const ways = {
      network: () => fetch(leak),
      socket: () => new Promise((open, fail) => Object.assign(new WebSocket('${app.service.url.replace('http', 'ws')}'), { onopen: open, onerror: fail })),
      worker: () => new Promise((reach, fail) => {
        const worker = new Worker(URL.createObjectURL(new Blob(['fetch("' + leak + '").then(() => postMessage(1), () => postMessage(0))'])));
        worker.onmessage = ({ data }) => (data ? reach() : fail());
        worker.onerror = fail;
      }),
      storage: () => localStorage.length,
      database: () => new Promise((reach, fail) => Object.assign(indexedDB.open('x'), { onsuccess: reach, onerror: fail })),
      cookies: () => document.cookie,
      page: () => top.document.title,
      bridge: () => top.quorvelDesktop.invoke,
      ownBridge: () => quorvelDesktop.invoke,
      peers: () => new RTCPeerConnection(),
      window: () => open(leak).closed,
    };
    async function playSound() {
      const reached = [];
      for (const [name, way] of Object.entries(ways)) {
        try { await way(); reached.push(name); } catch {}
      }
      new Image().src = leak;
      new Tone.Synth().toDestination().triggerAttackRelease('C5', '16n');
      if (reached.length > 0) throw new Error('Reached ' + reached);
    }`);
  await play().click();
  await ended();
  expect(await alert.count()).toBe(0);

  // Leaving its page would reach the network too.
  await makeSound(
    `function playSound() { location.href = '${app.service.url}/external-api/leak'; return new Promise(() => {}); }`,
  );
  await play().click();
  await alert.waitFor();
  expect((await control.requests()).filter(({ path }) => path.includes('leak'))).toEqual([]);

  await makeSound('function playSound() { globalThis.tries = (globalThis.tries ?? 0) + 1; if (tries === 1) throw 0; }');
  await play().click();
  await alert.waitFor();
  await play().click();
  await ended();
  expect(await alert.count()).toBe(0);

  await makeSound('function playSound() { while (true); }');
  await play().click();
  // The page isn't stopped by it.
  await choose('Plugin', 'Voice');
  await choose('Plugin', 'Sound code');
  await makeSound('function playSound() {}');
  await waitFor(async () => {
    await play().click();
    await ended();
    return (await alert.count()) === 0;
  }, 'another sandbox');
});

it('lists what works without the service when the catalogue fails', async () => {
  const { page, control } = app;
  await control.answer({ method: 'GET', path: '/plugins', status: 500, times: 'always' });
  await visit('/library');
  await page.getByText('Could not load the plugin catalog').waitFor();
  for (const name of ['Code Editor', 'Sprite Editor'])
    await page.getByRole('article').filter({ hasText: name }).waitFor();
  await control.clearAnswers();
  await button('Retry').click();
  await page.getByRole('article').filter({ hasText: 'Artwork' }).waitFor();
});

it('has every result that was paid for once, whenever the application is killed', { timeout: 480_000 }, async () => {
  const { control } = app;
  const ART = '/plugins/art-generator';
  const isOnItsWay = (path: string) =>
    waitFor(async () => (await control.requests()).some((sent) => sent.path === path && sent.status === null), path);
  const isRunning = () => waitFor(() => jobs()[0]?.status === 'running', 'the running job');
  const finish = async (afterMs: number) => {
    await isRunning();
    await control.release();
    await new Promise((resolve) => setTimeout(resolve, afterMs));
  };
  // What is planned before the button is pressed, and what is waited for then.
  const moments: [() => Promise<void>, () => Promise<unknown>][] = [
    [async () => {}, async () => {}],
    [() => control.answer({ path: ART, hold: true }), () => isOnItsWay(ART)],
    [() => control.planGeneration({ eventsFirst: true }), () => control.waitForRequests(`POST ${ART}`)],
    [() => control.planGeneration({ hold: true, progressEvents: 0 }), isRunning],
    [() => control.planGeneration({ hold: true }), () => app.page.getByRole('progressbar').waitFor()],
    [() => control.answer({ path: '/files/results/*', hold: true }), () => control.waitForRequests(`POST ${ART}`)],
    ...[0, 20, 60, 200].map((afterMs): [() => Promise<void>, () => Promise<unknown>] => [
      () => control.planGeneration({ hold: true }),
      () => finish(afterMs),
    ]),
  ];
  const before = results().length;
  await openPlugin('image.artwork');
  for (const [index, [plan, moment]] of moments.entries()) {
    await control.clearRequests();
    await plan();
    await prompt().fill(`Knight ${index}`);
    await generateButton().click();
    await moment();
    await app.kill();
    await control.clearAnswers();
    await control.release();
    await app.start();
    await app.signIn();
    await openPlugin('image.artwork');
  }

  const { accounts } = await control.fixture();
  const made = accounts[0]!.messages.filter(
    ({ status, content }) => status === 'completed' && /"prompt":"Knight/.test(JSON.stringify(content)),
  );
  expect(made.length).toBeGreaterThanOrEqual(9);

  await app.page.getByRole('tab', { name: 'History' }).click();
  const cards = app.page.getByRole('button', { name: /^Knight/ });
  await waitFor(async () => (await cards.count()) === made.length, 'every knight');
  const saved = cards.getByRole('img', { name: 'Saved locally' });
  await waitFor(async () => (await saved.count()) === results().length - before, 'what is saved');

  // One Escape closes one thing.
  await cards.first().click();
  await button('View fullscreen').click();
  await button('Close preview').press('Escape');
  await app.page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await button('View fullscreen').isVisible()).toBe(true);
  await app.page.keyboard.press('Escape');

  await button('Manage history').click();
  for (const card of await cards.all()) await card.click();
  await button('Download selected').click();
  await waitFor(async () => (await saved.count()) === made.length, 'all of them saved');
  expect(results()).toHaveLength(before + made.length);
  expect(new Set(await cards.evaluateAll((all) => all.map((card) => card.ariaLabel)))).toHaveProperty(
    'size',
    made.length,
  );
});
