// `npm test`: types, lint, layers, build, unit tests, whole-application tests, and the package's checks of itself. Stops at
// the first step that fails. With the names of test files it runs only those.

import { join } from 'node:path';
import { ensureBrowser, ensurePackages, root, run } from './prepare.mjs';

ensurePackages();
const env = { ...process.env, QUORVEL_BROWSER: ensureBrowser() };
const step = (name, script, args) => {
  console.log(`\n— ${name}`);
  const started = performance.now();
  run(process.execPath, [join(root, script), ...args], { env });
  console.log(`  ${((performance.now() - started) / 1000).toFixed(1)} s`);
};

for (const part of ['host', 'renderer', 'e2e']) {
  step(`types: ${part}`, 'node_modules/typescript/bin/tsc', ['-p', `tsconfig.${part}.json`]);
}
step('lint', 'node_modules/@biomejs/biome/bin/biome', ['check', '.', '--error-on-warnings', '--diagnostic-level=warn']);
step('layers', 'scripts/checkLayers.mjs', []);
step('build', 'scripts/build.mjs', []);
const wanted = process.argv.slice(2);
step('tests', 'node_modules/vitest/vitest.mjs', ['run', ...wanted]);
if (wanted.length === 0) step('self-checks', 'scripts/selfCheck.mjs', ['--built']);
