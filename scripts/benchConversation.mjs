// How a long conversation with an agent feels, measured in the built application.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createProject, median, repeat, signIn } from './benchScreens.mjs';

const MESSAGES = 500;
/** A hundred words a second. */
const LONG_ANSWER = { words: 1000, pace: 10 / 24 };
const EMPTY = '.quorvel-chat [data-ui="empty-state"]';
const LAST_MESSAGE = `.quorvel-from-agent [title="message ${MESSAGES}"]`;

const answer = (number) => `## What changes with step ${number}

The islands drift by the hour, so every *route* has to be read anew. A captain who waits pays in **coal**, one who hurries
pays in torn sails, and both arrive at a harbour that has moved on since the chart was drawn.

- Wind: strong at noon, gone by nightfall, never the same twice
- Cargo: what was dear yesterday lies around on the pier today
- Crew: remembers every crossing, and tells of it in every tavern

| Island | Drift | Buys |
| --- | --- | --- |
| Cinder Quay | 2 km an hour | Coal |
| Mosshollow | 5 km an hour | Rope |

\`\`\`gdscript
func drift(delta: float) -> void:
    position += wind.sample(position) * delta
\`\`\`

[And so on.](https://example.com "message ${number}")`;

/** As the application keeps it. */
function longConversation() {
  const messages = Array.from({ length: MESSAGES }, (_, index) => ({
    id: `old_${index + 1}`,
    kind: 'text',
    ...(index % 2 === 0
      ? { role: 'user', text: `Let the crossing number ${index + 1} be risky, but never unfair. `.repeat(4) }
      : { role: 'assistant', text: answer(index + 1) }),
  }));
  const session = { id: 'long', title: 'Game planning', createdAt: new Date().toISOString(), messages };
  return JSON.stringify({ schemaVersion: 1, activeSessionId: 'long', sessions: [session] });
}

/** Runs in the page: milliseconds from the click on the tab until this is painted. */
async function timeOpening(selector) {
  const tab = (name) => [...document.querySelectorAll('main button')].find((button) => button.textContent === name);
  tab('2D').click();
  // As long as a person stays there.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const started = performance.now();
  tab('Game planning').click();
  while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - started;
}

/** Runs in the page: the time of each frame from the first word of the answer to the last. */
async function timeFrames() {
  const growing = document.getElementsByClassName('quorvel-growing');
  const isWriting = () => growing.length > 0;
  while (!isWriting()) await new Promise(requestAnimationFrame);
  const frames = [];
  let last = performance.now();
  while (isWriting()) {
    await new Promise(requestAnimationFrame);
    const now = performance.now();
    frames.push(now - last);
    last = now;
  }
  return frames;
}

export const steer = (url, path, body) => fetch(url + path, { method: 'POST', body: JSON.stringify(body) });

/** Milliseconds of each frame while the planning agent tells a long answer at such a pace: 1 is 42 words a second. */
export async function streamAnswer(page, url, { words, pace }) {
  const text = Array.from({ length: words / 100 }, (_, part) => answer(part)).join('\n\n');
  await steer(url, '/__pace', { pace });
  await steer(url, '/__turn', { agent: 'plan', says: { text } });
  const composer = page.locator('.quorvel-composer textarea');
  await composer.fill('Go on');
  const frames = page.evaluate(timeFrames);
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  const times = await frames;
  await steer(url, '/__pace', { pace: 1 });
  return times;
}

export async function measureConversation({ start, userDataDir, control, account, url }) {
  const { page, end } = await start();
  await signIn(page, account);
  await page.goto(new URL('/', page.url()).href);
  const games = join(userDataDir, 'games');
  await createProject(page, { games, control });
  await page.getByRole('button', { name: 'Game planning' }).click();
  await page.locator(EMPTY).waitFor();
  const empty = median(await repeat(() => page.evaluate(timeOpening, EMPTY)));

  const folder = join(games, 'Skyforge/.quorvel/plugins/planning.game_planning');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'chat.json'), longConversation());
  // Reloaded: an open conversation keeps its messages in memory.
  await page.goto(page.url());
  await page.locator(LAST_MESSAGE).waitFor();
  const long = median(await repeat(() => page.evaluate(timeOpening, LAST_MESSAGE)));

  // The older messages are drawn while the page is idle.
  await page.waitForFunction(
    (count) => document.querySelectorAll('.quorvel-message-group > *').length >= count,
    MESSAGES,
  );
  const frames = await streamAnswer(page, url, LONG_ANSWER);
  await end();
  return { empty, long, slowestFrame: Math.max(...frames) };
}
