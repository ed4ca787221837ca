import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { drawPng } from '../renderer/sprite/testing/writeApng';
import { type Application, savedFiles, waitFor } from './application';
import { MediaProject } from './mediaProject';

// What people have paid for is in its folder once, whatever happens on the way.
let app: Application;
let media: MediaProject;
let picture: string;

beforeAll(async () => {
  media = await MediaProject.start();
  app = media.app;
  picture = join(app.folder, 'hero.png');
  writeFileSync(picture, drawPng(64, 64, 1));
});
afterAll(() => app?.close());
afterEach(async () => {
  await app.control.clearAnswers();
  await app.control.release();
});

interface Maker {
  what: string;
  plugin: string;
  path: string;
  tab: string;
  /** How many files it leaves. */
  files: number;
  price: number;
  /** Up to where the service has what it needs. */
  begin(): Promise<void>;
}

const makers: Maker[] = [
  {
    what: 'a picture',
    plugin: 'image.artwork',
    path: '/plugins/art-generator',
    tab: '2d',
    files: 1,
    price: 10,
    begin: () => media.generate('A lighthouse'),
  },
  {
    what: 'a model',
    plugin: 'three_d.ai_maker',
    path: '/plugins/3d-generator',
    tab: '3d',
    files: 1,
    price: 120,
    async begin() {
      await app.pickFiles('input[type=file][accept="image/*"]', [picture]);
      await media.generateButton().click();
    },
  },
  {
    what: 'a sprite sheet with questions',
    plugin: 'sprite.sprite',
    tab: '2d',
    files: 2,
    price: 65,
    path: '/plugins/curation-generator/sprite-sheet/generate',
    async begin() {
      await app.pickFiles('input[type=file]', [picture]);
      await media.generate('A hero');
      const question = app.page.getByRole('region', { name: 'Choose your options' });
      await question.waitFor();
      await question.getByRole('group').first().getByRole('button').first().click();
      // The first try to answer is lost as well.
      await app.control.answer({ path: this.path, drop: true });
      await question.getByRole('button', { name: 'Confirm' }).click();
      await app.control.waitForRequests(`POST ${this.path}`, 3);
    },
  },
];

const isTaken = ({ path }: Maker) => app.control.waitForRequests(`POST ${path}`);
const isRunning = () => waitFor(() => media.jobs()[0]?.status === 'running', 'the running job');
const comeBack = async () => {
  await app.control.release();
  await app.start();
};

const losses: { loss: string; plan?: object; strike(maker: Maker): Promise<void> }[] = [
  {
    loss: 'the screen is left',
    async strike(maker) {
      await isTaken(maker);
      await media.button('Home').click();
      await app.control.release();
    },
  },
  {
    loss: 'the reply is lost',
    plan: { lostReply: true },
    async strike(maker) {
      await isTaken(maker);
      await app.control.release();
    },
  },
  {
    loss: 'the application is closed',
    async strike() {
      await isRunning();
      await app.quit();
      await comeBack();
    },
  },
  {
    loss: 'the application is killed before the reply',
    plan: { eventsFirst: true },
    async strike(maker) {
      await isTaken(maker);
      await app.kill();
      await comeBack();
    },
  },
];

const balance = async () => {
  const [account] = (await app.control.fixture()).accounts;
  return account!.subscriptionCredits + account!.purchasedCredits;
};

it.each(losses.flatMap((loss) => makers.map((maker) => ({ ...loss, ...maker, maker }))))(
  'brings $what when $loss',
  async ({ maker, plan, strike }) => {
    const results = () => savedFiles(join(media.folder, maker.tab));
    const before = { files: results().length, balance: await balance() };
    await media.openPlugin(maker.plugin);
    await app.control.clearRequests();
    await app.control.planGeneration({ hold: true, rounds: 1, ...plan });
    await maker.begin();
    await strike(maker);
    await waitFor(() => media.jobs()[0]?.status === 'succeeded', 'the end of the job', 100_000);
    expect(results()).toHaveLength(before.files + maker.files);
    expect(before.balance - (await balance())).toBe(maker.price);
  },
);

it('shows after a kill that something is being made, until it is there', async () => {
  await media.openPlugin('image.artwork');
  await app.control.clearRequests();
  await app.control.planGeneration({ hold: true });
  await media.generate('A lighthouse at night');
  await isRunning();
  await app.kill();
  await app.start();
  await media.openPlugin('image.artwork');
  const making = app.page.locator('.quorvel-output[data-state=pending]');
  await making.waitFor();
  await app.control.release();
  await waitFor(() => media.jobs()[0]?.status === 'succeeded', 'the end of the job', 100_000);
  await making.waitFor({ state: 'detached' });
  expect(await app.control.requests('POST /plugins/art-generator')).toHaveLength(1);
});

it('brings a sound that the disk has refused, once there is room for it', async () => {
  const folder = join(media.folder, 'sound');
  writeFileSync(folder, 'in the way');
  await media.openPlugin('sound.code');
  await app.control.clearRequests();
  await media.generate('A door that creaks');
  await app.page.getByText('The result could not be saved yet.').waitFor();
  expect(media.jobs()[0]?.status).toBe('result_unconfirmed');
  rmSync(folder);
  await media.button('Home').click();
  await media.openPlugin('sound.code');
  await waitFor(() => media.jobs()[0]?.status === 'succeeded', 'the saved sound', 100_000);
  expect(media.results('sound')).toHaveLength(1);
  expect(await app.control.requests('POST /plugins/curation-generator/sound/code')).toHaveLength(1);
});
