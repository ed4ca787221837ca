// The steps that turn sources into what runs: the page into dist/, the host and the stand-in service into build/.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build as bundle } from 'esbuild';
import { build as buildWithVite } from 'vite';
import { buildSharedAssets } from './buildSharedAssets.mjs';
import { bundlePageScripts } from './bundlePageScripts.mjs';
import { root } from './prepare.mjs';

const bundleForNode = (entry, outfile) =>
  bundle({
    entryPoints: [join(root, entry)],
    outfile: join(root, outfile),
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    sourcemap: true,
    // The pseudo-terminals bring native files that can't be bundled.
    external: ['@lydell/node-pty'],
    // Packages in the older module form ask for `require`.
    banner: {
      js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
    },
    logLevel: 'warning',
  });

export async function buildHost() {
  const [scripts] = await Promise.all([bundlePageScripts(), bundleForNode('host/main.ts', 'build/host/main.js')]);
  mkdirSync(join(root, 'build/host'), { recursive: true });
  writeFileSync(join(root, 'build/host/page-scripts.json'), JSON.stringify(scripts));
}

export const buildService = () => bundleForNode('service/main.ts', 'build/service/main.js');

/** The page's own copy of the service's addresses; an unpackaged host answers this file with the addresses it uses. */
function writePageSettings() {
  const { webUrl, apiBaseUrl } = JSON.parse(readFileSync(join(root, 'resources/product-config.json'), 'utf8'));
  const settings = JSON.stringify({ apiBaseUrl, quorvelWebUrl: webUrl });
  writeFileSync(join(root, 'dist/build-settings.js'), `window.quorvelBuildSettings = ${settings};\n`);
}

export async function buildPage() {
  await buildWithVite({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn' });
  writePageSettings();
  await buildSharedAssets();
}
