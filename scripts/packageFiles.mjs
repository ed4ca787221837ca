/*
 * Fingerprints a folder: it lists the tree once, streams the files through SHA-256 side by side
 * and gathers the digests into one object.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';

/** The checksum (SHA-256) of every file of a package, by its path with "/". */
export async function packageFiles(folder) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const sums = entries
    .filter((entry) => entry.isFile())
    .map(async ({ parentPath, name }) => {
      const file = join(parentPath, name);
      const sum = createHash('sha256');
      await pipeline(createReadStream(file), sum);
      return [relative(folder, file).replaceAll(sep, '/'), sum.digest('hex')];
    });
  // Promise.all keeps the order of the listing, so sorting by path is what makes the order
  // repeatable.
  return Object.fromEntries((await Promise.all(sums)).sort(([one], [other]) => (one < other ? -1 : 1)));
}
