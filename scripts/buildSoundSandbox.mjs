// The page in which generated sound code runs, with its script and the synthesis library. It has no origin, so it can
// load classic scripts only.
import { copyFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { root } from './prepare.mjs';

export async function buildSoundSandbox(folder = join(root, 'dist')) {
  const sources = join(root, 'renderer/plugins/markdown/soundSandbox');
  await build({
    entryPoints: [join(sources, 'main.ts')],
    outfile: join(folder, 'sound-sandbox.js'),
    bundle: true,
    minify: true,
    format: 'iife',
    target: 'chrome120',
    logLevel: 'warning',
  });
  mkdirSync(folder, { recursive: true });
  copyFileSync(join(sources, 'sound-sandbox.html'), join(folder, 'sound-sandbox.html'));
  copyFileSync(join(root, 'node_modules/tone/build/Tone.js'), join(folder, 'sound-library.js'));
}
