import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { packageFiles } from '../../scripts/packageFiles.mjs';
import { resolveProductAddresses } from '../productAddresses';
import { demand, failureOf, type SelfCheck } from './selfCheck';

/** Deployments set their service here, and may bring runtimes of their own beside it. */
const CONFIG = 'resources/product-config.json';
const MAY_HAVE_MORE = /^(resources\/|[^/]+$)/;
/** The failure names no more files than this. */
const MOST_TOLD = 5;

/** A package that has lost a part, or a half of it, starts all the same: only who needs the part would find out. */
export async function checkPackage({ shell }: Pick<SelfCheck, 'shell'>): Promise<void> {
  const configFile = join(shell.appDir, CONFIG);
  const start = async () => resolveProductAddresses({ packaged: true, selfCheck: false, configFile, env: {} });
  const refusal = await failureOf(start());
  demand(refusal === undefined, `The package has no usable product-config.json: ${refusal}`);

  const listed: Record<string, string> = JSON.parse(await readFile(join(shell.appDir, 'files.json'), 'utf8'));
  const present = await packageFiles(shell.appDir);
  const differing = [
    ...Object.keys(listed).filter((file) => file !== CONFIG && present[file] !== listed[file]),
    ...Object.keys(present).filter((file) => !(file in listed) && !MAY_HAVE_MORE.test(file)),
  ];
  const told = differing.slice(0, MOST_TOLD).join(', ');
  const rest = differing.length > MOST_TOLD ? ` and ${differing.length - MOST_TOLD} more` : '';
  demand(differing.length === 0, `Files of the package are missing, changed or foreign: ${told}${rest}`);
}
