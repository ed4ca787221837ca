// How the application feels on a modest laptop: each figure once as this machine is, and once with the page's processor
// slowed down.
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { steer, streamAnswer } from './benchConversation.mjs';
import { createProject, median, signIn } from './benchScreens.mjs';

export const SLOWDOWN = 4;
/** All that the agent tells of a change: its beginning, the lines, the whole of it and the end. */
const CHANGE_EVENTS = 576;
const ROUNDS = 3;
const KEYS = 60;
const LINE = 'var height: float = sample(position).y * delta  # of the wind over the islands\n';

/**
 * Drives a page without the library that the other parts use: while that one listens, the browser reads every script a
 * second time for the lines of its errors.
 */
async function attach(port) {
  const { WebSocket } = await import('ws');
  const targets = await (await fetch(`http://127.0.0.1:${port}/json`)).json();
  const page = targets.find(({ type, url }) => type === 'page' && url.startsWith('https:'));
  const socket = new WebSocket(page.webSocketDebuggerUrl);
  await once(socket, 'open');
  const send = async (method, params) => {
    socket.send(JSON.stringify({ id: 1, method, params }));
    const { result, error } = JSON.parse((await once(socket, 'message'))[0]);
    if (error || result.exceptionDetails) throw new Error(JSON.stringify(error ?? result.exceptionDetails));
    return result.result?.value;
  };
  return {
    send,
    evaluate: (run, value) => {
      const expression = `(${run})(${JSON.stringify(value)})`;
      return send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
    },
    detach: () => socket.close(),
  };
}

/**
 * Runs in the page: signs in as people do, looks around for a moment, and gives the longest task from there on, until the
 * page has come to rest.
 */
async function watchSignIn({ email, password }) {
  const pause = (milliseconds) => new Promise((resolve) => setTimeout(resolve, milliseconds));
  const appears = async (selector) => {
    while (!document.querySelector(selector)) await pause(50);
    return document.querySelector(selector);
  };
  const fill = async (selector, text) => {
    (await appears(selector)).focus();
    document.execCommand('insertText', false, text);
  };
  await fill('input[type=email]', email);
  await fill('input[type=password]', password);
  document.querySelector('form button[type=submit]').click();
  await appears('aside button[aria-label="Library"]');
  await pause(1000);
  let longest = 0;
  let lastSign = performance.now();
  const observer = new PerformanceObserver((list) => {
    lastSign = performance.now();
    for (const { entryType, duration } of list.getEntries()) {
      if (entryType === 'longtask') longest = Math.max(longest, duration);
    }
  });
  for (const type of ['longtask', 'resource']) observer.observe({ type });
  while (performance.now() - lastSign < 5000) await pause(100);
  await window.quorvelDesktop.invoke('quorvel:api', {
    op: 'request',
    args: { method: 'POST', path: '/auth/logout' },
  });
  return longest;
}

/** The longest task after the sign-in, each time of an application that has just started. */
async function measureSignIn(start, account, rate) {
  const { page, port, end } = await start();
  await page.context().browser().close();
  const { send, evaluate, detach } = await attach(port);
  await send('Emulation.setCPUThrottlingRate', { rate });
  const longest = await evaluate(watchSignIn, account);
  detach();
  await end();
  return longest;
}

/** Milliseconds from the moment when all events of a change are sent until people can decide on it. */
async function measureChange(page, url) {
  const path = 'islands.gd';
  const displayText = `The islands at ${new Date().toISOString()}`;
  const lines = Array.from({ length: CHANGE_EVENTS - 7 }, (_, line) => `+${LINE.replace('height', `height_${line}`)}`);
  const head = ['--- /dev/null\n', `+++ b/${path}\n`, `@@ -0,0 +1,${lines.length} @@\n`];
  const changes = [{ path, operation: 'create', unifiedDiff: [...head, ...lines].join('') }];
  const item = {
    ...{
      responseType: 'answer',
      responseId: `response_${Date.now()}`,
      answerKind: 'patch',
      nextAction: 'review_patch',
    },
    data: { displayText, summary: 'New islands', patch: { baseGraphVersion: 1, changes, validation: [] } },
  };
  const pieces = [...head, ...lines].map((unified_diff_delta) => ({
    data: { delta_type: 'patch', patch_event: 'diff_delta', change_index: 0, unified_diff_delta },
  }));
  const events = [
    { type: 'started' },
    { data: { text: displayText } },
    ...pieces,
    { data: { delta_type: 'response_item', item } },
    { type: 'completed' },
  ];
  await steer(url, '/__turn', { agent: 'code', holdAfter: 2, events });
  const composer = page.getByRole('textbox', { name: 'Ask the code agent…' });
  await composer.fill('Write down the islands');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await page.locator('.quorvel-messages').getByText(displayText).last().waitFor();
  const shown = page.evaluate(async () => {
    const find = () => [...document.querySelectorAll('main button')].find((button) => button.textContent === 'Approve');
    while (!find()) await new Promise(requestAnimationFrame);
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return Date.now();
  });
  const sent = Date.now();
  await steer(url, '/__release', {});
  const milliseconds = (await shown) - sent;
  await page.getByRole('button', { name: `Reject ${path}` }).click();
  return milliseconds;
}

/** Runs in the page: milliseconds from the next key until its letter is painted. */
function timeKey() {
  const text = document.querySelector('.monaco-editor .view-lines');
  const before = text.textContent;
  return new Promise((resolve) => {
    const onKey = async ({ timeStamp }) => {
      while (text.textContent === before) await new Promise(requestAnimationFrame);
      // The frame that has begun paints it.
      setTimeout(() => resolve(performance.now() - timeStamp));
    };
    addEventListener('keydown', onKey, { capture: true, once: true });
  });
}

async function measureKey(page) {
  const times = [];
  for (let key = 0; key < KEYS; key++) {
    const timed = page.evaluate(timeKey);
    await page.evaluate(() => new Promise(requestAnimationFrame));
    await page.keyboard.press('x');
    times.push(await timed);
    // As fast as people type.
    await page.waitForTimeout(100);
  }
  // A letter comes with a frame: the median alone would swing by whole frames.
  const middle = times.toSorted((a, b) => a - b).slice(KEYS / 4, (KEYS * 3) / 4);
  return middle.reduce((sum, time) => sum + time, 0) / middle.length;
}

export async function measureLaptop({ start, userDataDir, control, account, url }) {
  /** Once as the machine is and once slowed down, by turns, so that what else it does meets both. */
  const compare = async (measure) => {
    const [unslowed, slowed] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      unslowed.push(await measure(1));
      slowed.push(await measure(SLOWDOWN));
    }
    return { unslowed: median(unslowed), slowed: median(slowed) };
  };
  const task = await compare((rate) => measureSignIn(start, account, rate));

  const { page, end } = await start();
  const devtools = await page.context().newCDPSession(page);
  const atRate = (measure) => async (rate) => {
    await devtools.send('Emulation.setCPUThrottlingRate', { rate });
    return measure();
  };
  await signIn(page, account);
  await page.goto(new URL('/', page.url()).href);
  const games = join(userDataDir, 'games');
  await createProject(page, { games, control });
  await page.getByRole('button', { name: 'Game planning' }).click();
  await page.locator('.quorvel-composer textarea').waitFor();
  const frames = await compare(
    atRate(async () => {
      const times = await streamAnswer(page, url, { words: 300, pace: 1 });
      return times.length / (times.reduce((sum, time) => sum + time, 0) / 1000);
    }),
  );

  const code = join(games, 'Skyforge/code-editor');
  mkdirSync(code, { recursive: true });
  writeFileSync(join(code, 'wind.gd'), LINE.repeat(200));
  await page.getByRole('button', { name: 'Code Editor' }).click();
  await page.getByRole('button', { name: 'wind.gd', exact: true }).click();
  const change = await compare(atRate(() => measureChange(page, url)));
  await page.locator('.monaco-editor .view-lines').first().click();
  const key = await compare(atRate(() => measureKey(page)));
  await end();
  return { task, frames, change, key };
}
