// Turns the drawings in shared-assets/ into the pictures that are served with the page. The browser draws them: it is
// there anyway, and writes PNG as well as WebP.
import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { chromium } from 'playwright-core';
import { ensureBrowser, root } from './prepare.mjs';

const cache = join(root, 'build', 'shared-assets');

/** Runs in the browser's page: one drawing at every size that is asked for. */
async function drawFiles({ svg, files }) {
  const image = new Image();
  image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  await image.decode();
  return Promise.all(
    files.map(async ({ path, width, height }) => {
      const canvas = new OffscreenCanvas(width, height);
      canvas.getContext('2d').drawImage(image, 0, 0, width, height);
      const type = path.endsWith('.webp') ? 'image/webp' : 'image/png';
      const bytes = new Uint8Array(await (await canvas.convertToBlob({ type, quality: 0.9 })).arrayBuffer());
      return { path, base64: btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')) };
    }),
  );
}

async function draw(pictures, folder) {
  const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const browser = await chromium.launch({ executablePath: ensureBrowser(), args: sandbox });
  try {
    const page = await browser.newPage();
    for (const picture of pictures) {
      for (const { path, base64 } of await page.evaluate(drawFiles, picture)) {
        const file = join(folder, path);
        mkdirSync(dirname(file), { recursive: true });
        writeFileSync(file, base64, 'base64');
      }
    }
  } finally {
    await browser.close();
  }
}

/** Puts the pictures under `shared-assets/` in `folder`. They are drawn again only after a change of the drawings. */
export async function buildSharedAssets(folder = join(root, 'dist')) {
  const { outputFiles } = await build({
    entryPoints: [join(root, 'shared-assets', 'pictures.tsx')],
    bundle: true,
    platform: 'node',
    format: 'cjs',
    jsx: 'automatic',
    loader: { '.jpg': 'dataurl', '.png': 'dataurl' },
    define: { 'process.env.NODE_ENV': '"production"' },
    write: false,
    logLevel: 'warning',
  });
  const program = outputFiles[0].text;
  const finished = join(cache, createHash('sha256').update(program).digest('hex').slice(0, 16));
  if (!existsSync(finished)) {
    const unfinished = `${finished}.${process.pid}`;
    mkdirSync(unfinished, { recursive: true });
    writeFileSync(join(unfinished, 'pictures.cjs'), program);
    const { pictures } = await import(pathToFileURL(join(unfinished, 'pictures.cjs')));
    await draw(pictures, unfinished);
    // A race with another build: the first one wins.
    if (!existsSync(finished)) renameSync(unfinished, finished);
  }
  cpSync(join(finished, 'shared-assets'), join(folder, 'shared-assets'), { recursive: true });
  cpSync(join(root, 'shared-assets', 'auth'), join(folder, 'shared-assets', 'auth'), { recursive: true });
}
