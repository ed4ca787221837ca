import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';
import { Application, waitFor } from './application';

declare global {
  interface Window {
    firstFrame?: { language: string; text: string };
  }
}

let app: Application | undefined;
afterEach(async () => {
  await app?.close();
  app = undefined;
});

const shownIn = (page: Page, language: string) =>
  page.locator(`html[lang="${language}"]`).waitFor({ state: 'attached' });
const storedChoice = (page: Page) => page.evaluate(() => localStorage.getItem('quorvel_app_prefs_v1'));

async function chooseLanguage(page: Page, name: string): Promise<void> {
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name }).click();
}

/** Reloads the page and answers what it showed as soon as it showed anything. */
async function firstFrame(page: Page): Promise<Window['firstFrame']> {
  await page.addInitScript(() => {
    new MutationObserver((_, observer) => {
      const root = document.getElementById('root');
      if (!root?.textContent) return;
      observer.disconnect();
      window.firstFrame = { language: document.documentElement.lang, text: root.textContent };
    }).observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  return (await page.waitForFunction(() => window.firstFrame)).jsonValue();
}

it.skipIf(lacks.languageByEnvironment)(
  'speaks the system’s language from the first frame on, and asks the service for it',
  async () => {
    app = await Application.launch({ env: { LANG: 'fr_CA.UTF-8' } });
    const { page, control } = app;
    expect(await firstFrame(page)).toEqual({ language: 'fr-CA', text: expect.stringContaining('Accueil') });

    await page.getByRole('button', { name: 'Annonces' }).click();
    await control.waitForRequests('/notices');
    // The browser itself fetches pictures.
    const requests = (await control.requests()).filter(
      ({ path }) => path !== '/locales' && !path.startsWith('/files/'),
    );
    expect(new Set(requests.map(({ headers }) => headers['accept-language']))).toEqual(new Set(['fr-CA']));
  },
);

it('follows the account while there is one, and the device otherwise', async () => {
  app = await Application.launch();
  const { page, control } = app;
  const signIn = async () => {
    await page.locator('input[type=email]').fill(DEMO_EMAIL);
    await page.locator('input[type=password]').fill(DEMO_PASSWORD);
    await page.keyboard.press('Enter');
  };

  await page.getByRole('button', { name: 'Settings' }).click();
  await chooseLanguage(page, 'Français (France)');
  await page.getByRole('heading', { name: 'Paramètres' }).waitFor();
  expect(await control.requests('/members/locale')).toEqual([]);

  await control.change({ accounts: [{ email: DEMO_EMAIL, preferredLocale: 'ko-KR' }] });
  await page.getByRole('button', { name: 'Se connecter' }).click();
  await signIn();
  await shownIn(page, 'ko');
  await page.getByRole('button', { name: 'Mina Park' }).click();
  await page.getByRole('button', { name: '로그아웃' }).click();
  await shownIn(page, 'fr-FR');

  await control.change({ accounts: [{ email: DEMO_EMAIL, preferredLocale: 'de-DE' }] });
  await signIn();
  await shownIn(page, 'en');
  expect(await storedChoice(page)).toBe('{"language":"fr-FR","languageSource":"manual"}');
});

it('switches once the account has taken the language, and stays where it was when it refuses', async () => {
  app = await Application.launch();
  const { page, control } = app;
  const locales = ['en-US', 'ko-KR', 'fr', 'fr-CA'].map((code, sortOrder) => ({
    code,
    displayName: code,
    isActive: true,
    isDefault: false,
    sortOrder,
  }));
  await control.change({ locales });
  await app.signIn();
  await page.reload();
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('combobox').click();
  await page.getByRole('option').first().waitFor();
  expect(await page.getByRole('option').allTextContents()).toEqual(['en-US', 'ko-KR', 'fr-CA']);

  await control.answer({ method: 'PATCH', path: '/members/locale', hold: true });
  await page.getByRole('option', { name: 'ko-KR' }).click();
  const [change] = await control.waitForRequests('PATCH /members/locale');
  expect(change?.body).toBe('{"preferredLocale":"ko-KR"}');
  await page.getByRole('heading', { name: 'Settings' }).waitFor();
  await control.release();
  await page.getByRole('heading', { name: '설정' }).waitFor();
  const korean = '{"language":"ko","languageSource":"manual"}';
  await waitFor(async () => (await storedChoice(page)) === korean, 'the stored choice');

  await control.answer({ method: 'PATCH', path: '/members/locale', status: 500 });
  await chooseLanguage(page, 'fr-CA');
  await page.getByRole('alert').getByText('언어를 변경하지 못했습니다.').waitFor();
  await shownIn(page, 'ko');
  expect(await storedChoice(page)).toBe(korean);

  // The list of the service's own codes can't be asked for in one of them.
  const asked = async () => (await control.requests('/locales')).map(({ headers }) => headers['accept-language']);
  await page.reload();
  await waitFor(async () => (await asked()).includes('ko'), 'the list of languages');
  expect(await asked()).not.toContain('ko-KR');
});

it('shows the name of a project as it was typed in every sentence', async () => {
  app = await Application.launch();
  const { page, control, folder } = app;
  const name = '<strong>x</strong> $&';
  await control.change({ accounts: [{ email: DEMO_EMAIL, projects: [{ id: 7, name }] }] });
  await app.signIn();
  await page.reload();
  const dialog = page.getByRole('dialog');
  const cancel = () => dialog.getByRole('button', { name: 'Cancel' }).click();

  await page.getByRole('button', { name: 'Projects', exact: true }).click();
  await page.getByRole('button', { name: `Import cloud project ${name}`, exact: true }).waitFor();
  await page.getByRole('button', { name: 'Delete server project' }).click();
  await dialog.getByText(`Delete ${name} from the server?`).waitFor();
  await cancel();

  mkdirSync(join(folder, 'games'));
  app.answerFolderDialogs(join(folder, 'games'));
  await page.getByRole('button', { name: 'New Project' }).first().click();
  await dialog.getByRole('textbox', { name: 'Project name' }).fill(name);
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await page.waitForURL(/\/projects\/[^/?]+/);
  const { origin, pathname } = new URL(page.url());
  await page.goto(`${origin}${pathname}/settings`);
  await page.getByRole('button', { name: 'Disconnect local project' }).click();
  await dialog.getByText(`Remove ${name} from this app`).waitFor();
  await cancel();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  expect(await dialog.locator('strong').textContent()).toBe(name);
});
