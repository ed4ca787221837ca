// `npm run package`: the application for this system as a folder that can be copied anywhere. It brings everything but
// the browser. `--built` takes the page that was built last; another argument says where to put the folder.
import {
  chmodSync,
  closeSync,
  constants,
  copyFileSync,
  cpSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import tls from 'node:tls';
import { parseArgs } from 'node:util';
import { packageFiles } from './packageFiles.mjs';
import { ensurePackages, root } from './prepare.mjs';

const { values, positionals } = parseArgs({ options: { built: { type: 'boolean' } }, allowPositionals: true });
const { name, version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
const { platform, arch } = process;
const windows = platform === 'win32';
const folder = resolve(positionals[0] ?? join(root, 'release'), `${name}-${version}-${platform}-${arch}`);

ensurePackages();
const { buildHost, buildPage } = await import('./buildSteps.mjs');
if (!values.built) await buildPage();

const write = (file, text) => writeFileSync(join(folder, file), text);
const copy = (source, target = source) =>
  cpSync(join(root, source), join(folder, target), { recursive: true, filter: (file) => !file.endsWith('.map') });

rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });
for (const part of ['dist', 'resources']) copy(part);
// Built anew: build/ keeps parts of earlier builds for programs that still run.
await buildHost(join(folder, 'host'), { sourcemap: false });
// Marks the host as packaged.
write('host/packaged.json', JSON.stringify({ version }));
write('package.json', JSON.stringify({ name, version, type: 'module' }));
for (const part of ['node-pty', `node-pty-${platform}-${arch}`]) copy(`node_modules/@lydell/${part}`);

const runtime = join(folder, 'runtime', windows ? 'node.exe' : 'node');
mkdirSync(dirname(runtime));
copyFileSync(process.execPath, runtime, constants.COPYFILE_FICLONE);
if (windows) hideConsole(runtime);
if (process.config.variables.node_shared) {
  console.warn('This Node.js needs libraries of its system: package with one from nodejs.org for other computers.');
}

if (platform !== 'linux' && !tls.getCACertificates) {
  console.warn('This Node.js trusts only its own certificate authorities: package with 22.15 or later for companies.');
}

const launcher = windows ? `${name}.cmd` : name;
if (windows) {
  // A self-check waits for the exit code; otherwise the console window closes at once.
  const lines = [
    '@set wait=',
    '@if defined QUORVEL_SMOKE_TEST_DIR set wait=/wait',
    '@start "" %wait% "%~dp0runtime\\node.exe" "%~dp0host\\main.js" %*',
  ];
  write(launcher, lines.map((line) => `${line}\r\n`).join(''));
} else {
  write(
    launcher,
    `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
exec "$folder/runtime/node" "$folder/host/main.js" "$@"
`,
  );
  chmodSync(join(folder, launcher), 0o755);
}
// Last, since it holds the checksums of all others: the self-check finds files that were lost or changed on the way.
write('files.json', JSON.stringify(await packageFiles(folder), null, 1));
console.log(`Packaged: ${relative(process.cwd(), join(folder, launcher))}`);

/** Changes its subsystem from console to GUI: else Windows opens a console, and closing that ends the application. */
function hideConsole(program) {
  const file = openSync(program, 'r+');
  const header = Buffer.alloc(4);
  readSync(file, header, 0, 4, 0x3c);
  const subsystem = header.readUInt32LE() + 0x5c;
  readSync(file, header, 0, 2, subsystem);
  if (header.readUInt16LE() !== 3) throw new Error(`${program} is no program for a console.`);
  writeSync(file, Buffer.from([2, 0]), 0, 2, subsystem);
  closeSync(file);
}
