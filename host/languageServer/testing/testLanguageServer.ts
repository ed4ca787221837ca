import { chmodSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

const PROGRAM = `#!${process.execPath}
const rpc = require(${JSON.stringify(createRequire(import.meta.url).resolve('vscode-jsonrpc/node'))});
const { existsSync, writeFileSync } = require('node:fs');

let connections = 0;
function serve(input, output) {
  connections += 1;
  const page = rpc.createMessageConnection(input, output);
  page.onRequest((method, params, token) => {
    if (method === 'about') {
      return { connections, args: process.argv.slice(2), cwd: process.cwd(), dotnet: process.env.DOTNET_ROOT };
    }
    if (method === 'untilCancelled') {
      return new Promise((resolve) => token.onCancellationRequested(() => resolve('cancelled')));
    }
    if (method === 'askBack') return page.sendRequest('workspace/configuration', { items: [1, 2] });
    if (method === 'fail') return new rpc.ResponseError(-32001, 'no such symbol', { line: 3 });
    if (method === 'die') process.exit();
    if (method === 'flood') output.write('Content-Length: 99999999999\\r\\n\\r\\n');
    return { received: params === undefined ? 'nothing' : params };
  });
  page.onNotification((method, params) => page.sendNotification('$/progress', { token: method, value: params }));
  page.listen();
}

const option = (name) => process.argv[process.argv.indexOf(name, 2) + 1];
const overTcp = process.argv.includes('--lsp-port');
if (overTcp) process.chdir(option('--path'));
writeFileSync('pid', String(process.pid));
if (!overTcp) serve(process.stdin, process.stdout);
else if (existsSync('crash')) process.exit(3);
else if (existsSync('keep-port-closed')) setInterval(() => {}, 60_000);
else require('node:net').createServer((socket) => serve(socket, socket)).listen(Number(option('--lsp-port')), '127.0.0.1');
`;

/**
 * Writes a program that serves the protocol as Godot does (on the TCP port it is told) or else as OmniSharp does (on its
 * standard streams). It leaves its process id in the file `pid` of the project.
 */
export function writeLanguageServer(folder: string): string {
  const program = join(folder, 'server.cjs');
  writeFileSync(program, PROGRAM);
  chmodSync(program, 0o755);
  return program;
}
