import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application } from './application';

let app: Application;
beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());

it('shows the page from the app scheme and answers its bridge calls', async () => {
  const capabilities = await app.page.evaluate(() => window.quorvelDesktop.getCapabilities());
  expect(capabilities).toMatchObject({ bridgeVersion: 1, appVersion: '0.8.3' });
});
