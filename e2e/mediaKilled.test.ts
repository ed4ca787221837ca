import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Application, waitFor } from './application';
import { MediaProject } from './mediaProject';

let app: Application;
let media: MediaProject;

beforeAll(async () => {
  media = await MediaProject.start();
  app = media.app;
});
afterAll(() => app?.close());

it('has every result that was paid for once, whenever the application is killed', { timeout: 480_000 }, async () => {
  const { control } = app;
  const ART = '/plugins/art-generator';
  const isOnItsWay = (path: string) =>
    waitFor(async () => (await control.requests()).some((sent) => sent.path === path && sent.status === null), path);
  const isRunning = () => waitFor(() => media.jobs()[0]?.status === 'running', 'the running job');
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
  const before = media.results().length;
  await media.openPlugin('image.artwork');
  for (const [index, [plan, moment]] of moments.entries()) {
    await control.clearRequests();
    await plan();
    await media.prompt().fill(`Knight ${index}`);
    await media.generateButton().click();
    await moment();
    await app.kill();
    await control.clearAnswers();
    await control.release();
    await app.start();
    await media.openPlugin('image.artwork');
  }

  const { accounts } = await control.fixture();
  const made = accounts[0]!.messages.filter(
    ({ status, content }) => status === 'completed' && /"prompt":"Knight/.test(JSON.stringify(content)),
  );
  expect(made.length).toBeGreaterThanOrEqual(8);

  await app.page.getByRole('tab', { name: 'History' }).click();
  const cards = app.page.getByRole('button', { name: /^Knight/ });
  await waitFor(async () => (await cards.count()) === made.length, 'every knight');
  const saved = cards.getByRole('img', { name: 'Saved locally' });
  await waitFor(async () => (await saved.count()) === made.length, 'all of them saved');
  expect(media.results()).toHaveLength(before + made.length);

  // One Escape closes one thing.
  await cards.first().click();
  await media.button('View fullscreen').click();
  await media.button('Close preview').press('Escape');
  await app.page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await media.button('View fullscreen').isVisible()).toBe(true);
  await app.page.keyboard.press('Escape');

  expect(new Set(await cards.evaluateAll((all) => all.map((card) => card.ariaLabel)))).toHaveProperty(
    'size',
    made.length,
  );
});
