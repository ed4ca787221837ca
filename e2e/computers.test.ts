// Computers as companies, schools and careful people set them up.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';
import { certificates } from '../host/testing/certificates';
import { lacks } from '../host/testing/lacks';
import { removeFolder } from '../scripts/removeFolder.mjs';
import { Application } from './application';

/**
 * Two steps up from this module's own path, so the built host is found whatever folder the tests
 * are run from.
 */
const projectFolder = dirname(dirname(fileURLToPath(import.meta.url)));

it('signs in through a connection that only an authority of the system vouches for', async () => {
  // Known only after the launch, which in turn needs the inspector's port in its environment. The
  // launch with `start: false` breaks this circle: the address is filled in before the application
  // starts and sends anything through here.
  let target = '';
  const inspector = createServer(certificates, (incoming, outgoing) => {
    const { method = 'GET', url = '/', headers } = incoming;
    const onward = request(new URL(url, target), { method, headers }, (reply) => {
      outgoing.writeHead(reply.statusCode ?? 502, reply.headers);
      reply.pipe(outgoing);
    });
    // Without this a failed onward request would raise an unhandled error, and the caller would
    // wait for a reply that never comes.
    onward.on('error', () => outgoing.destroy());
    incoming.pipe(onward);
  });
  // Port 0 lets the system pick a free one, and `address()` tells which only once the server
  // listens.
  await once(inspector.listen(0, '127.0.0.1'), 'listening');
  const env = {
    QUORVEL_WEB_URL: `https://localhost:${(inspector.address() as AddressInfo).port}`,
    SSL_CERT_FILE: certificates.authorityFile,
  };
  const app = await Application.launch({ start: false, env });
  onTestFinished(async () => {
    await app.close();
    // `close()` only stops new connections, so the ones kept alive are ended first.
    inspector.closeAllConnections();
    inspector.close();
  });
  target = app.service.url;
  await app.start();
  await app.signIn();
  expect(await app.call('quorvel:api', 'request', { method: 'GET', path: '/members' })).toMatchObject({ status: 200 });
});

it.skipIf(lacks.unixPrograms)(
  'says why it can not start where people see it, and leaves no browser behind',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'quorvel-start-'));
    onTestFinished(() => removeFolder(folder));
    const programs = join(folder, 'bin');
    mkdirSync(programs);
    const play = (name: string, script: string) => {
      writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`);
      chmodSync(join(programs, name), 0o755);
    };
    // A policy of the computer: the browser opens all the same, and never answers.
    const complaint = 'DevTools remote debugging is disallowed by the system admin.';
    // `exec` replaces the shell but keeps its process id, so the number written to `browser.pid`
    // is that of the process that goes on sleeping.
    play('browser', `echo $$ > "${folder}/browser.pid"; echo "${complaint}" >&2; exec sleep 600`);
    // Whatever the host wants to show ends up as a file, so a missing file means that no dialog
    // was opened.
    play('zenity', `printf '%s' "$*" > "${folder}/shown"`);
    const start = async (browser: string, ...options: string[]) => {
      const host = spawn(process.execPath, [join(projectFolder, 'build/host/main.js'), ...options], {
        env: {
          ...process.env,
          PATH: `${programs}${delimiter}${process.env.PATH}`,
          QUORVEL_BROWSER: browser,
          QUORVEL_USER_DATA_DIR: join(folder, 'user-data'),
        },
        stdio: 'ignore',
      });
      return (await once(host, 'exit'))[0];
    };
    // The hidden start has to come first, because any later start leaves the file `shown` behind.
    expect(await start('browser', '--hidden')).toBe(1);
    expect(existsSync(join(folder, 'shown'))).toBe(false);
    expect(await start('browser')).toBe(1);
    expect(readFileSync(join(folder, 'shown'), 'utf8')).toContain('forbid other programs to use its browser');
    // Signal 0 reaches nobody and only asks whether the process exists; `ESRCH` is the answer that
    // it does not.
    expect(() => process.kill(Number(readFileSync(join(folder, 'browser.pid'), 'utf8')), 0)).toThrow('ESRCH');
    expect(await start('no-such-browser')).toBe(1);
    expect(readFileSync(join(folder, 'shown'), 'utf8')).toContain('needs Chromium, Chrome or Edge');
  },
);
