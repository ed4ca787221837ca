import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';
import { Application, waitFor } from './application';

let app: Application;
beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());

/** The name of what has the focus. Fails where a person could not see it. */
async function seeFocus(): Promise<string> {
  const { name, problem } = await app.page.evaluate(() => {
    const element = document.activeElement as HTMLElement;
    const { left, top, width, height } = element.getBoundingClientRect();
    const inView = document.elementFromPoint(left + width / 2, top + Math.min(height / 2, 40));
    const content = element.cloneNode(true) as HTMLElement;
    for (const hidden of content.querySelectorAll('[aria-hidden="true"]')) hidden.remove();
    const label = element.ariaLabel ?? (element as HTMLInputElement).labels?.[0]?.textContent ?? content.textContent;
    return {
      name: label?.trim() ?? '',
      problem: [
        element === document.body && 'the focus is lost',
        !element.matches(':focus-visible') && 'the focus is not shown',
        !element.contains(inView) && `the focus is covered by ${inView?.outerHTML.slice(0, 100)}`,
      ].find(Boolean),
    };
  });
  if (problem) throw new Error(`${name.slice(0, 60)}: ${problem}`);
  return name;
}

/** Waits until something has the focus that is called so. */
const waitForFocus = (name: string) =>
  waitFor(async () => (await seeFocus().catch(() => '')) === name, `focus on ${name}`);

async function tabTo(name: string, key = 'Tab'): Promise<void> {
  const passed: string[] = [];
  while (passed.at(-1) !== name) {
    if (passed.length > 60) throw new Error(`${name} is not among ${passed.join(', ')}`);
    await app.page.keyboard.press(key);
    passed.push(await seeFocus());
  }
}

it('lets somebody create, rename and delete a project with the keyboard alone, who always sees where they are', async () => {
  const { page } = app;
  const { keyboard } = page;
  const games = join(app.folder, 'games');
  mkdirSync(games);

  await page.getByRole('textbox', { name: 'Email' }).waitFor();
  await tabTo('Email');
  await keyboard.type(DEMO_EMAIL);
  await tabTo('Password');
  await keyboard.type(DEMO_PASSWORD);
  await keyboard.press('Enter');
  await waitForFocus('Home');

  await tabTo('New Project');
  await keyboard.press('Enter');
  await waitForFocus('Project name');
  await keyboard.type('Skyforge');
  app.answerFolderDialogs(games);
  await tabTo('Browse…');
  await keyboard.press('Enter');
  await page.getByText(join(games, 'Skyforge')).waitFor();
  await waitForFocus('Browse…');
  await tabTo('Create Project');
  await keyboard.press('Enter');
  await waitForFocus('Skyforge');
  expect(await page.title()).toBe('Skyforge – QUORVEL');

  await tabTo('Project settings');
  await keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Project settings' }).waitFor();
  await tabTo('Project name');
  await keyboard.press('Control+A');
  await keyboard.type('Cloudforge');
  await tabTo('Save');
  await keyboard.press('Enter');
  await page.getByRole('status').filter({ hasText: 'Saved' }).waitFor();
  await waitForFocus('Save');
  expect(JSON.parse(readFileSync(join(games, 'Skyforge/.quorvel/project.json'), 'utf8')).name).toBe('Cloudforge');

  await tabTo('Delete');
  await keyboard.press('Enter');
  // So that a second Enter deletes nothing.
  await waitForFocus('Cancel');
  await tabTo('Delete local files');
  await keyboard.press('Enter');
  await waitForFocus('Home');
  expect(existsSync(join(games, 'Skyforge'))).toBe(false);
  await tabTo('New Project');
});
