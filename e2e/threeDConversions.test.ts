import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { drawPng } from '../renderer/sprite/testing/writeApng';
import { savedFiles, waitFor } from './application';
import { MediaProject } from './mediaProject';

// The service tells of converted files in messages of their own, and lists nothing that runs.
let media: MediaProject;

beforeAll(async () => {
  media = await MediaProject.start({ manner: 'difficult' });
});
afterAll(() => media?.app.close());

it('keeps a converted file with its model, though its request was never answered, also after a restart', async () => {
  const { app, button } = media;
  const { control } = app;
  const tab = (name: string) => app.page.getByRole('tab', { name, exact: true });
  const finished = () => app.page.getByText('Completed — recorded in the channel history.').waitFor();
  await control.setPace(0);
  await media.openPlugin('three_d.ai_maker');
  const picture = join(app.folder, 'hero.png');
  writeFileSync(picture, drawPng(64, 64, 1));
  await app.pickFiles('input[type=file][accept="image/*"]', [picture]);
  await media.generateButton().click();
  await finished();

  await tab('Download').click();
  await control.planGeneration({ lostReply: true });
  await button('Convert .obj').click();
  const dialog = app.page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await dialog.waitFor({ state: 'detached' });
  const endings = () => savedFiles(join(media.folder, '3d')).map((name) => name.split('.').at(-1));
  await waitFor(() => endings().length === 2, 'both files');
  expect(endings()).toEqual(['glb', 'obj']);

  await app.restart();
  await app.signIn();
  await media.openPlugin('three_d.ai_maker');
  await tab('History').click();
  await app.page.locator('.maker-tile').first().waitFor();
  expect(await app.page.locator('.maker-tile').count()).toBe(1);
  await tab('Download').click();
  await button('Download .obj').waitFor();
  await tab('Remesh').click();
  await media.generateButton().click();
  const [remesh] = await control.waitForRequests('POST /plugins/3d-generator/remesh');
  expect(JSON.parse(remesh?.body ?? '{}').input).toMatch(/\.glb$/);
  expect(await control.requests('POST /plugins/3d-generator/convert')).toHaveLength(1);
});
