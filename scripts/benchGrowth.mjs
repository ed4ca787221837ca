// What one more result, and one more message, cost in a project that has thousands, beside one that has a few.
import { setTimeout as pause } from 'node:timers/promises';
import { steer, writeHistories } from './benchHistory.mjs';
import { median, signIn } from './benchScreens.mjs';

export const LENGTHS = { few: 20, many: 20_000 };
const ROUNDS = 3;
/** No request follows after such a pause. */
const SILENCE_MS = 1500;

/** Gives each project a conversation as long as its history of results. */
async function writeConversations(url) {
  const [{ email, projects, messages }] = (await steer(url, 'GET', '/__fixture')).accounts;
  let id = 1_000_000;
  for (const { name, workChannels } of projects) {
    const workChannelId = id++;
    workChannels.push({ id: workChannelId, name: 'Routes', plugin: { pluginKey: 'PLAN_AGENT' } });
    for (let left = LENGTHS[name]; left > 0; left--) {
      const createdAt = new Date(Date.now() - left * 60_000).toISOString();
      const said = { role: left % 2 ? 'assistant' : 'user', content: { text: `The islands drift, part ${left}` } };
      messages.push({ id: id++, workChannelId, status: 'completed', createdAt, ...said });
    }
  }
  await steer(url, 'PATCH', '/__fixture', { accounts: [{ email, projects, messages }] });
}

/** Runs in the page: records the longest task from now on. */
function watchHalts() {
  window.benchHalt = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) window.benchHalt = Math.max(window.benchHalt, duration);
  }).observe({ type: 'longtask' });
}

export async function measureGrowth({ start, userDataDir, account, url }) {
  await writeHistories(url, userDataDir, LENGTHS);
  await writeConversations(url);
  await steer(url, 'POST', '/__pace', { pace: 0 });
  const { page, end } = await start();
  await signIn(page, account);

  /** The requests until the service has heard nothing for a while; pictures aside, which may be known already. */
  const countRequests = async () => {
    for (let known = -1; ; ) {
      const requests = await steer(url, 'GET', '/__requests');
      if (requests.length === known) return requests.filter(({ path }) => !path.startsWith('/files/')).length;
      known = requests.length;
      await pause(SILENCE_MS);
    }
  };
  /** What an action costs in each of the projects, once everything is read that is shown there. */
  const measure = async (search, open, act) => {
    const costs = {};
    for (const name of Object.keys(LENGTHS)) {
      await page.goto(new URL(`/projects/prj_${name}?${search}`, page.url()).href);
      await open();
      await countRequests();
      const rounds = [];
      for (let round = 0; round < ROUNDS; round++) {
        await steer(url, 'DELETE', '/__requests');
        await page.evaluate(watchHalts);
        await act(`Round ${round}`);
        rounds.push({ requests: await countRequests(), halt: await page.evaluate(() => window.benchHalt) });
      }
      const [requests, halt] = ['requests', 'halt'].map((figure) => median(rounds.map((round) => round[figure])));
      costs[name] = { requests, halt };
    }
    return costs;
  };

  const prompt = page.getByRole('textbox', { name: 'Prompt' });
  const results = await measure(
    'category=2d&plugin=image.artwork',
    () => prompt.waitFor(),
    async (text) => {
      await prompt.fill(text);
      await page
        .getByRole('button', { name: /^Generate - \d+$/, disabled: false })
        .first()
        .waitFor();
      await prompt.press('Enter');
    },
  );
  const composer = page.locator('.quorvel-composer textarea');
  const talks = await measure(
    'category=game-design',
    () => page.getByRole('button', { name: 'History', exact: true }).click(),
    async (text) => {
      await steer(url, 'POST', '/__turn', { agent: 'plan', says: { text: 'Yes.' } });
      await composer.fill(text);
      await composer.press('Enter');
    },
  );
  await end();
  await steer(url, 'POST', '/__pace', { pace: 1 });
  return { results, talks };
}
