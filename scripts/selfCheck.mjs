// Packages the application and lets it check itself: the package alone, then as a source checkout against the stand-in
// service, signed in and with a project, and once more after a restart. Reports and pictures are in build/self-check/
// afterwards. `--built` takes the page and the service that were built last.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { parseArgs } from 'node:util';
import { emptyHome } from './emptyHome.mjs';
import { ensureBrowser, ensurePackages, fail, root, run } from './prepare.mjs';
import { removeFolder } from './removeFolder.mjs';
import { writeStandInRuntimes } from './standInRuntimes.mjs';

const { values } = parseArgs({ options: { built: { type: 'boolean' } } });
/** The timeout of each check. */
const LONGEST_CHECK_MS = 100_000;
const results = join(root, 'build/self-check');

ensurePackages();
if (!values.built) run(process.execPath, [join(root, 'scripts/build.mjs')]);

const folder = mkdtempSync(join(tmpdir(), 'quorvel-smoke-'));
const running = new Set();
let stopped = false;

/** Without the application's variables (QUORVEL_…) of whoever started this. */
const environment = {
  ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('QUORVEL_'))),
  QUORVEL_BROWSER: ensureBrowser(),
  HOME: emptyHome(),
};

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => void stop());
// Ignores EPIPE: the reader of the output may be gone.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

// Stops when its parent is gone: a killed test run would leave orphans.
const starter = process.ppid;
setInterval(() => process.ppid !== starter && void stop(), 500).unref();

async function stop() {
  if (stopped) return;
  stopped = true;
  for (const { child } of running) end(child);
  await Promise.all([...running].map(({ ended }) => ended));
  await removeFolder(folder);
  fail('The self-checks were stopped.');
}

/** SIGTERM first; SIGKILL if that doesn't help. */
function end(child) {
  child.kill();
  setTimeout(() => child.kill('SIGKILL'), 5_000).unref();
}

/** One pass of the application over itself, in a folder of its own. */
async function check(name, [program, ...args], settings, { place = name, report = 'report.json' } = {}) {
  if (stopped) return;
  const started = performance.now();
  const own = join(folder, `quorvel-smoke-${place}`);
  mkdirSync(own, { recursive: true });
  const child = spawn(program, args, {
    cwd: own,
    env: { ...environment, QUORVEL_SMOKE_TEST_DIR: own, ...settings },
    // The channel ends with this process, and the application with the channel.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => (output += chunk));
  const ended = once(child, 'exit');
  const entry = { child, ended };
  running.add(entry);
  const tooLate = setTimeout(() => end(child), LONGEST_CHECK_MS);
  const [code] = await ended;
  clearTimeout(tooLate);
  running.delete(entry);
  if (stopped) return;

  const target = join(results, place);
  mkdirSync(target, { recursive: true });
  writeFileSync(join(target, `${name}.log`), output);
  for (const file of readdirSync(own)) if (/\.(json|png)$/.test(file)) cpSync(join(own, file), join(target, file));
  const seconds = `${((performance.now() - started) / 1000).toFixed(1)} s`;
  const { success, error } = readReport(join(own, report));
  if (code === 0 && success) console.log(`  ${name}: passed, ${seconds}`);
  else {
    const reason = error ?? `it ended with ${code}:\n${output.slice(-2_000)}`;
    throw new Error(`${name}: ${reason}\n  Everything that it wrote: ${relative(process.cwd(), target)}`);
  }
}

function readReport(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
}

function makePackage() {
  const { status, stderr } = spawnSync(
    process.execPath,
    [join(root, 'scripts/package.mjs'), '--built', join(folder, 'package')],
    { encoding: 'utf8' },
  );
  if (status !== 0) throw new Error(`The package could not be made:\n${stderr}`);
  return join(folder, 'package', readdirSync(join(folder, 'package'))[0]);
}

/** The same build where the host finds it as in a source checkout: without the package's mark. */
function makeCheckout(packaged) {
  const checkout = join(folder, 'checkout');
  cpSync(join(packaged, 'host'), join(checkout, 'build/host'), { recursive: true });
  rmSync(join(checkout, 'build/host/packaged.json'));
  for (const part of ['package.json', 'resources', 'node_modules'])
    cpSync(join(packaged, part), join(checkout, part), { recursive: true });
  return join(checkout, 'build/host/main.js');
}

async function checkAll() {
  const packaged = makePackage();
  const { standIns, lacking } = writeStandInRuntimes(join(packaged, 'resources'));
  if (standIns.length) console.log(`  Small programs stand in for what is missing here: ${standIns.join(', ')}.`);
  if (lacking.length) console.log(`  Terminals and language servers are left out, for want of ${lacking.join(', ')}.`);
  const extended = { QUORVEL_SMOKE_EXTENDED: '1', QUORVEL_SMOKE_WITHOUT_RUNTIMES: lacking.length ? '1' : '' };
  const application =
    // What the .cmd launcher runs: only a shell could start that.
    process.platform === 'win32'
      ? [join(packaged, 'runtime/node.exe'), join(packaged, 'host/main.js')]
      : [join(packaged, 'quorvel-desktop')];
  const checkout = [process.execPath, makeCheckout(packaged)];
  // Imported late: it needs the installed packages.
  const { servePageWithService } = await import('./servePageWithService.mjs');
  const { url, close } = await servePageWithService();
  const address = { QUORVEL_SMOKE_DEV: '1', QUORVEL_WEB_URL: url, QUORVEL_RENDERER_URL: url };
  const session = { ...address, ...extended, QUORVEL_SMOKE_LOCAL_SESSION: '1' };
  const restart = { ...address, QUORVEL_SMOKE_RESTART: '1' };
  const passes = await Promise.allSettled([
    check('package', application, {}),
    check('package-extended', application, extended),
    check('session', checkout, session).then(() =>
      check('restart', checkout, restart, { place: 'session', report: 'restart-report.json' }),
    ),
  ]);
  await close();
  return passes.flatMap(({ reason }) => (reason ? [reason.message] : []));
}

rmSync(results, { recursive: true, force: true });
const failures = await checkAll().catch((error) => [error.message]);
if (!stopped) {
  await removeFolder(folder);
  if (failures.length) fail(failures.join('\n'));
  process.exit();
}
