import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { AxeResults, RunOptions } from 'axe-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';
import { Application, waitFor } from './application';

let app: Application;
let project: string;

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();

const visit = (path: string) => app.visit(path.replace('PROJECT', project));

/** Rules that say nothing about this application, with the reason. */
const LEFT_OUT: Record<string, string> = {
  'label-content-name-mismatch': 'a card is named after what it opens, not after everything that is written on it',
  'page-has-heading-one': 'the sign-in has a heading of level 2',
  'heading-order': 'cards have headings of one level, whether or not a heading of their section stands above them',
};

interface Screen {
  name: string;
  path: string;
  /** What the person does there first. */
  open?(): Promise<unknown>;
}

const signedOutScreens: Screen[] = [
  { name: 'Sign in', path: '/auth/login' },
  { name: 'Sign up', path: '/auth/create' },
  { name: 'Forgot password', path: '/auth/password/find' },
  { name: 'Library', path: '/library' },
  { name: 'Pricing', path: '/pricing' },
];

const screens: Screen[] = [
  { name: 'Home', path: '/' },
  { name: 'Projects', path: '/projects' },
  { name: 'Recents', path: '/recents' },
  { name: 'Library', path: '/library' },
  { name: 'Queue', path: '/queue' },
  { name: 'Settings', path: '/settings' },
  { name: 'Pricing', path: '/pricing' },
  { name: 'Announcements', path: '/notice' },
  { name: 'Contact support', path: '/contact' },
  { name: 'QUORVEL', path: '/nowhere' },
  { name: 'Announcements', path: '/notice/999999' },
  { name: 'Weekend game jam: 48 hours, one theme', path: '/notice/300' },
  { name: 'Library', path: '/plugin/2d' },
  { name: 'My account', path: '/mypage/setting' },
  { name: 'My account', path: '/mypage/subscription' },
  { name: 'My account', path: '/mypage/credits' },
  { name: 'My account', path: '/auth/password/change' },
  { name: 'My account', path: '/leave' },
  { name: 'Skyforge', path: 'PROJECT?category=game-design' },
  { name: 'Skyforge', path: 'PROJECT?category=2d' },
  { name: 'Skyforge', path: 'PROJECT?category=sound' },
  { name: 'Skyforge', path: 'PROJECT?category=sprite-editor' },
  { name: 'Skyforge', path: 'PROJECT?category=code-editor' },
  { name: 'Skyforge', path: 'PROJECT/settings' },
];

const dialogs: Screen[] = [
  { name: 'New Project', path: '/projects', open: () => button('New Project').click() },
  { name: 'Import from web', path: '/projects', open: () => button('Import from web').click() },
  {
    name: 'Choose a Project',
    path: '/library',
    open: () => app.page.getByRole('article').getByRole('button').first().click(),
  },
  { name: 'Disconnect local project', path: 'PROJECT/settings', open: () => button(/^Disconnect/).click() },
  { name: 'Delete local files', path: 'PROJECT/settings', open: () => button(/^Delete/).click() },
  { name: 'My account', path: '/', open: () => button('Mina Park My account').click() },
];

beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());

const axeScript = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** What axe-core finds on the page as it is now. */
async function findFaults(): Promise<string[]> {
  const { page } = app;
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axeScript);
  const rules = Object.fromEntries(Object.keys(LEFT_OUT).map((rule) => [rule, { enabled: false }]));
  const { violations } = await page.evaluate(
    (options) => (window as unknown as { axe: { run(options: RunOptions): Promise<AxeResults> } }).axe.run(options),
    { rules, resultTypes: ['violations'] } satisfies RunOptions,
  );
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 120)}`));
}

async function settle(): Promise<void> {
  await waitFor(
    () =>
      app.page.evaluate(
        () => !document.querySelector('[aria-busy="true"]') && document.querySelector('main :is(h1, h2)'),
      ),
    'the screen',
  );
}

async function expectScreen({ name, path }: Screen): Promise<void> {
  await visit(path);
  await settle();
  const { page } = app;
  expect(await page.title()).toBe(name === 'QUORVEL' ? name : `${name} – QUORVEL`);
  const headings = page.getByRole('main', { name, exact: true }).getByRole('heading', { level: 1 });
  expect(await headings.count()).toBe(name === 'Sign in' ? 0 : 1);
  expect(await findFaults()).toEqual([]);
}

describe('to somebody without an account', () => {
  it.each(signedOutScreens)('shows $name ($path) in a way that everybody can use', expectScreen);
});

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

  await visit('/auth/login');
  await page.getByRole('textbox', { name: 'Email' }).waitFor();
  await tabTo('Email');
  await keyboard.type(DEMO_EMAIL);
  await tabTo('Password');
  await keyboard.type(DEMO_PASSWORD);
  await keyboard.press('Enter');
  await waitForFocus('Home');

  await tabTo('New Project');
  await keyboard.press('Enter');
  await waitForFocus('Close');
  await tabTo('Project name');
  await keyboard.type('Skyforge');
  app.answerFolderDialogs(games);
  await tabTo('Browse…');
  await keyboard.press('Enter');
  await waitFor(async () => (await page.getByLabel('Location').inputValue()) === games, 'the location');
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
  await waitForFocus('Close');
  await tabTo('Delete local files');
  await keyboard.press('Enter');
  await waitForFocus('Home');
  expect(existsSync(join(games, 'Skyforge'))).toBe(false);
  await tabTo('New Project');
});

describe('to a member', () => {
  beforeAll(async () => {
    const { id } = await app.createProject();
    project = `/projects/${id}`;
  });

  it.each(screens)('shows $name ($path) in a way that everybody can use', expectScreen);

  it.each(dialogs)('opens $name on $path in a way that everybody can use', async ({ name, path, open }) => {
    await visit(path);
    await settle();
    await open?.();
    const dialog = app.page.getByRole('dialog', { name, exact: true });
    await dialog.waitFor();
    expect(await findFaults()).toEqual([]);
    await app.page.keyboard.press('Escape');
    await dialog.waitFor({ state: 'detached' });
  });
});
