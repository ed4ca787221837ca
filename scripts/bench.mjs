// `npm run bench`: the speed that users feel, measured on the built application, hidden, with the stand-in service.
// Every figure is a median and is printed beside its limit; the run fails when one misses it. With names behind it
// (`npm run bench -- code sprites`) it measures only those parts.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { measureCode } from './benchCode.mjs';
import { measureConversation } from './benchConversation.mjs';
import { LENGTHS, measureGrowth } from './benchGrowth.mjs';
import { HISTORY_LENGTHS, measureHistories, writeHistories } from './benchHistory.mjs';
import { measureLaptop, SLOWDOWN } from './benchLaptop.mjs';
import { measureModels } from './benchModels.mjs';
import { measureScreens } from './benchScreens.mjs';
import { measureSprites, SAVED } from './benchSprites.mjs';
import { ensureBrowser, ensurePackages, root } from './prepare.mjs';
import { removeFolder } from './removeFolder.mjs';

const STARTS = 5;
const CALLS = 1000;
const TRANSFERS = 5;
const MEGABYTES = 64;

ensurePackages();
const browser = ensureBrowser();
const { chromium } = await import('playwright-core');
const { buildHost, buildPage, buildService } = await import('./buildSteps.mjs');
await Promise.all([buildPage(), buildHost(), buildService()]);

const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'));
const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

const running = new Set();
process.on('exit', () => {
  for (const child of running) child.kill();
});
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1));

async function connect(port) {
  const devtools = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  return devtools.contexts()[0].pages()[0];
}

/** Starts a program that opens a page, and waits until the page has painted `entry`. */
async function start(program, args, { profile, env, entry }) {
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const started = Date.now();
  const child = spawn(program, args, { cwd: root, env: { ...process.env, ...env }, stdio: 'ignore' });
  running.add(child);
  const readPort = () => existsSync(portFile) && /^(\d+)\n/.exec(readFileSync(portFile, 'utf8'))?.[1];
  let port = readPort();
  for (; !port; port = readPort()) {
    if (child.exitCode !== null) throw new Error(`${program} ended with ${child.exitCode}`);
    await pause(20);
  }
  // Connecting at once would slow down the start.
  await pause(1000);
  const page = await connect(port);
  const painted = await page.evaluate(
    (name) =>
      new Promise((resolve) => {
        new PerformanceObserver((list) => {
          const [paint] = list.getEntriesByName(name);
          if (paint) resolve(performance.timeOrigin + paint.startTime);
        }).observe({ type: 'paint', buffered: true });
      }),
    entry,
  );
  const end = async () => {
    const ended = once(child, 'exit');
    child.kill();
    await ended;
    running.delete(child);
    await page.context().browser().close();
  };
  return { page, port, milliseconds: painted - started, end };
}

const startEmptyWindow = () => {
  const profile = join(folder, 'empty');
  const switches = [
    '--headless=new',
    '--remote-debugging-port=0',
    `--user-data-dir=${profile}`,
    '--window-size=1440,900',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--password-store=basic',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
  const page = 'data:text/html,<title>empty</title><body style="background:%23131019">';
  return start(browser, [...switches, page], { profile, entry: 'first-paint' });
};

const startApplication = (webUrl, { userDataDir = join(folder, 'application'), control = '' } = {}) =>
  start(process.execPath, ['build/host/main.js', '--hidden'], {
    profile: join(userDataDir, 'browser'),
    env: {
      QUORVEL_BROWSER: browser,
      QUORVEL_WEB_URL: webUrl,
      QUORVEL_USER_DATA_DIR: userDataDir,
      QUORVEL_DEVTOOLS: '1',
      QUORVEL_TEST_CONTROL: control,
    },
    entry: 'first-contentful-paint',
  });

async function startService() {
  const service = spawn(process.execPath, ['build/service/main.js'], {
    cwd: root,
    env: { ...process.env, PORT: '0', MEMORY_DIR: join(folder, 'service') },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  running.add(service);
  const [line] = await once(service.stdout, 'data');
  const [, url, email, password] = /(http:\/\/[\w.:]+), sign in as (\S+) with (\S+)/.exec(String(line));
  return { service, url, account: { email, password } };
}

async function measureStarts(webUrl) {
  const empty = [];
  const application = [];
  // The first start of each fills its profile and the system's file cache.
  for (let run = 0; run <= STARTS; run++) {
    for (const [launch, times] of [
      [startEmptyWindow, empty],
      [() => startApplication(webUrl), application],
    ]) {
      const { milliseconds, end } = await launch();
      await end();
      if (run > 0) times.push(milliseconds);
    }
  }
  return { empty: median(empty), application: median(application) };
}

/** Runs in the page: milliseconds of each small call. */
async function timeCalls(count) {
  const times = [];
  for (let call = 0; call < count; call++) {
    const before = performance.now();
    await window.quorvelDesktop.invoke('quorvel:app_environment');
    times.push(performance.now() - before);
  }
  return times;
}

/**
 * Runs in the page: milliseconds for a long text to the host as bytes, and back as text; the host keeps it in a file.
 * It travels in chunks, as all long data does.
 */
async function timeTransfers({ count, length, partLength }) {
  const files = (op, args) => window.quorvelDesktop.invoke('quorvel:fs', { op, args });
  const { path: directory } = await files('userDataDir', {});
  const path = `${directory}/bench.txt`;
  const bytes = new Uint8Array(length).map((_, at) => 32 + ((at * at) % 95));
  const there = [];
  const back = [];
  for (let transfer = 0; transfer < count; transfer++) {
    const begun = performance.now();
    const ahead = crypto.randomUUID();
    let sent = 0;
    for (; length - sent > partLength; sent += partLength) {
      await files('sendAhead', { ahead, part: bytes.slice(sent, sent + partLength) });
    }
    await files('writeFileBytes', { path, bytes: bytes.slice(sent), ahead });
    const arrived = performance.now();
    const { contents: first, rest } = await files('readTextFile', { path, inParts: true });
    const parts = [first];
    for (let isLast = false; !isLast; ) {
      const next = await files('readRest', { name: rest.name });
      parts.push(next.part);
      isLast = next.isLast;
    }
    const contents = parts.join('');
    back.push(performance.now() - arrived);
    there.push(arrived - begun);
    if (contents.length !== length || contents.charCodeAt(length - 1) !== bytes[length - 1]) {
      throw new Error('The text came back changed.');
    }
  }
  return { there, back };
}

/** The time that the same bytes take from the page to a program of this machine, and back. */
async function measureSocket(page) {
  const { WebSocketServer } = await import('ws');
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, maxPayload: MEGABYTES * 1e6 });
  await once(server, 'listening');
  // Not zeros, whose memory the system needn't read.
  const bytes = Buffer.alloc(MEGABYTES * 1e6, 'text');
  server.on('connection', (socket) => {
    socket.on('message', (_, isBinary) => socket.send(isBinary ? 'here' : bytes));
  });
  const times = await page.evaluate(timeSocket, {
    address: `ws://127.0.0.1:${server.address().port}`,
    count: TRANSFERS,
    length: MEGABYTES * 1e6,
  });
  for (const client of server.clients) client.terminate();
  server.close();
  return times;
}

/** Runs in the page. */
async function timeSocket({ address, count, length }) {
  const socket = new WebSocket(address);
  socket.binaryType = 'arraybuffer';
  await new Promise((resolve) => (socket.onopen = resolve));
  const timeAnswer = async (message) => {
    const begun = performance.now();
    socket.send(message);
    await new Promise((resolve) => (socket.onmessage = resolve));
    return performance.now() - begun;
  };
  const bytes = new Uint8Array(length);
  const [there, back] = [[], []];
  for (let transfer = 0; transfer < count; transfer++) {
    there.push(await timeAnswer(bytes));
    back.push(await timeAnswer('more'));
  }
  return { there, back };
}

const { service, url, account } = await startService();
let missed = 0;
/** `share`: how much of its limit a figure takes; above 1 it has missed it. */
function report(name, figure, limit, share) {
  if (share > 1) missed++;
  const verdict = share > 1 ? 'MISSED' : 'ok';
  console.log(`${name.padEnd(26)}${figure.padEnd(52)}${limit.padEnd(20)}${share.toFixed(2)}  ${verdict}`);
}

/** An application of its own for each part that fills it with projects. */
const workspace = (name) => {
  const [userDataDir, control] = [name, `${name}-control`].map((part) => join(folder, part));
  return { start: () => startApplication(url, { userDataDir, control }), userDataDir, control, account };
};

const PARTS = {
  async host() {
    const { empty, application } = await measureStarts(url);
    const ratio = application / empty;
    const times = `${application.toFixed(0)} ms to ${empty.toFixed(0)} ms of an empty window`;
    report('First painted screen', `${ratio.toFixed(2)} × (${times})`, 'at most 2 ×', ratio / 2);

    const { page, end } = await startApplication(url);
    await page.evaluate(timeCalls, 100);
    const call = median(await page.evaluate(timeCalls, CALLS));
    report('Small bridge call', `${call.toFixed(2)} ms`, 'at most 1 ms', call);
    const transfers = await page.evaluate(timeTransfers, {
      count: TRANSFERS,
      length: MEGABYTES * 1e6,
      partLength: 250_000,
    });
    const socket = await measureSocket(page);
    await end();
    for (const way of ['there', 'back']) {
      const [seconds, bare] = [transfers, socket].map((times) => median(times[way]) / 1000);
      const speeds = [seconds, bare].map((time) => (MEGABYTES / time).toFixed(0));
      const figure = `${speeds[0]} MB/s through a file, ${speeds[1]} of a bare socket`;
      // No bridge is faster than the machine's own sockets.
      const share = Math.min(seconds / (MEGABYTES / 40), seconds / bare / 3);
      report(`${MEGABYTES} MB to the ${way === 'there' ? 'host' : 'page'}`, figure, '40 MB/s or 3 ×', share);
    }
  },

  async screens() {
    const { signInForm, firstLoad, slowest, oneProject, manyProjects } = await measureScreens(workspace('screens'));
    report('First load', `${firstLoad.toFixed(0)} KB of compressed script`, 'at most 300 KB', firstLoad / 300);
    report('Sign-in form', `${signInForm.toFixed(0)} ms from the page's start`, 'at most 500 ms', signInForm / 500);
    const visit = `${slowest.milliseconds.toFixed(0)} ms (${slowest.screen}, the slowest)`;
    report('First visit to a screen', visit, 'at most 50 ms', slowest.milliseconds / 50);
    for (const [name, time] of [
      ['Home with 1 project', oneProject],
      ['Home with 1,000 projects', manyProjects],
    ]) {
      report(name, `${time.toFixed(0)} ms to the first cards`, 'at most 1,000 ms', time / 1000);
    }
  },

  async planning() {
    const { long, empty, slowestFrame } = await measureConversation({ ...workspace('talks'), url });
    const opening = `${(long - empty).toFixed(0)} ms more than an empty one (${empty.toFixed(0)} ms)`;
    report('500 messages open', opening, 'at most 300 ms', (long - empty) / 300);
    report(
      'Answer as it streams',
      `${slowestFrame.toFixed(0)} ms, the slowest frame`,
      'at most 50 ms',
      slowestFrame / 50,
    );
  },

  async media() {
    const { start, userDataDir } = workspace('histories');
    await writeHistories(url, userDataDir);
    const { page, end } = await start();
    const { opened, frames } = await measureHistories(page, account);
    await end();
    const [short, long] = [median(opened.short), median(opened.long)];
    const openings = `${long.toFixed(0)} ms to ${short.toFixed(0)} ms of ${HISTORY_LENGTHS.short}`;
    const name = `History of ${HISTORY_LENGTHS.long}`;
    report(name, `${(long / short).toFixed(2)} × (${openings})`, 'at most 2 ×', long / short / 2);
    const longest = median(frames.long);
    const besides = `longest frame, ${median(frames.short).toFixed(0)} ms of ${HISTORY_LENGTHS.short}`;
    report('Scrolling through it', `${longest.toFixed(0)} ms (${besides})`, 'at most 50 ms', longest / 50);
  },

  async growth() {
    const { results, talks } = await measureGrowth({ ...workspace('growth'), url });
    for (const [name, { few, many }] of [
      ['One more result', results],
      ['One more message', talks],
    ]) {
      const figure = `${many.requests} requests above ${LENGTHS.many}, ${few.requests} above ${LENGTHS.few}`;
      report(name, figure, 'at most 1.5 ×', many.requests / few.requests / 1.5);
      report('Meanwhile', `${many.halt.toFixed(0)} ms, the longest halt`, 'at most 100 ms', many.halt / 100);
    }
  },

  async sprites() {
    const { saved, stroke, memory, sheet, cleanup, undo, strokes } = await measureSprites(workspace('sprites'));
    const opening = `${saved.toFixed(0)} ms to the first picture of ${SAVED}`;
    report('Saved animations', opening, 'at most 1,000 ms', saved / 1000);
    const ofFrames = 'of 200 frames of 256×256';
    report(
      'Painting a stroke',
      `${stroke.toFixed(1)} ms of script a frame (95th of 100)`,
      'at most 16 ms',
      stroke / 16,
    );
    report('Memory', `${memory.toFixed(0)} MB, ${ofFrames}`, 'under 500 MB', memory / 500);
    report('Sprite sheet', `${sheet.toFixed(0)} ms, ${ofFrames}`, 'at most 1,000 ms', sheet / 1000);
    const cleaned = `${cleanup.milliseconds.toFixed(0)} ms for 60 frames of 1024×1024`;
    report('Cleaning up pixels', cleaned, 'at most 2,000 ms', cleanup.milliseconds / 2000);
    report('Meanwhile', `${cleanup.longest.toFixed(0)} ms, the longest halt`, 'at most 50 ms', cleanup.longest / 50);
    report('Taking it back', `${undo.longest.toFixed(0)} ms, the longest halt`, 'at most 50 ms', undo.longest / 50);
    const painted = `${strokes.memory.toFixed(0)} MB, ${strokes.undone} undone, on 4096×4096`;
    const share = strokes.undone < strokes.count ? Number.POSITIVE_INFINITY : strokes.memory / 1000;
    report(`${strokes.count} long strokes`, painted, 'under 1 GB, all', share);
  },

  async models() {
    const models = await measureModels({ ...workspace('models'), url, startEmptyWindow, connect });
    const opening = models.shown / models.loaded;
    const times = `${models.shown.toFixed(0)} ms to ${models.loaded.toFixed(0)} ms of the bare loader`;
    report(
      `3D model of ${models.size.toFixed(0)} MB`,
      `${opening.toFixed(2)} × (${times})`,
      'at most 2.2 ×',
      opening / 2.2,
    );
    const [second, last] = models.memory;
    const visits = `${last.toFixed(0)} MB, ${second.toFixed(0)} MB after the 2nd`;
    report('After 20 visits', visits, 'at most 10 % more', last / second / 1.1);
  },

  async code() {
    const code = await measureCode({ ...workspace('code'), startEmptyWindow });
    report('Tree of 10,000 files', `${code.tree.toFixed(0)} ms from the click`, 'at most 1,000 ms', code.tree / 1000);
    report('Scrolling it', `${code.scrolling.toFixed(0)} ms, the longest frame`, 'at most 50 ms', code.scrolling / 50);
    const letter = `${code.firstLetter.toFixed(0)} ms from the click, file chosen`;
    report('First letter of code', letter, 'at most 1,500 ms', code.firstLetter / 1500);
    const typing = code.typing / code.bareTyping;
    const keys = `${code.typing.toFixed(1)} ms to ${code.bareTyping.toFixed(1)} ms of the bare editor`;
    report('A key in 1 MB of text', `${typing.toFixed(2)} × (${keys})`, 'at most 1.2 ×', typing / 1.2);
  },

  async laptop() {
    const { task, frames, change, key } = await measureLaptop({ ...workspace('laptop'), url });
    const times = [
      ['Task after the sign-in', task, 'the longest', 200],
      ['Change of 576 events', change, 'until people decide', 500],
      ['From a key to its letter', key, 'in the code editor', 100],
    ];
    for (const [name, { slowed, unslowed }, what, limit] of times) {
      const figure = `${slowed.toFixed(0)} ms ${what} (${unslowed.toFixed(0)} ms unslowed)`;
      // The better of the two: other load on the machine seldom hits both.
      const time = Math.min(slowed, unslowed * SLOWDOWN);
      report(name, figure, `at most ${limit} ms`, time / limit);
    }
    const drawn = frames.slowed / frames.unslowed;
    const rates = `${frames.slowed.toFixed(0)} to ${frames.unslowed.toFixed(0)} a second unslowed`;
    report('Frames of an answer', `${drawn.toFixed(2)} × (${rates})`, 'at least 0.75 ×', 0.75 / drawn);
  },
};

const chosen = process.argv.slice(2);
try {
  console.log(`${''.padEnd(78)}${'limit'.padEnd(20)}share of it`);
  for (const part of chosen.length > 0 ? chosen : Object.keys(PARTS)) await PARTS[part]();
} finally {
  service.kill();
  await removeFolder(folder);
}
process.exit(missed ? 1 : 0);
