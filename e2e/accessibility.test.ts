import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults, RunOptions } from 'axe-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { Application, waitFor } from './application';

let app: Application;
let project: string;

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();

const visit = (path: string) => app.visit(path.replace('PROJECT', project));

/** Rules that say nothing about this application, with the reason. */
const LEFT_OUT: Record<string, string> = {
  'label-content-name-mismatch': 'a card is named after what it opens, not after everything that is written on it',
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

/** What axe-core finds on the page as it is now. */
async function findFaults(): Promise<string[]> {
  const { page } = app;
  await page.evaluate(readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8'));
  const rules = Object.fromEntries(Object.keys(LEFT_OUT).map((rule) => [rule, { enabled: false }]));
  const { violations } = await page.evaluate(
    (options) => (window as unknown as { axe: { run(options: RunOptions): Promise<AxeResults> } }).axe.run(options),
    { rules, resultTypes: ['violations'] } satisfies RunOptions,
  );
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 120)}`));
}

async function settle(): Promise<void> {
  await waitFor(
    () => app.page.evaluate(() => !document.querySelector('[aria-busy="true"]') && document.querySelector('main h1')),
    'the screen',
  );
}

async function expectScreen({ name, path }: Screen): Promise<void> {
  await visit(path);
  await settle();
  const { page } = app;
  expect(await page.title()).toBe(name === 'QUORVEL' ? name : `${name} – QUORVEL`);
  expect(await page.getByRole('main', { name, exact: true }).getByRole('heading', { level: 1 }).count()).toBe(1);
  expect(await findFaults()).toEqual([]);
}

describe('to somebody without an account', () => {
  it.each(signedOutScreens)('shows $name ($path) in a way that everybody can use', expectScreen);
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
