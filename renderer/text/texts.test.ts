/*
 * Checks which texts are loaded and shown when rooms open and languages switch at overlapping
 * times. The mocked loaders leave their requests pending in `waiting` until `arrive` answers them,
 * so a test sets the order of arrival. Each test starts with fresh modules and with English loaded
 * for `application`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { UiLanguage } from './language';
import type { TextRoom } from './rooms';

/** Texts that come when the test says so; asked for once each. */
const waiting = new Map<string, () => void>();

async function startPage() {
  // Loaded texts, open rooms and the switch counter are module variables and would otherwise carry
  // over between tests.
  vi.resetModules();
  waiting.clear();
  const load = (room: string, language: string) => () =>
    new Promise((resolve) => {
      const texts = { keyed: { [room]: { hello: `${room} in ${language}` } }, ui: {}, source: {} };
      waiting.set(`${room} ${language}`, () => resolve({ default: texts }));
    });
  const inLanguages = (room: string) =>
    Object.fromEntries(['en', 'ko', 'fr-FR'].map((language) => [language, load(room, language)]));
  // Must come before the imports below, which then load the modules with these loaders.
  vi.doMock('./compile/textLoaders', () => ({
    textLoaders: { application: inLanguages('application'), sprite: inLanguages('sprite') },
  }));
  const { loadTexts } = await import('./texts');
  const { switchUiLanguage } = await import('./runtime');
  const { getCurrentLanguage } = await import('./language');
  const { translateLabel } = await import('./labels');
  return { loadTexts, switchUiLanguage, getCurrentLanguage, translateLabel };
}

async function arrive(room: TextRoom, language: UiLanguage): Promise<void> {
  const key = `${room} ${language}`;
  // The request may be made only some promise steps later.
  await vi.waitFor(() => expect([...waiting.keys()]).toContain(key));
  waiting.get(key)?.();
  waiting.delete(key);
}

let page: Awaited<ReturnType<typeof startPage>>;
beforeEach(async () => {
  page = await startPage();
  // Awaiting this before `arrive` would hang.
  const started = page.switchUiLanguage('en');
  await arrive('application', 'en');
  await started;
});

it('loads a room when it opens, in the language of the page, and with it every later language', async () => {
  expect([...waiting.keys()]).toEqual([]);
  const opened = page.loadTexts('sprite');
  await arrive('sprite', 'en');
  await opened;
  expect(page.translateLabel('sprite.hello')).toBe('sprite in en');

  const switched = page.switchUiLanguage('ko');
  await arrive('application', 'ko');
  expect(page.getCurrentLanguage()).toBe('en');
  await arrive('sprite', 'ko');
  await switched;
  expect(page.translateLabel('sprite.hello')).toBe('sprite in ko');
});

it('shows a room that opens during a switch in the new language', async () => {
  const switched = page.switchUiLanguage('ko');
  // Asks for English, still the current language. The switch sees the open rooms grow from 1 to 2
  // and makes a second round for Korean.
  const opened = page.loadTexts('sprite');
  await arrive('application', 'ko');
  await arrive('sprite', 'ko');
  await switched;
  await arrive('sprite', 'en');
  await opened;
  expect(page.translateLabel('sprite.hello')).toBe('sprite in ko');
});

it('keeps the language that was chosen last, whichever texts come first', async () => {
  const first = page.switchUiLanguage('ko');
  const second = page.switchUiLanguage('fr-FR');
  await arrive('application', 'fr-FR');
  await second;
  // This switch has number 2, the counter is at 3, so it ends without setting its language.
  await arrive('application', 'ko');
  await first;
  expect(page.getCurrentLanguage()).toBe('fr-FR');
});
