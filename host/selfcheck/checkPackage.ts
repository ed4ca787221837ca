import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { resolveProductAddresses } from '../productAddresses';
import { demand, failureOf, type SelfCheck } from './selfCheck';

/** How the build names what the page's own files load: the name holds a mark of the contents. */
const PART = /[\w.-]+-[\w-]{8}\.(?:js|css|woff2|ttf|wasm|png|webp|svg|mp3)\b/g;

/** A package that lacks a part starts all the same: only who needs the part would find out. */
export async function checkPackage({ shell }: SelfCheck): Promise<void> {
  const configFile = join(shell.resourcesDir, 'product-config.json');
  const start = async () => resolveProductAddresses({ packaged: true, selfCheck: false, configFile, env: {} });
  const refusal = await failureOf(start());
  demand(refusal === undefined, `The package has no usable product-config.json: ${refusal}`);

  const page = join(shell.appDir, 'dist');
  const files = await readdir(page, { recursive: true });
  const present = new Set(files.map((file) => basename(file)));
  const missing = new Set<string>();
  for (const file of files.filter((name) => /\.(html|js|css)$/.test(name))) {
    const text = await readFile(join(page, file), 'utf8');
    for (const [part] of text.matchAll(PART)) if (!present.has(part)) missing.add(part);
  }
  demand(missing.size === 0, `The package lacks parts of its page: ${[...missing].join(', ')}`);
}
