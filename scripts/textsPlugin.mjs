// Gives every room's texts in every language a file of their own, so that the page loads only those that it shows.
import { join } from 'node:path';
import { build } from 'esbuild';
import { root } from './prepare.mjs';

const LOADERS = join(root, 'renderer/text/compile/textLoaders.ts').replaceAll('\\', '/');
const PREFIX = 'room-texts/';

/** Runs the module that the page would run, and tells which files it was made of. */
async function readLoaders() {
  const { outputFiles, metafile } = await build({
    entryPoints: [LOADERS],
    absWorkingDir: root,
    bundle: true,
    format: 'esm',
    write: false,
    metafile: true,
  });
  const { textLoaders } = await import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`);
  return { textLoaders, files: Object.keys(metafile.inputs).map((file) => join(root, file)) };
}

let reading = null;
/** Cached for all files until a text changes. */
const loaders = () => {
  reading ??= readLoaders();
  return reading;
};

export const textsPlugin = {
  name: 'quorvel-texts',
  enforce: 'pre',
  watchChange() {
    reading = null;
  },
  resolveId: (id) => (id.startsWith(PREFIX) ? `\0${id}` : undefined),
  async load(id) {
    if (id === LOADERS) {
      const { textLoaders } = await loaders();
      const rooms = Object.entries(textLoaders).map(([room, languages]) => {
        const imports = Object.keys(languages).map((name) => `'${name}': () => import('${PREFIX}${room}.${name}')`);
        return `${room}: { ${imports.join(', ')} }`;
      });
      return `export const textLoaders = { ${rooms.join(', ')} };`;
    }
    if (!id.startsWith(`\0${PREFIX}`)) return undefined;
    const [room, language] = id.slice(PREFIX.length + 1).split('.');
    const { textLoaders, files } = await loaders();
    for (const file of files) this.addWatchFile(file);
    return `export default ${JSON.stringify((await textLoaders[room][language]()).default)};`;
  },
};
