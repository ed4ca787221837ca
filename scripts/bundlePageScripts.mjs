// Bundles the two scripts that the shell runs in every document of its windows before the page's own.
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const folder = join(dirname(fileURLToPath(import.meta.url)), '..', 'host', 'shell', 'page');

/** `isolated` runs in a world that the page can't reach, `page` in the page's own. */
export async function bundlePageScripts() {
  const bundle = async (entry) => {
    const { outputFiles } = await build({
      entryPoints: [join(folder, entry)],
      bundle: true,
      minify: true,
      format: 'iife',
      target: 'chrome120',
      write: false,
      logLevel: 'warning',
    });
    return outputFiles[0].text;
  };
  const [isolated, page] = await Promise.all([bundle('isolatedWorld.ts'), bundle('pageWorld.ts')]);
  return { isolated, page };
}
