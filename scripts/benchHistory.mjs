// How long a history of thousands of results takes to open, and how it scrolls, beside one of twenty.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

export const HISTORY_LENGTHS = { short: 20, long: 5000 };
const OPENINGS = 5;
const SCROLL_SECONDS = 3;

/** Calls the service's interface for tests. */
export async function steer(webUrl, method, path, body) {
  const reply = await fetch(webUrl + path, { method, body: body && JSON.stringify(body) });
  if (!reply.ok) throw new Error(`The service refuses the bench's wish: ${await reply.text()}`);
  return reply.json();
}

/** Gives the account of the service, and the profile of the application, a project for each length. */
export async function writeHistories(webUrl, profile, lengths = HISTORY_LENGTHS) {
  const [account] = (await steer(webUrl, 'GET', '/__fixture')).accounts;
  // The addresses of an earlier bench end in a query.
  const isPicture = ({ content }) => /\.png(\?|$)/.test(content.result);
  const { content: picture } = account.messages.find(isPicture);
  const [address] = picture.result.split('?');
  const projects = [];
  const index = [];
  const messages = [];
  let nextId = 1000;
  for (const [name, length] of Object.entries(lengths)) {
    const [remoteProjectId, workChannelId] = [nextId++, nextId++];
    const rootPath = join(profile, 'projects', name);
    const results = Array.from({ length }, (_, age) => {
      const id = nextId + length - age;
      const createdAt = new Date(Date.now() - age * 60_000).toISOString();
      const url = `${address}?${id}`;
      const localPath = join(rootPath, '2d', `${id}.png`);
      return { id, createdAt, url, localPath };
    });
    nextId += length + 1;
    const now = new Date().toISOString();
    const project = {
      schemaVersion: 2,
      id: `prj_${name}`,
      name,
      status: 'active',
      settings: {},
      storageMode: 'local',
      quorvelRootPath: rootPath,
      remoteProjectId,
      remoteAccountId: account.customerKey,
      audit: { createdAt: now, updatedAt: now },
      pluginBindings: { 'image.artwork': { remoteWorkspaceId: workChannelId } },
    };
    const entries = results.map(({ id, createdAt, url, localPath }) => ({
      origin: 'server',
      id: `msg_${id}`,
      createdAt,
      creditCost: 10,
      inputs: { prompt: `Result ${id}`, referenceCount: 0, dropdowns: { ratio: '1024x1024' }, curation: {} },
      outputs: [{ id: `out_${id}`, name: `${id}.png`, kind: 'image', seed: String(id), aspect: '1:1', url, localPath }],
    }));
    mkdirSync(join(rootPath, '2d'), { recursive: true });
    for (const { localPath } of results) writeFileSync(localPath, '');
    const metadata = join(rootPath, '.quorvel');
    mkdirSync(join(metadata, 'plugins/image.artwork'), { recursive: true });
    writeFileSync(join(metadata, 'project.json'), JSON.stringify(project));
    writeFileSync(
      join(metadata, 'plugins/image.artwork/history.json'),
      JSON.stringify({ schemaVersion: 1, entries }, null, 2),
    );
    index.push({ rootPath, project });
    projects.push({
      id: remoteProjectId,
      name,
      workChannels: [{ id: workChannelId, plugin: { pluginKey: 'ART_GENERATOR' } }],
    });
    messages.push(
      ...results.toReversed().map(({ id, createdAt, url }) => ({
        id,
        workChannelId,
        role: 'assistant',
        status: 'completed',
        createdAt,
        content: { ...picture, prompt: `Result ${id}`, result: url },
      })),
    );
  }
  mkdirSync(join(profile, 'permissions'), { recursive: true });
  writeFileSync(join(profile, 'permissions/granted-folders.json'), JSON.stringify([join(profile, 'projects')]));
  writeFileSync(join(profile, 'quorvel.projects.index.json'), JSON.stringify({ schemaVersion: 1, projects: index }));
  await steer(webUrl, 'PATCH', '/__fixture', { accounts: [{ email: account.email, projects, messages }] });
}

/** Runs in the page, in a project whose images aren't shown: milliseconds until the first pictures of their history. */
async function openHistory() {
  const until = async (find) => {
    for (;;) {
      const found = find();
      if (found) return found;
      await new Promise((resolve) => setTimeout(resolve, 2));
    }
  };
  const begun = performance.now();
  const find = (selector, text) =>
    [...document.querySelectorAll(selector)].find(({ textContent }) => textContent === text);
  find('nav button', '2D').click();
  await until(() => find('nav button[aria-current]', '2D'));
  (await until(() => find('[role=tab]', 'History'))).click();
  await until(() => document.querySelectorAll('[data-card] img').length >= 8);
  return performance.now() - begun;
}

/** Runs in the page: the longest time between two frames, in milliseconds, while the history scrolls. */
async function scrollHistory(seconds) {
  let scroller = document.querySelector('[data-card]');
  while (!/auto|scroll/.test(getComputedStyle(scroller).overflowY)) scroller = scroller.parentElement;
  const frame = () => new Promise(requestAnimationFrame);
  const begun = await frame();
  let last = begun;
  let longest = 0;
  while (last - begun < seconds * 1000) {
    scroller.scrollTop += 60;
    const now = await frame();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

/** Answers milliseconds by length, of every opening, and of the longest frame of each scroll. */
export async function measureHistories(page, account) {
  await page.evaluate(
    (body) =>
      window.quorvelDesktop.invoke('quorvel:api', {
        op: 'request',
        args: { method: 'POST', path: '/auth/login', body },
      }),
    account,
  );
  const opened = { short: [], long: [] };
  const frames = { short: [], long: [] };
  for (let opening = 0; opening <= OPENINGS; opening++) {
    for (const name of Object.keys(HISTORY_LENGTHS)) {
      await page.goto(new URL(`/projects/prj_${name}?category=sound`, page.url()).href);
      await page.getByRole('button', { name: '2D' }).waitFor();
      await pause(1000);
      const milliseconds = await page.evaluate(openHistory);
      // People look at the pictures first; meanwhile the rest of the history arrives.
      await pause(2000);
      const longest = await page.evaluate(scrollHistory, SCROLL_SECONDS);
      // The first opening makes the small copies of the pictures.
      if (opening === 0) continue;
      opened[name].push(milliseconds);
      frames[name].push(longest);
    }
  }
  return { opened, frames };
}
