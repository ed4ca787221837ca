import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import { DEMO_EMAIL } from '../service/seed';
import { Application, waitFor } from './application';

let app: Application | undefined;
afterEach(async () => {
  await app?.close();
  app = undefined;
});

it('renews the session in place of ending it, and keeps the projects of a member who gets a customer key', async () => {
  app = await Application.launch({ manner: 'difficult' });
  const { control } = app;
  const { folder } = await app.createProject();
  const owner = () => JSON.parse(readFileSync(join(folder, '.quorvel/project.json'), 'utf8')).remoteAccountId;
  expect(owner()).toBe(DEMO_EMAIL);
  await control.endAccess();
  await control.dropStreams();
  await control.clearRequests();
  await app.page.getByRole('button', { name: 'Queue' }).click();
  await app.page.getByRole('button', { name: 'Projects' }).click();
  await control.waitForStream('progress');
  expect((await control.requests('GET /members')).map(({ status }) => status)).not.toContain(401);
  await app.page.getByText('My account').waitFor();

  await control.change({ accounts: [{ email: DEMO_EMAIL, customerKey: 'cus_late' }] });
  await app.restart();
  await app.visit('/projects');
  await app.page.getByText('Skyforge').first().waitFor();
  await waitFor(() => owner() === 'cus_late', 'the project under the new id');

  await app.call('quorvel:api', 'clearSession');
  expect(await app.call('quorvel:api', 'request', { method: 'GET', path: '/members' })).toMatchObject({ status: 401 });
});

it.skipIf(lacks.languageByEnvironment)(
  'says in the system language that the service is out of reach, and tries again',
  async () => {
    const server = createServer((_request, response) => {
      response.setHeader('Content-Type', 'text/html');
      response.end('<!doctype html><title>there again</title>');
    });
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const { port } = server.address() as AddressInfo;
    server.close();
    app = await Application.launch({
      env: { LANG: 'ko_KR.UTF-8', LC_ALL: 'ko_KR.UTF-8', QUORVEL_RENDERER_URL: `http://127.0.0.1:${port}/` },
    });
    const { page } = app;
    await page.getByRole('heading', { name: '서비스에 연결할 수 없습니다' }).waitFor();
    await expect(page.evaluate(() => window.quorvelDesktop.getCapabilities())).rejects.toThrow(
      'Untrusted desktop IPC sender',
    );

    server.listen(port, '127.0.0.1');
    await page.getByRole('link', { name: '다시 연결' }).click();
    await page.waitForFunction(() => document.title === 'there again');
    expect(await page.evaluate(() => window.quorvelDesktop.getCapabilities())).toMatchObject({ bridgeVersion: 1 });
    server.close();
    server.closeAllConnections();
  },
);
