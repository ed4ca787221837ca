// `npm test`: types, lint, layers, build, then unit tests, whole-application tests and the package's checks of itself.
// Stops at the first step that fails. With the names of test files it runs only those.

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { ensureBrowser, ensurePackages, root } from './prepare.mjs';

ensurePackages();
const env = { ...process.env, QUORVEL_BROWSER: ensureBrowser() };

/** Side by side. Each shows what it has written when those before it have ended; the first one at once. */
async function runTogether(steps) {
  const running = steps.map(([name, script, ...args], index) => {
    const started = performance.now();
    const stdio = index === 0 ? 'inherit' : ['ignore', 'pipe', 'pipe'];
    const child = spawn(process.execPath, [join(root, script), ...args], { cwd: root, env, stdio });
    const written = [];
    for (const output of [child.stdout, child.stderr]) output?.on('data', (chunk) => written.push(chunk));
    const ended = once(child, 'close').then(([code]) => ({ code, seconds: (performance.now() - started) / 1000 }));
    return { name, child, written, ended };
  });
  for (const { name, written, ended } of running) {
    console.log(`\n— ${name}`);
    const { code, seconds } = await ended;
    process.stdout.write(Buffer.concat(written));
    console.log(`  ${seconds.toFixed(1)} s`);
    if (code === 0) continue;
    for (const { child } of running) child.kill();
    await Promise.all(running.map(({ ended }) => ended));
    process.exit(code ?? 1);
  }
}

await runTogether([
  [
    'types',
    'node_modules/typescript/bin/tsc',
    '--build',
    ...['host', 'renderer', 'e2e'].map((part) => `tsconfig.${part}.json`),
  ],
  ['lint', 'node_modules/@biomejs/biome/bin/biome', 'check', '.', '--error-on-warnings', '--diagnostic-level=warn'],
  ['layers', 'scripts/checkLayers.mjs'],
  ['build', 'scripts/build.mjs'],
]);
const wanted = process.argv.slice(2);
await runTogether([
  ['tests', 'node_modules/vitest/vitest.mjs', 'run', ...wanted],
  ...(wanted.length === 0 ? [['self-checks', 'scripts/selfCheck.mjs', '--built']] : []),
]);
