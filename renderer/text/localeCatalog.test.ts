import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  createLocaleCatalogClient,
  fetchLocaleLoader,
  hostLocaleLoader,
  localeOptionsFromCatalog,
  localesInStorage,
  parseLocaleCatalog,
  resolveLocaleCode,
} from './localeCatalog';

const item = (code: string, sortOrder: number | null = null, isActive = true) => ({
  code,
  displayName: `Name of ${code}`,
  isActive,
  isDefault: false,
  sortOrder,
});
const body = (...codes: string[]) => ({ items: codes.map((code) => item(code)) });

it('keeps the active locales in their order and refuses a reply with a bad entry', () => {
  const items = [item('ko-KR'), item('en-US', 2), item('ja', 0, false), item('fr-CA', 1), item('en-GB')];
  expect(parseLocaleCatalog({ items }).map(({ code }) => code)).toEqual(['fr-CA', 'en-US', 'ko-KR', 'en-GB']);

  const { sortOrder: _, ...withoutOrder } = item('ko-KR');
  for (const bad of [withoutOrder, item('ko_KR'), null]) {
    expect(() => parseLocaleCatalog({ items: [item('en-US'), bad] })).toThrow('Invalid locale catalog');
  }
});

it.each([
  ['ko', ['en-US', 'ko-KR', 'fr-FR', 'fr-CA'], 'ko-KR'],
  ['en', ['ko-KR', 'EN-us'], 'EN-us'],
  ['en', ['en-GB', 'ko'], 'en-GB'],
  ['ko', ['en-GB', 'ko'], 'ko'],
  ['ko', ['en-US'], 'ko-KR'],
  ['fr-CA', ['fr-FR'], 'fr-CA'],
  ['fr-FR', ['fr-fr'], 'fr-fr'],
  ['en', [], 'en-US'],
  ['constructor', [], 'constructor'],
])('resolves %s among %j to %s', (language, codes, code) => {
  const items = codes.map((known) => item(known));
  expect(resolveLocaleCode(language, items)).toBe(code);
});

it('offers each language once, and French only by its exact region', () => {
  const offered = (...codes: string[]) => localeOptionsFromCatalog(body(...codes).items).map(({ value }) => value);
  expect(offered('en-US', 'ko-KR', 'ko', 'fr', 'fr-ca')).toEqual(['en', 'ko', 'fr-CA']);
  expect(offered('fr_CA', 'fr-BE', 'ja')).toEqual([]);
});

describe('client', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('shares one load for a minute', async () => {
    const load = vi.fn(async () => body('ko-KR'));
    const client = createLocaleCatalogClient(load);
    expect(await Promise.all([client.resolve('ko'), client.resolve('en')])).toEqual(['ko-KR', 'en-US']);
    vi.advanceTimersByTime(59_999);
    await client.list();
    expect(load).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(1);
    await client.list();
    expect(load).toHaveBeenCalledTimes(2);
  });

  it('answers from what it has while the service fails, and asks again after five seconds', async () => {
    const load = vi.fn<() => Promise<unknown>>().mockRejectedValueOnce(new Error('down'));
    const client = createLocaleCatalogClient(load);
    expect(await client.resolve('ko')).toBe('ko');
    await expect(client.list()).rejects.toThrow('Locale catalog unavailable');
    expect(load).toHaveBeenCalledTimes(1);

    vi.advanceTimersByTime(5_000);
    load.mockResolvedValueOnce(body('ko-KP'));
    expect(await client.resolve('ko')).toBe('ko-KP');

    vi.advanceTimersByTime(60_000);
    load.mockRejectedValueOnce(new Error('down'));
    expect(await client.resolve('ko')).toBe('ko-KP');
  });

  it('holds requests up for the very first list only', async () => {
    const answers: ((body: unknown) => void)[] = [];
    const load = () => new Promise<unknown>((resolve) => answers.push(resolve));
    const kept = localesInStorage('test_locales');
    const client = createLocaleCatalogClient(load, kept);
    const first = client.resolve('ko');
    await vi.advanceTimersByTimeAsync(4_999);
    expect(await Promise.race([first, 'waiting'])).toBe('waiting');
    answers[0]?.(body('ko-KP'));
    expect(await first).toBe('ko-KP');

    vi.advanceTimersByTime(60_000);
    expect(await client.resolve('ko')).toBe('ko-KP');
    answers[1]?.(body('ko-KR'));
    await client.list();
    expect(await client.resolve('ko')).toBe('ko-KR');

    const nextStart = createLocaleCatalogClient(load, kept);
    expect(await nextStart.resolve('ko')).toBe('ko-KR');
    expect(answers).toHaveLength(3);
    localStorage.clear();
  });

  it('ends the wait of the caller that aborts, and of no other', async () => {
    let answer: (body: unknown) => void = () => {};
    const client = createLocaleCatalogClient(() => new Promise((resolve) => (answer = resolve)));
    const controller = new AbortController();
    const aborted = client.resolve('ko', controller.signal);
    const waiting = client.resolve('ko', new AbortController().signal);
    controller.abort(new Error('cancelled'));
    await expect(aborted).rejects.toThrow('cancelled');
    await expect(client.resolve('ko', controller.signal)).rejects.toThrow('cancelled');
    answer(body('ko-KR'));
    expect(await waiting).toBe('ko-KR');
  });
});

describe('loaders', () => {
  afterEach(() => vi.unstubAllGlobals());

  it('asks through the host without a language of its own', async () => {
    const reply = { status: 200, statusText: 'OK', bodyText: '{"items":[]}' };
    const request = vi.fn(async () => reply);
    expect(await hostLocaleLoader(request)()).toEqual({ items: [] });
    expect(request).toHaveBeenCalledWith({
      method: 'GET',
      path: '/locales',
      timeoutMs: 5_000,
      requestId: expect.any(String),
    });
    await expect(hostLocaleLoader(async () => ({ ...reply, status: 204 }))()).rejects.toThrow(
      'Locale catalog unavailable',
    );
  });

  it('asks with fetch where there is no host', async () => {
    const fetch = vi.fn(async () => Response.json({ items: [] }));
    vi.stubGlobal('fetch', fetch);
    expect(await fetchLocaleLoader('https://api.test/api/v1/')()).toEqual({ items: [] });
    expect(fetch).toHaveBeenCalledWith(
      'https://api.test/api/v1/locales',
      expect.objectContaining({ credentials: 'omit' }),
    );
    fetch.mockResolvedValueOnce(new Response(null, { status: 500 }));
    await expect(fetchLocaleLoader('https://api.test')()).rejects.toThrow('Locale catalog unavailable');
  });
});
