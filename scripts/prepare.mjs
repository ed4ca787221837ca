// What a fresh checkout needs before anything else runs. Only Node.js itself may be imported at the top: the packages
// may not be there yet.
import { spawnSync } from 'node:child_process';
import { existsSync, lstatSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser } from './findBrowser.mjs';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Runs a program with the terminal's own input and output; ends this process when it fails. */
export function run(program, args, options = {}) {
  const result = spawnSync(program, args, { cwd: root, stdio: 'inherit', ...options });
  if (result.error) fail(`${program} could not be started: ${result.error.message}`);
  if (result.status !== 0) process.exit(result.status ?? 1);
}

export function fail(sentence) {
  console.error(sentence);
  process.exit(1);
}

const npm = (args) => (process.platform === 'win32' ? run('npm.cmd', args, { shell: true }) : run('npm', args));

/** Installs the packages when they are missing or older than the lock file. */
export function ensurePackages() {
  // Linked packages are another checkout's, and `npm ci` would delete them first.
  if (lstatSync(join(root, 'node_modules'), { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const installed = join(root, 'node_modules', '.package-lock.json');
  const lock = join(root, 'package-lock.json');
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs) return;
  console.log('Installing packages…');
  npm(['ci', '--no-audit', '--no-fund']);
}

/** The Chromium-family browser in whose window the application runs. */
export function ensureBrowser() {
  const found = findBrowser();
  if (found) return found;
  if (process.env.QUORVEL_BROWSER) return fail(`QUORVEL_BROWSER names no program: ${process.env.QUORVEL_BROWSER}`);
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    console.log('Installing Chromium…');
    run('apt-get', ['update', '-qq']);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    const installed = findBrowser();
    if (installed) return installed;
  }
  return fail('Quorvel Desktop needs Chromium, Chrome or Edge: install one, or name its program in QUORVEL_BROWSER.');
}
