// The steps that turn sources into what runs: the page into dist/, the host and the stand-in service into build/.
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build as bundle } from 'esbuild';
import { build as buildWithVite } from 'vite';
import { buildSharedAssets } from './buildSharedAssets.mjs';
import { buildSoundSandbox } from './buildSoundSandbox.mjs';
import { bundlePageScripts, bundleSelfCheckTools } from './bundlePageScripts.mjs';
import { root } from './prepare.mjs';

/** Bundles programs for Node.js, by their names. Shared and lazy parts become chunks, named after their content. */
async function bundleForNode(entries, folder, { sourcemap = true } = {}) {
  await bundle({
    entryPoints: entries,
    absWorkingDir: root,
    outdir: folder,
    bundle: true,
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    sourcemap,
    // They bring native files that can't be bundled.
    external: ['@lydell/node-pty', 'sharp'],
    // Packages in the older module form ask for `require`.
    banner: {
      js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
    },
    logLevel: 'warning',
  });
  removeOldFiles(folder);
}

/** Keeps chunks for an hour: a program that was started before this build may still load its own. */
function removeOldFiles(folder) {
  const anHourAgo = Date.now() - 3_600_000;
  for (const name of readdirSync(folder)) {
    const file = join(folder, name);
    if (statSync(file).mtimeMs < anHourAgo) rmSync(file, { force: true });
  }
}

export async function buildHost(folder = join(root, 'build/host'), options) {
  const programs = { main: 'host/main.ts', verifyRuntimes: 'host/selfcheck/verifyRuntimes.ts' };
  const [scripts, selfCheckTools] = await Promise.all([
    bundlePageScripts(),
    bundleSelfCheckTools(),
    bundleForNode(programs, folder, options),
  ]);
  writeFileSync(join(folder, 'page-scripts.json'), JSON.stringify(scripts));
  writeFileSync(join(folder, 'self-check-page.js'), selfCheckTools);
}

export const buildService = () =>
  bundleForNode({ main: 'service/main.ts', createService: 'service/createService.ts' }, join(root, 'build/service'));

/** The page's own copy of the service's addresses; an unpackaged host answers this file with the addresses it uses. */
function writePageSettings() {
  const { webUrl, apiBaseUrl } = JSON.parse(readFileSync(join(root, 'resources/product-config.json'), 'utf8'));
  const settings = JSON.stringify({ apiBaseUrl, quorvelWebUrl: webUrl });
  writeFileSync(join(root, 'dist/build-settings.js'), `window.quorvelBuildSettings = ${settings};\n`);
}

export async function buildPage() {
  await buildWithVite({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn' });
  writePageSettings();
  await Promise.all([buildSharedAssets(), buildSoundSandbox()]);
}
