// Small programs in the place of runtimes that a computer doesn't have, for tests and the self-checks: they speak the language
// servers' protocol, complain about the one name that the checks leave undeclared, suggest the one that exists, and rename.
import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

// A package takes them for modules, other folders for scripts: they are written to be either.
const LANGUAGE_SERVER = `#!${process.execPath}
const UNKNOWN = 'unknown_smoke_symbol';
const texts = new Map();
// Real servers write addresses in their own way.
const rewritten = (uri) => uri.replaceAll('-', '%2D');

function complaintsAbout(text) {
  return text.split('\\n').flatMap((line, number) => {
    const start = line.indexOf(UNKNOWN);
    if (start < 0) return [];
    const range = { start: { line: number, character: start }, end: { line: number, character: start + UNKNOWN.length } };
    return [{ range, severity: 1, message: UNKNOWN + ' is not declared' }];
  });
}

function serve(input, output) {
  const send = (message) => {
    const body = JSON.stringify({ jsonrpc: '2.0', ...message });
    output.write('Content-Length: ' + Buffer.byteLength(body) + '\\r\\n\\r\\n' + body);
  };
  const answers = {
    initialize: () => ({ capabilities: { textDocumentSync: 1, completionProvider: {}, renameProvider: true } }),
    'textDocument/completion': ({ textDocument: { uri } }) =>
      texts.has(uri) ? { isIncomplete: false, items: [{ label: 'print' }] } : null,
    'textDocument/rename': ({ textDocument: { uri }, position: { line, character }, newName: newText }) => {
      const text = texts.get(uri).split('\\n')[line];
      const start = text.slice(0, character).search(/\\w*$/);
      const range = { start: { line, character: start }, end: { line, character: start + /\\w*/.exec(text.slice(start))[0].length } };
      return { changes: { [uri]: [{ range, newText }] } };
    },
    shutdown: () => null,
  };
  const notes = {
    initialized: () => send({ id: 'settings', method: 'workspace/configuration', params: { items: [{}] } }),
    'textDocument/didOpen': ({ textDocument: { uri, text } }) => {
      texts.set(uri, text);
      send({ method: 'textDocument/publishDiagnostics', params: { uri: rewritten(uri), diagnostics: complaintsAbout(text) } });
    },
    'textDocument/didClose': ({ textDocument: { uri } }) => texts.delete(uri),
  };
  let received = Buffer.alloc(0);
  input.on('data', (chunk) => {
    received = Buffer.concat([received, chunk]);
    for (;;) {
      const header = /^[^]*?Content-Length: (\\d+)[^]*?\\r\\n\\r\\n/.exec(received.toString('latin1'));
      if (!header) return;
      const end = header[0].length + Number(header[1]);
      if (received.length < end) return;
      const { id, method, params } = JSON.parse(received.subarray(header[0].length, end).toString());
      received = received.subarray(end);
      if (method && id !== undefined) send({ id, result: answers[method] ? answers[method](params) : null });
      else if (method && notes[method]) notes[method](params);
    }
  });
  input.on('error', () => {});
}

const port = process.argv[process.argv.indexOf('--lsp-port') + 1];
if (process.argv.includes('--lsp-port')) {
  process.getBuiltinModule('node:net').createServer((socket) => serve(socket, socket)).listen(Number(port), '127.0.0.1');
} else serve(process.stdin, process.stdout);
`;

/**
 * Answers `restore <project>` with exit code 0 when the project's path exists, and changes nothing
 * there. Any other command or a missing path ends with 1: `build a.csproj` prints "Nothing to
 * restore: build a.csproj". `process.getBuiltinModule` needs neither `import` nor `require`, so
 * the text runs as a module and as a script.
 */
const PACKAGE_RESTORER = `#!${process.execPath}
const [command, project] = process.argv.slice(2);
if (command !== 'restore' || !process.getBuiltinModule('node:fs').existsSync(project)) {
  console.error('Nothing to restore: ' + process.argv.slice(2).join(' '));
  process.exit(1);
}
`;

/**
 * The folder name for this system, with `linux` for whatever is neither Windows nor macOS. On a
 * Mac, Godot's program is thus `godot-runtime/mac/Godot`.
 */
const SYSTEM = { win32: 'win', darwin: 'mac' }[process.platform] ?? 'linux';
const DOTNET = `language-servers/dotnet/${SYSTEM}`;
/**
 * `name` is what the caller gets to show, `program` the path below `resources`, and `text` the
 * script written there. `also` is a second file that is created empty beside the program.
 */
const RUNTIMES = [
  { name: 'Godot', program: `godot-runtime/${SYSTEM}/Godot`, text: LANGUAGE_SERVER },
  { name: 'the .NET SDK', program: `${DOTNET}/dotnet`, text: PACKAGE_RESTORER, also: `${DOTNET}/sdk/x/MSBuild.dll` },
  { name: 'OmniSharp', program: `language-servers/omnisharp/${SYSTEM}/OmniSharp`, text: LANGUAGE_SERVER },
];

/**
 * Fills the gaps below `resources`. Answers the names of what stands in, and of what is lacking: Windows starts no such
 * programs.
 */
export function writeStandInRuntimes(resources) {
  // A runtime counts as present when its program's folder exists, whatever that holds, so the
  // files of a real one aren't overwritten. After a first call has made the folders, a second one
  // finds no gaps and answers two empty lists.
  const missing = RUNTIMES.filter(({ program }) => !existsSync(join(resources, dirname(program))));
  const names = missing.map(({ name }) => name);
  // Returns before anything is written: the folders stay absent, and the next call reports the
  // same names again.
  if (process.platform === 'win32') return { standIns: [], lacking: names };
  for (const { program, text, also } of missing) {
    for (const file of [program, also]) {
      // `also` is undefined for entries without a second file, and `join` would throw on that.
      if (!file) continue;
      // Made for each file, as the second one lies deeper than the program: `sdk/x` below the
      // folder of `dotnet`. `recursive` also accepts a folder that exists already.
      mkdirSync(dirname(join(resources, file)), { recursive: true });
      writeFileSync(join(resources, file), file === program ? text : '');
    }
    // A newly written file has no execute permission, and without it the system would refuse to
    // start the script by its first line.
    chmodSync(join(resources, program), 0o755);
  }
  // Each gap has been filled by now, so nothing is lacking.
  return { standIns: names, lacking: [] };
}
