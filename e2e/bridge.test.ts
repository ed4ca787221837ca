import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import type { ApiStreamEvent } from '../shared/bridge';
import { Application, waitFor } from './application';

let app: Application;
beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());

describe('the bridge', () => {
  it('serves the top frame of the page and nobody else', async () => {
    const capabilities = await app.page.evaluate(() => window.quorvelDesktop.getCapabilities());
    expect(capabilities).toMatchObject({ bridgeVersion: 1, appVersion: '0.8.3' });

    const inFrame = await app.page
      .evaluate(async () => {
        const frame = document.createElement('iframe');
        frame.src = '/sound-sandbox.html';
        document.body.append(frame);
        await new Promise((resolve) => frame.addEventListener('load', resolve));
        return typeof frame.contentWindow?.quorvelDesktop;
      })
      .catch((error: Error) => error.message);
    // A frame of another origin may not even be asked.
    expect(inFrame).toMatch(/^undefined$|cross-origin/);
    expect(await app.call('quorvel:import_dropped_files', '')).toBe(
      'failed: Blocked IPC channel: quorvel:import_dropped_files',
    );
  });

  it('hands web links to the system browser and stays where it is', async () => {
    const before = app.page.url();
    await app.page.evaluate(() => {
      for (const [href, target] of [
        ['https://example.com/popup', '_blank'],
        ['mailto:a@example.com', '_blank'],
      ]) {
        const link = Object.assign(document.createElement('a'), { href, target, rel: 'noopener' });
        document.body.append(link);
        link.click();
      }
    });
    await waitFor(() => app.openedAddresses().length, 'the opened address');
    expect(app.openedAddresses()).toEqual(['https://example.com/popup']);
    expect(app.page.url()).toBe(before);
  });
});

const members = () => app.call('quorvel:api', 'request', { method: 'GET', path: '/members' });

it('keeps to the folders that the user picked, and keeps them and the session over a restart', async () => {
  const project = join(app.folder, 'picked');
  const outside = join(app.folder, 'outside');
  for (const folder of [join(project, 'inner'), outside]) mkdirSync(folder, { recursive: true });
  app.answerFolderDialogs(project);
  expect(await app.call('quorvel:fs', 'selectDirectory')).toEqual({ path: project });
  const file = { path: join(outside, 'x.txt'), contents: 'x' };
  expect(await app.call('quorvel:fs', 'writeTextFile', file)).toContain('Path is outside the allowed scope: ');
  expect(existsSync(file.path)).toBe(false);
  await app.signIn();
  expect(await members()).toMatchObject({ status: 200 });

  await app.restart();
  const inner = join(project, 'inner');
  expect(await app.call('quorvel:fs', 'registerProjectRoot', { path: inner })).toEqual({ path: inner });
  expect(await app.call('quorvel:fs', 'registerProjectRoot', { path: '/etc' })).toContain('outside the allowed scope');
  expect(await members()).toMatchObject({ status: 200 });
});

it('sends a picked file to the service byte for byte', async () => {
  const file = join(app.folder, 'picked', 'photo.png');
  await app.call('quorvel:fs', 'registerProjectRoot', { path: join(app.folder, 'picked') });
  writeFileSync(file, Buffer.from(Array.from({ length: 100_000 }, (_, index) => (index * 31) % 256)));
  await app.page.evaluate(() => {
    document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'pick-me' }));
  });
  await app.pickFiles('#pick-me', [file]);
  const { fileRef } = (await app.page.evaluate(() =>
    window.quorvelDesktop.registerUpload((document.querySelector('#pick-me') as HTMLInputElement).files![0]!),
  ))!;
  const request = {
    method: 'PUT',
    path: '/members/profile-image',
    form: { fields: {}, files: [{ field: 'file', filename: 'photo.png', mimeType: 'image/png', fileRef }] },
  };
  expect(await app.call('quorvel:api', 'request', request)).toMatchObject({ status: 200 });
  const [sent] = await app.control.requests('PUT /members/profile-image');
  expect(JSON.stringify(sent)).toContain(createHash('sha256').update(readFileSync(file)).digest('hex'));
  expect(await app.call('quorvel:api', 'request', request)).toContain('Invalid upload reference');
});

it('relays the progress stream whole and comes back after a drop', async () => {
  // The page's own client may follow the stream too; this listener only looks on.
  await app.page.evaluate(() => {
    const events: unknown[] = [];
    Object.assign(window, { streamEvents: events });
    window.quorvelDesktop.on('quorvel:api_event', (event) => events.push(event));
  });
  const events = () => app.page.evaluate(() => (window as unknown as { streamEvents: ApiStreamEvent[] }).streamEvents);
  await app.call('quorvel:api', 'sseStart');
  await app.control.waitForStream('progress');
  const text = 'data: {"status":"한"}\n\n';
  await app.control.write('progress', text, [Buffer.from(text).indexOf('한') + 1]);
  await waitFor(async () => (await events()).some((event) => event.type === 'message'), 'the message');
  expect(await events()).toContainEqual({ type: 'message', data: '{"status":"한"}' });

  await app.control.dropStreams();
  const states = async () => (await events()).flatMap((event) => (event.type === 'status' ? [event.state] : []));
  await waitFor(async () => (await states()).slice(-2).join() === 'reconnecting,open', 'the next connection');
});

it.skipIf(lacks.unixPrograms)('keeps a terminal running while the page reloads', async () => {
  const root = app.folder;
  const { id } = (await app.call('quorvel:code', 'ptyCreate', { root, shell: 'bash' })) as { id: string };
  await app.call('quorvel:code', 'ptyWrite', { id, data: 'echo still-$((40 + 2))\r' });
  await app.page.reload();
  expect(await app.call('quorvel:code', 'ptyList', { root })).toMatchObject([{ id, exited: false }]);
  await waitFor(async () => {
    const { data } = (await app.call('quorvel:code', 'ptySnapshot', { id })) as { data: string };
    return data.includes('still-42');
  }, 'the output of the command');
  expect(await app.call('quorvel:code', 'ptyDispose', { id })).toEqual({ ok: true });
});

it('keeps the session out of reach of the page, until it is cleared', async () => {
  expect(await members()).toMatchObject({ status: 200 });
  expect(await app.page.evaluate(() => document.cookie)).not.toContain('access_token');
  await app.call('quorvel:api', 'clearSession');
  expect(await members()).toMatchObject({ status: 401 });
});

it('goes on when nobody reads its output any more', async () => {
  app.closeOutput();
  // Every request is logged.
  for (let count = 0; count < 3; count += 1) {
    expect(await app.call('quorvel:api', 'request', { method: 'GET', path: '/plugins' })).toHaveProperty('status');
  }
});
