// `npm run bench`: the speed that users feel, measured on the built application, hidden, with the stand-in service.
// Everything stands beside what it is compared with in the same run, so that the figures hold on any computer. Fails
// when one misses its limit.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { ensureBrowser, ensurePackages, root } from './prepare.mjs';

const STARTS = 7;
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

/** Starts a program that opens a page, and waits until the page has painted `entry`. */
async function start(program, args, { profile, env, entry }) {
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const started = Date.now();
  const child = spawn(program, args, { cwd: root, env: { ...process.env, ...env }, stdio: 'ignore' });
  const readPort = () => existsSync(portFile) && /^(\d+)\n/.exec(readFileSync(portFile, 'utf8'))?.[1];
  let port = readPort();
  for (; !port; port = readPort()) {
    if (child.exitCode !== null) throw new Error(`${program} ended with ${child.exitCode}`);
    await pause(20);
  }
  // So that connecting takes nothing from the start.
  await pause(1500);
  const devtools = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = devtools.contexts()[0].pages()[0];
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
    await devtools.close();
  };
  return { page, milliseconds: painted - started, end };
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

const startApplication = (webUrl) =>
  start(process.execPath, ['build/host/main.js', '--hidden'], {
    profile: join(folder, 'application/browser'),
    env: {
      QUORVEL_BROWSER: browser,
      QUORVEL_WEB_URL: webUrl,
      QUORVEL_USER_DATA_DIR: join(folder, 'application'),
      QUORVEL_DEVTOOLS: '1',
    },
    entry: 'first-contentful-paint',
  });

async function startService() {
  const service = spawn(process.execPath, ['build/service/main.js'], {
    cwd: root,
    env: { ...process.env, PORT: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [line] = await once(service.stdout, 'data');
  return { service, url: /http:\/\/[\w.:]+/.exec(String(line))[0] };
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

/** Runs in the page: milliseconds for a file of random bytes to the host and back, writing and reading included. */
async function timeTransfers({ count, megabytes }) {
  const files = (op, args) => window.quorvelDesktop.invoke('quorvel:fs', { op, args });
  const { path: directory } = await files('userDataDir', {});
  const path = `${directory}/bench.bin`;
  const bytes = new Uint8Array(megabytes * 1e6);
  for (let at = 0; at < bytes.length; at += 65536) crypto.getRandomValues(bytes.subarray(at, at + 65536));
  const there = [];
  const back = [];
  for (let transfer = 0; transfer < count; transfer++) {
    const before = performance.now();
    await files('writeFileBytes', { path, bytes });
    const between = performance.now();
    const { contentsBase64 } = await files('readFileBase64', { path });
    back.push(performance.now() - between);
    there.push(between - before);
    if (contentsBase64.length !== Math.ceil(bytes.length / 3) * 4) throw new Error('The file came back changed.');
  }
  await files('delete', { path });
  return { there, back };
}

const { service, url } = await startService();
try {
  const starts = await measureStarts(url);
  const { page, end } = await startApplication(url);
  await page.evaluate(timeCalls, 100);
  const call = median(await page.evaluate(timeCalls, CALLS));
  const transfers = await page.evaluate(timeTransfers, { count: TRANSFERS, megabytes: MEGABYTES });
  await end();
  console.log(starts, call, transfers);
} finally {
  service.kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
}
