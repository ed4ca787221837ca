// Bundles the scripts that the host runs in pages.
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const host = join(dirname(fileURLToPath(import.meta.url)), '..', 'host');

async function bundle(entry, options) {
  const { outputFiles } = await build({
    entryPoints: [join(host, entry)],
    bundle: true,
    minify: true,
    format: 'iife',
    target: 'chrome120',
    write: false,
    logLevel: 'warning',
    ...options,
  });
  return outputFiles[0].text;
}

/**
 * What the shell runs in every document of its windows before the page's own: `isolated` in a world that the page can't
 * reach, `page` in the page's own.
 */
export async function bundlePageScripts() {
  const [isolated, page] = await Promise.all([
    bundle('shell/page/isolatedWorld.ts'),
    bundle('shell/page/pageWorld.ts'),
  ]);
  return { isolated, page };
}

/** Defines the tools of the self-checks as `selfCheckTools.tools`. */
export const bundleSelfCheckTools = () => bundle('selfcheck/page/tools.ts', { globalName: 'selfCheckTools' });
