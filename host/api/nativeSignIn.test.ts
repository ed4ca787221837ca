/*
 * Plays both sides of a browser sign-in: the page, which starts, waits and cancels through `ops`,
 * and the browser, which visits the loopback port with a code. `start` hands out a function bound
 * to the port of its own attempt, so a test can still visit an older attempt after a new one has
 * begun. The time limits run on faked timeouts, which `afterEach` puts back.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { PageSender } from '../shell/shell';
import { NativeAuthCallbackManager } from './nativeSignIn';

const page = {} as PageSender;

function setUp(systemLocale = 'en-US') {
  const { ops } = new NativeAuthCallbackManager({ locale: () => systemLocale });
  return {
    start: async (locale?: string) => {
      const { port } = await ops.startNativeCallback({ locale }, page);
      return (path: string, method = 'GET') => fetch(`http://127.0.0.1:${port}${path}`, { method });
    },
    wait: async () => ops.waitNativeCallback({}, page),
    cancel: () => ops.cancelNativeCallback({}, page),
  };
}

afterEach(() => {
  vi.useRealTimers();
});

describe('NativeAuthCallbackManager', () => {
  it('waits for the first code and shows a page in the chosen language', async () => {
    const { start, wait, cancel } = setUp();
    const visit = await start('ko-KR');
    // Waits before the first visit, so `code` would show it if one of the three visits without a
    // usable code settled the result.
    const code = wait();

    expect((await visit('/callback?code=a', 'POST')).status).toBe(404);
    expect(await (await visit('/other?code=a')).text()).toBe('');
    const missing = await visit('/callback?code=');
    expect(await missing.text()).toMatch(/lang="ko"[\s\S]*<h1>로그인 코드 없음<\/h1>/);

    const page = await visit('/callback?code=first');
    expect(page.status).toBe(200);
    expect(page.headers.get('content-type')).toBe('text/html; charset=utf-8');
    expect(page.headers.get('cache-control')).toBe('no-store');
    expect(page.headers.get('referrer-policy')).toBe('no-referrer');
    expect(await page.text()).toContain('<h1>로그인 완료</h1>');
    // A later code gets the same page but doesn't replace the first.
    expect(await (await visit('/callback?code=second')).text()).toContain('로그인 완료');
    expect(await code).toEqual({ code: 'first' });
    expect(await wait()).toEqual({ code: 'first' });
    cancel();
    expect(await wait()).toEqual({ code: null });
  });

  // An unsupported choice falls back to English, not to the system's language: `de` on a `ko-KR`
  // system gives `en`. Without a choice, the system's `fr_CA` gives `fr-CA`.
  it.each([
    ['fr_CA', undefined, 'fr-CA', 'Code manquant'],
    ['ko-KR', 'de', 'en', 'Missing code'],
  ])('speaks the system language %s unless the page names %s', async (system, locale, lang, title) => {
    const { start, cancel } = setUp(system);
    const text = await (await (await start(locale))('/callback')).text();
    expect(text).toContain(`lang="${lang}"`);
    expect(text).toContain(`<title>${title}</title>`);
    cancel();
  });

  it('stops listening half a second after the code', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const { start } = setUp();
    const visit = await start();
    await (await visit('/callback?code=a')).text();
    vi.advanceTimersByTime(499);
    expect((await visit('/callback?code=b')).status).toBe(200);
    // Ends 999 ms after the first code and 500 ms after the second.
    vi.advanceTimersByTime(500);
    await expect(visit('/callback')).rejects.toThrow();
  });

  it('gives up after five minutes, for everybody who waits', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const { start, wait } = setUp();
    const visit = await start();
    const early = wait();
    vi.advanceTimersByTime(200_000);
    const late = wait();
    // 200 and then 100 seconds make five minutes since the start; the later wait gets no five
    // minutes of its own.
    vi.advanceTimersByTime(100_000);
    expect(await Promise.all([early, late])).toEqual([{ code: null }, { code: null }]);
    await expect(visit('/callback')).rejects.toThrow();
  });

  it('lets a new start end the one before, also while that one is still starting', async () => {
    const { start, wait, cancel } = setUp();
    // Not awaited, so the second `start` comes while this one has no port yet.
    const overtaken = start();
    const visit = await start();
    await expect(overtaken).rejects.toThrow('Native sign-in attempt was cancelled.');
    // Belongs to the second attempt, which the third start ends with `null` instead of leaving the
    // wait pending.
    const waiting = wait();
    const next = await start();
    expect(await waiting).toEqual({ code: null });
    await expect(visit('/callback')).rejects.toThrow();
    expect((await next('/callback')).status).toBe(200);
    cancel();
  });
});
