import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { drawPng } from '../renderer/sprite/testing/writeApng';
import type { PlannedTurn } from '../service/agents/steering';
import type { GenerationPlan } from '../service/generation/generationPlan';
import { SECOND_EMAIL } from '../service/seed';
import { Application, waitFor } from './application';
import { itOnce } from './itOnce';
import { MediaProject } from './mediaProject';

// What people have paid for is there once, whatever happens on the way. Everything that can be paid for in a project is
// under way when it happens.
let app: Application;
let game: MediaProject;
/** One more for each loss, with a conversation that only begins. */
const stories: MediaProject[] = [];
let picture: string;

beforeAll(async () => {
  app = await Application.launch();
  for (const { loss } of losses) stories.push(await MediaProject.create(app, loss));
  game = await MediaProject.create(app);
  picture = join(app.folder, 'hero.png');
  writeFileSync(picture, drawPng(64, 64, 1));
});
afterAll(() => app?.close());
afterEach(async () => {
  await app.control.clearAnswers();
  await app.control.release();
});

const PLANNING = 'planning.game_planning';
const CODE = 'code.godot';
const MODEL = '/plugins/3d-generator';
const ART = '/plugins/art-generator';
const SPRITES = '/plugins/curation-generator/sprite-sheet/generate';

async function say(to: string, text: string): Promise<void> {
  await app.page.getByRole('textbox', { name: to }).fill(text);
  await game.button('Send').click();
}

interface Loss {
  loss: string;
  generation?: GenerationPlan;
  turn?: Partial<PlannedTurn>;
  strike(): Promise<void>;
}

const areRunning = (count: number) =>
  waitFor(() => game.jobs().filter(({ status }) => status === 'running').length === count, 'the running jobs');
const areMade = () =>
  waitFor(() => game.jobs().every(({ status }) => status === 'succeeded'), 'the end of the jobs', 100_000);

/** Everything has ended by then. */
async function comeBack(): Promise<void> {
  await app.control.release();
  await app.start();
}

const losses: Loss[] = [
  {
    loss: 'the screens are left',
    async strike() {
      await game.button('Home').click();
      await app.control.release();
    },
  },
  {
    loss: 'the replies are lost',
    generation: { lostReply: true },
    turn: { loseReply: true },
    strike: () => app.control.release(),
  },
  {
    loss: 'the application is closed, and somebody else uses it next',
    async strike() {
      await areRunning(3);
      await app.quit();
      await app.control.expire();
      await comeBack();
      await app.signIn(SECOND_EMAIL);
      await app.visit('/');
      await app.page.getByRole('button', { name: 'Smoke account B' }).waitFor();
      expect(game.jobs().filter(({ status }) => status !== 'succeeded')).toHaveLength(3);
      await app.signIn();
      await app.visit('/');
    },
  },
  {
    loss: 'the application is killed before the replies',
    generation: { eventsFirst: true },
    turn: { eventsFirst: true },
    async strike() {
      await app.kill();
      await comeBack();
    },
  },
];

it.each(losses)('brings everything once when $loss', async ({ loss, generation, turn, strike }) => {
  const { control, page } = app;
  const account = async () => (await control.fixture()).accounts[0]!;
  const files = () => ({ pictures: game.results('2d').length, models: game.results('3d').length });
  const story = stories[losses.findIndex((other) => other.loss === loss)]!;
  const before = { said: game.said(CODE), uses: (await account()).creditUse.length, ...files() };
  await control.clearRequests();

  const documents = [{ documentId: 57, name: 'GDD.md', markdown: '# Skyforge' }];
  await control.planTurn({ agent: 'plan', holdAfter: 3, says: { text: 'It ends well.', documents }, ...turn });
  await story.visitPlugin(PLANNING);
  await say('Describe your game', `What if ${loss}?`);
  await control.waitForRequests('POST /agent/plan');

  await control.planTurn({ agent: 'code', holdAfter: 3, ...turn });
  await game.visitPlugin(CODE);
  await say('Ask the code agent…', `What if ${loss}?`);
  await control.waitForRequests('POST /agent');

  await control.planGeneration({ hold: true, ...generation });
  await game.openPlugin('three_d.ai_maker');
  await app.pickFiles('input[type=file][accept="image/*"]', [picture]);
  await game.generateButton().click();
  await control.waitForRequests(`POST ${MODEL}`);

  await control.planGeneration({ hold: true, ...generation });
  await game.openPlugin('image.artwork');
  await game.generate('A lighthouse');
  await control.waitForRequests(`POST ${ART}`);

  await control.planGeneration({ hold: true, rounds: 1, ...generation });
  await game.openPlugin('sprite.sprite');
  await app.pickFiles('input[type=file]', [picture]);
  await game.generate('A hero');
  const question = page.getByRole('region', { name: 'Choose your options' });
  await question.getByRole('group').first().getByRole('button').first().click();
  // The first try to answer is lost as well.
  await control.answer({ path: SPRITES, drop: true });
  await question.getByRole('button', { name: 'Confirm' }).click();
  await control.waitForRequests(`POST ${SPRITES}`, 3);

  await strike();

  // Nobody has to open any of it, but for the code.
  await areMade();
  expect(files()).toEqual({ pictures: before.pictures + 3, models: before.models + 1 });
  // A difficult service says more on the way to its answer.
  const told = () => story.said(PLANNING).filter((text) => text !== 'Understood.');
  await waitFor(() => told().length === 2, 'the answer of the planning agent');
  expect(told()).toEqual([`What if ${loss}?`, 'It ends well.']);
  await waitFor(() => story.results('game-design').join() === 'GDD__3537_v1.md', 'the document');
  await story.visitPlugin(PLANNING);
  const shown = app.page.locator('.quorvel-said');
  await waitFor(async () => (await shown.allInnerTexts()).join() === story.said(PLANNING).join(), 'the conversation');

  await game.visitPlugin(CODE);
  const answer = await waitFor(() => game.said(CODE)[before.said.length + 1], 'the answer of the code agent');
  expect(answer).toMatch(/^I'm not sure what to change\. .* or explain a selection\.$/);
  expect(game.said(CODE)).toEqual([...before.said, `What if ${loss}?`, answer]);
  const messages = app.page.locator('.quorvel-messages');
  await messages.getByText(`What if ${loss}?`).waitFor();
  const answers = messages.getByText(answer);
  await waitFor(async () => (await answers.count()) === game.said(CODE).length / 2, 'every answer once');

  const { creditUse } = await account();
  const paid = creditUse.slice(0, creditUse.length - before.uses);
  expect(paid.map(({ pluginName, creditAmount }) => `${Object(pluginName).en} ${creditAmount}`).sort()).toEqual([
    'AI 3D maker -120',
    'Artwork -10',
    'Game planning -1',
    'Godot code editor -2',
    'Sprite sheet -65',
  ]);
  expect(await control.requests('POST /agent/plan')).toHaveLength(1);
  expect(await control.requests('POST /agent')).toHaveLength(1);
});

it('shows every conversation as it was, after all this', async () => {
  for (const [index, story] of stories.entries()) {
    await story.visitPlugin(PLANNING);
    const shown = app.page.locator('.quorvel-said');
    await shown.getByText(`What if ${losses[index]!.loss}?`).waitFor();
    await waitFor(async () => (await shown.allInnerTexts()).join() === story.said(PLANNING).join(), 'the conversation');
    expect(story.results('game-design')).toEqual(['GDD__3537_v1.md']);
  }
});

let asked = 0;

/** Pictures are asked for in several projects at once: each plugin of a project makes one at a time. */
async function askForKnight(project: MediaProject, plan?: GenerationPlan): Promise<void> {
  const { control } = app;
  if (plan) await control.planGeneration(plan);
  const before = (await control.requests(`POST ${ART}`)).length;
  await project.openPlugin('image.artwork');
  await project.generate(`Knight ${++asked}`);
  // Else the next request might take this one's plan.
  await control.waitForRequests(`POST ${ART}`, before + 1);
}

it('shows after a kill that something is being made, and has everything once', async () => {
  const { control } = app;
  const isOnItsWay = (path: string) =>
    waitFor(
      async () => (await control.requests()).some((sent) => sent.path.startsWith(path) && sent.status === null),
      path,
    );
  await control.clearRequests();
  await control.answer({ path: '/files/results/*', hold: true, times: 'always' });
  await askForKnight(stories[0]!);
  await isOnItsWay('/files/results/');
  await askForKnight(stories[1]!, { hold: true, progressEvents: 0 });
  await askForKnight(game, { hold: true });
  await areRunning(3);
  const progress = app.page.getByRole('progressbar');
  await waitFor(async () => (await progress.getAttribute('value')) === '25', 'the progress');
  await control.answer({ path: ART, hold: true });
  await askForKnight(stories[2]!);
  await isOnItsWay(ART);
  await app.kill();
  await control.clearAnswers();
  await app.start();

  await game.openPlugin('image.artwork');
  const making = app.page.locator('.quorvel-output[data-state=pending]');
  await making.waitFor();
  await control.release();
  await areMade();
  await making.waitFor({ state: 'detached' });
  expect(await knights()).toHaveLength(4);
  await expectKnightsOnce();
});

itOnce('has everything once when it is killed while results arrive', async () => {
  const { control } = app;
  const before = (await knights()).length;
  for (const story of stories.slice(0, 3)) await askForKnight(story, { hold: true });
  await areRunning(3);
  await control.clearRequests();
  await askForKnight(stories[3]!, { eventsFirst: true });
  await control.waitForRequests(`POST ${ART}`);
  await game.openPlugin('image.artwork');
  await game.prompt().fill(`Knight ${++asked}`);
  await Promise.all([control.release(), game.generateButton().click()]);
  await app.kill();
  await app.start();
  // The last request may never have left.
  expect((await knights()).length).toBeGreaterThanOrEqual(before + 4);
  await expectKnightsOnce();
});

/** Those that the service has made. */
async function knights(): Promise<string[]> {
  const { messages } = (await app.control.fixture()).accounts[0]!;
  return messages
    .filter(({ content }) => JSON.stringify(content).includes('"prompt":"Knight'))
    .map(({ id }) => `msg_${id}`);
}

async function expectKnightsOnce(): Promise<void> {
  const made = await knights();
  const kept = (project: MediaProject) =>
    project.history('image.artwork').filter(({ inputs }) => inputs.prompt.startsWith('Knight'));
  const all = () => [game, ...stories].flatMap(kept).map(({ id }) => id);
  await waitFor(() => all().length >= made.length, 'every knight', 100_000);
  expect(all().sort()).toEqual(made.sort());
  for (const project of [game, ...stories]) {
    await project.openPlugin('image.artwork');
    await app.page.getByRole('tab', { name: 'History' }).click();
    const cards = app.page.getByRole('button', { name: /^Knight/ });
    await waitFor(async () => (await cards.count()) === kept(project).length, 'the cards');
    const saved = cards.getByRole('img', { name: 'Saved locally' });
    await waitFor(async () => (await saved.count()) === kept(project).length, 'all of them saved');
    const names = await cards.evaluateAll((all) => all.map((card) => card.ariaLabel));
    expect(new Set(names).size).toBe(names.length);
  }
  // Only the first project has anything else.
  expect(stories.flatMap((story) => story.results())).toHaveLength(stories.flatMap(kept).length);
}

it('gives up sprite sheets that ask something while the application is gone, and gets the credits back', async () => {
  const { control } = app;
  const uses = async () => (await control.fixture()).accounts[0]!.creditUse.length;
  const before = await uses();
  const isGivenUp = async () => game.jobs()[0]?.status === 'canceled' && (await uses()) === before;
  const begin = async (plan: GenerationPlan) => {
    await control.clearRequests();
    await control.planGeneration(plan);
    await game.openPlugin('sprite.sprite');
    await app.pickFiles('input[type=file]', [picture]);
    await game.generate('A knight');
    await control.waitForRequests(`POST ${SPRITES}`);
  };
  await begin({ lostReply: true, rounds: 1 });
  await app.kill();
  await app.start();
  await waitFor(isGivenUp, 'the end of the first sheet', 60_000);

  await begin({ rounds: 2 });
  const question = app.page.getByRole('region', { name: 'Choose your options' });
  await question.getByRole('group').first().getByRole('button').first().click();
  await question.getByRole('button', { name: 'Confirm' }).click();
  await control.waitForRequests(`POST ${SPRITES}`, 2);
  await app.quit();
  await app.start();
  await waitFor(isGivenUp, 'the end of the second sheet', 60_000);
});

it('brings a sound that the disk has refused, once there is room for it', async () => {
  const folder = join(game.folder, 'sound');
  writeFileSync(folder, 'in the way');
  await game.openPlugin('sound.code');
  await app.control.clearRequests();
  await game.generate('A door that creaks');
  await waitFor(() => game.jobs()[0]?.status === 'result_unconfirmed', 'the end of the first try');
  await app.page.getByRole('status').getByText('Automatic saving failed.').waitFor();
  expect(await app.page.getByRole('status').filter({ hasText: 'Done' }).count()).toBe(0);
  await app.page.getByRole('tab', { name: 'History' }).click();
  await game.button('A door that creaks').click();
  await app.page.getByText('Automatic saving failed.').waitFor();
  rmSync(folder);
  await game.button('Home').click();
  await game.openPlugin('sound.code');
  await waitFor(() => game.jobs()[0]?.status === 'succeeded', 'the saved sound', 100_000);
  expect(game.results('sound')).toHaveLength(1);
  expect(await app.control.requests('POST /plugins/curation-generator/sound/code')).toHaveLength(1);
});
