import { once } from 'node:events';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { type Application, waitFor } from './application';
import { itOnce } from './itOnce';
import { MediaProject } from './mediaProject';

// The tests go on in one project, one plugin after the other.
let app: Application;
let media: MediaProject;

beforeAll(async () => {
  media = await MediaProject.start();
  app = media.app;
});
afterAll(() => app?.close());

const recent = () => app.page.getByRole('complementary', { name: 'Category history' });
const picture = () => media.button('View fullscreen').getByRole('img');
/** Waits for an announcement to screen readers. */
const heard = (news: string) => app.page.getByRole('status').filter({ hasText: news }).waitFor();

/** What has come of each request there, without what was said about it. */
const workOnService = async () =>
  (await app.control.fixture()).accounts[0]!.messages.filter(
    ({ content }) => typeof content !== 'string' && !('text' in content),
  );

async function choose(label: string, option: string): Promise<void> {
  await app.page.getByRole('combobox', { name: label }).click();
  await app.page.getByRole('option', { name: option }).click();
}

it('makes an image from a prompt, shows how far it is, and saves it in the project', async () => {
  const { page, control } = app;
  await media.openPlugin('image.artwork');
  expect(await media.generateButton().isDisabled()).toBe(true);
  await page.getByText('Enter a prompt to generate.').waitFor();
  await choose('Aspect ratio', '16:9');
  await control.planGeneration({ workChannelId: 5, messageId: 40, progressEvents: 3, hold: true });
  await media.generate('A lighthouse on a floating island');
  const progress = page.getByRole('progressbar');
  await waitFor(async () => (await progress.getAttribute('value')) === '25', 'the progress of three events');
  await recent().getByText('Generating…').waitFor();

  await control.release();
  await picture().waitFor();
  await heard('Artwork: Done');
  await waitFor(() => media.results().length === 1, 'the saved picture');
  const [name = ''] = media.results();
  expect(name).toMatch(/^ART_GENERATOR_[\d_-]+\.png$/);
  expect(
    readFileSync(join(media.folder, '2d', name))
      .subarray(1, 4)
      .toString(),
  ).toBe('PNG');
  await waitFor(() => media.history('image.artwork')[0]?.id === 'msg_40', 'the entry of the history');
  await recent().getByRole('img', { name: 'Saved locally' }).waitFor();

  // Its file is saved before it can be seen: until then nobody may think that it is lost.
  let show = () => {};
  const arrival = new Promise<void>((resolve) => (show = resolve));
  const ofResults = /\/files\/results\//;
  await page.route(ofResults, async (route) => {
    await arrival;
    await route.continue();
  });
  await media.generate('The same at night');
  await waitFor(() => media.results().length === 2, 'the second picture');
  await waitFor(async () => (await page.getByText('Loading…').count()) === 2, 'the words on the stage and its card');
  expect(await media.generateButton().isEnabled()).toBe(true);
  expect(await page.locator('.quorvel-stage [data-shown]').count()).toBe(0);
  show();
  await page.locator('.quorvel-stage [data-shown]').waitFor();
  await waitFor(async () => (await page.getByText('Loading…').count()) === 0, 'the pictures');
  await page.unroute(ofResults);
  // Dropped on the prompt, the picture becomes a reference, and not its address as text.
  await picture().dragTo(media.prompt());
  await page.locator('[data-slot="0"] img').waitFor();
  expect(await media.prompt().inputValue()).toBe('The same at night');
  await page.locator('[data-slot="0"]').hover();
  await page.locator('[data-slot="0"] button').click();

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
  await media.generate('A dragon that is early');
  await waitFor(() => media.results().length === 3, 'the early picture');
  const early = await waitFor(async () => {
    const src = await picture().getAttribute('src');
    return src !== before && src;
  }, 'the early picture on the stage');
  await waitFor(() => media.jobs()[0]?.status === 'succeeded', 'the end of its job');

  await control.planGeneration({ hold: true, events: { lost: true } });
  await media.generate('A dragon that is late');
  await waitFor(() => media.jobs()[0]?.status === 'running', 'the running job');
  await control.release();
  const isMade = async () => (await workOnService()).every(({ status }) => status === 'completed');
  await waitFor(isMade, 'the picture that nobody has told of');
  await control.dropStreams();
  await waitFor(() => media.results().length === 4, 'the late picture');
  await waitFor(async () => ![early, before].includes(await picture().getAttribute('src')), 'it on the stage');
  const made = (await workOnService()).map(({ id }) => `msg_${id}`).reverse();
  await waitFor(() => media.history('image.artwork').length === 4, 'the entries of the history');
  expect(media.history('image.artwork').map(({ id }) => id)).toEqual(made);
});

itOnce('closes one thing with one Escape', async () => {
  const { page } = app;
  await page.getByRole('tab', { name: 'History' }).click();
  await page
    .getByRole('button', { name: /^A dragon/ })
    .first()
    .click();
  await media.button('View fullscreen').click();
  await media.button('Close preview').press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await media.button('View fullscreen').isVisible()).toBe(true);
  await page.keyboard.press('Escape');

  await media.button('Manage history').click();
  await page
    .getByRole('button', { name: /^A dragon/ })
    .first()
    .click();
  await media.button('Delete selected').click();
  await page.getByRole('dialog', { name: 'Delete selected' }).press('Escape');
  await page.getByText('1 selected').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Workspace' }).click();
});

it('takes a huge picture as reference, ignores what is none, and makes what failed from what still stands there', async () => {
  const { page, control } = app;
  const [broken, huge] = [join(app.folder, 'broken.png'), join(app.folder, 'huge.png')];
  writeFileSync(broken, 'no picture');
  // A large file is all that it takes: one colour is quickly drawn, and quickly made smaller.
  await sharp({ create: { width: 4200, height: 3000, channels: 3, background: 'white' } })
    .png({ compressionLevel: 0 })
    .toFile(huge);
  expect(statSync(huge).size).toBeGreaterThan(30_000_000);
  await app.pickFiles('input[type=file]', [broken, huge]);
  const reference = page.getByRole('img', { name: 'huge.webp' });
  await reference.waitFor();

  await control.answer({ path: '/plugins/art-generator', status: 402, body: { message: 'There are 3 credits left.' } });
  await media.generate('A harbour in the mist');
  const refusal = app.alerts().filter({ hasText: 'There are 3 credits left.' });
  await refusal.waitFor();
  // On the way to more credits.
  await app.visit('/');
  await media.openPlugin('image.artwork');
  await reference.waitFor();
  await picture().waitFor();
  expect(await refusal.count()).toBe(0);
  await control.clearRequests();
  await media.generateButton().click();
  const [sent] = await control.waitForRequests('POST /plugins/art-generator');
  expect(sent?.parts).toContainEqual(expect.objectContaining({ name: 'prompt', text: 'A harbour in the mist' }));
  const files = sent?.parts?.flatMap(({ filename, size = 0 }) => (filename ? [[filename, size < 30_000_000]] : []));
  expect(files).toEqual([['huge.webp', true]]);
  await waitFor(() => media.results().length === 5, 'the harbour');
});

it('hands a result on to the sprite sheets, which ask twice, until somebody has had enough', async () => {
  const { page, control } = app;
  const question = page.getByRole('region', { name: 'Choose your options' });
  await choose('Use in', 'Sprite sheet');
  await page
    .getByRole('img', { name: /^ART_GENERATOR/ })
    .first()
    .waitFor();
  // Among the sprite sheets, too, a picture is called by what has made it.
  await recent().getByText('Artwork').first().click();
  await page.waitForURL(/plugin=image\.artwork/);
  await media.openPlugin('sprite.sprite');
  const SPRITES = 'POST /plugins/curation-generator/sprite-sheet/generate';
  const begin = async () => {
    await control.clearRequests();
    await control.planGeneration({ rounds: 2 });
    await media.generate('Walks on');
    await question.getByRole('group').first().getByRole('button').first().click();
    await question.getByRole('button', { name: 'Confirm' }).click();
  };
  const answerInOwnWords = async () => {
    await control.waitForRequests(SPRITES, 2);
    await question.getByRole('textbox').first().waitFor();
    await heard('Sprite sheet: Waiting for your answer');
    for (const field of await question.getByRole('textbox').all()) await field.fill('#88ccff');
    // What is half answered is still there after a look at the history.
    await page.getByRole('tab', { name: 'History' }).click();
    await page.getByRole('tab', { name: 'Workspace' }).click();
    // Whoever works elsewhere meanwhile learns of it, and is led there.
    await media.openPlugin('image.artwork');
    await picture().first().waitFor();
    await recent().getByText('Waiting for your answer').click();
    await question.waitFor();
    await app.visit('/queue');
    const row = page.getByRole('listitem').filter({ hasText: 'Running' });
    await row.getByRole('button', { name: 'Walks on' }).click();
  };
  await begin();
  await answerInOwnWords();
  await question.getByRole('button', { name: 'Confirm' }).click();
  await waitFor(() => media.results().filter((name) => name.startsWith('CURATION_SPRITE')).length === 2, 'both files');
  const sent = await control.requests(SPRITES);
  const answers = sent.flatMap(({ body }) => (body ? JSON.parse(body).input.answers : []));
  expect(answers).toEqual([
    { questionId: 'motion', selectedOptionId: expect.any(String) },
    { questionId: 'speed', customInputId: expect.any(String), text: '#88ccff' },
  ]);
  await waitFor(() => media.history('sprite.sprite').length === 1, 'the entry of the history');
  expect(media.history('sprite.sprite')[0]?.outputs).toMatchObject([
    { name: expect.stringMatching(/_1\.png$/) },
    { animated: true },
  ]);

  await begin();
  await answerInOwnWords();
  await question.getByRole('button', { name: 'Cancel' }).click();
  await waitFor(() => media.jobs()[0]?.status === 'canceled', 'the cancelled job');
  const isCancelled = async () => (await workOnService()).at(-1)?.status === 'cancelled';
  await waitFor(isCancelled, 'the end on the service');
  await picture().first().waitFor();
  expect(await app.alerts().count()).toBe(0);

  // The sheet, too, comes there with its frames.
  // On a busy machine the list has closed again before it was reached.
  await waitFor(async () => {
    await page.getByRole('combobox', { name: 'Use in' }).first().click();
    const choice = page.getByRole('option', { name: 'Sprite Editor' });
    return choice.click({ timeout: 5000 }).then(
      () => true,
      () => false,
    );
  }, 'the choice');
  await page.getByText(/^Loaded .* [2-9] frames$/).waitFor();
});

itOnce('keeps generated sound code away from everything, and goes on after code that fails or never ends', async () => {
  const { page, control } = app;
  await media.openPlugin('sound.code');
  const play = () => page.getByRole('button', { name: 'Play sound code' }).first();
  const alert = page.getByText('Could not run the generated sound code.');
  const makeSound = async (code: string) => {
    const saved = media.results('sound').length;
    await control.planGeneration({ content: { result: code } });
    await media.generate(`Sound ${saved}`);
    await waitFor(() => media.results('sound').length === saved + 1, 'the saved code');
    await waitFor(() => media.generateButton().isEnabled(), 'the end');
  };
  const ended = () => waitFor(() => play().isEnabled(), 'the end of the sound');

  const connected = vi.fn();
  const outside = createServer(connected).listen(0, '127.0.0.1');
  await once(outside, 'listening');
  const { port } = outside.address() as AddressInfo;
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
      const link = { rel: 'preconnect', href: 'http://127.0.0.1:${port}' };
      document.head.append(Object.assign(document.createElement('link'), link));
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

  await makeSound('function playSound() { for (const kept = []; ; ) kept.push(new Float32Array(1e7)); }');
  const told = page.waitForEvent('console', (message) => message.text().includes('needs too much memory'));
  await play().click();
  await told;
  await alert.waitFor();

  await makeSound('function playSound() { while (true); }');
  await play().click();
  // The endless loop doesn't block the page.
  await choose('Plugin', 'Voice');
  await choose('Plugin', 'Sound code');
  await makeSound('function playSound() {}');
  await waitFor(async () => {
    await play().click();
    await ended();
    return (await alert.count()) === 0;
  }, 'another sandbox');
  expect(connected).not.toHaveBeenCalled();
  outside.close();
});

itOnce('keeps every option in sight in small windows, beside the latest results', async () => {
  const { page } = app;
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  for (const plugin of ['image.artwork', 'sprite.sprite', 'sound.voice']) {
    await media.openPlugin(plugin);
    await recent().getByRole('button').first().waitFor();
    for (const size of [
      { width: 1280, height: 720 },
      { width: 960, height: 640 },
    ]) {
      await page.setViewportSize(size);
      const outOfSight = () =>
        page.evaluate(() =>
          [...document.querySelectorAll('.quorvel-generation__input :is(button, textarea, input:not([type=file]))')]
            .filter((control) => {
              const { left, right, top, bottom } = control.getBoundingClientRect();
              return [top + 2, bottom - 2].some(
                (y) => !control.contains(document.elementFromPoint((left + right) / 2, y)),
              );
            })
            .map((control) => control.ariaLabel ?? control.closest('label')?.textContent ?? control.textContent),
        );
      // The page follows its window a moment later.
      const message = `${plugin} at ${size.width}×${size.height}`;
      await expect.poll(outOfSight, { message, timeout: 10_000 }).toEqual([]);
    }
  }
  await page.setViewportSize({ width, height });
});

itOnce('lists what works without the service when the catalogue fails', async () => {
  const { page, control } = app;
  await control.answer({ method: 'GET', path: '/plugins', status: 500, times: 'always' });
  await page.goto(new URL('/library', page.url()).href);
  await page.getByText('Could not load the plugin catalog').waitFor();
  for (const name of ['Code Editor', 'Sprite Editor'])
    await page.getByRole('article').filter({ hasText: name }).waitFor();
  await control.clearAnswers();
  await media.button('Retry').click();
  await page.getByRole('article').filter({ hasText: 'Artwork' }).waitFor();
});
