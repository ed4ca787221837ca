import { describe, expect, it, vi } from 'vitest';
import { AppUpdateService, isNewerVersion } from './appUpdate';

describe('isNewerVersion', () => {
  it('orders versions as Semantic Versioning does', () => {
    const ascending = [
      '0.8.3',
      '0.8.10',
      '0.9.0-beta.1',
      '1.0.0-alpha',
      '1.0.0-alpha.1',
      '1.0.0-alpha.beta',
      '1.0.0-beta',
      '1.0.0-beta.2',
      '1.0.0-beta.11',
      '1.0.0-rc.1',
      '1.0.0',
      '1.0.9007199254740993',
      '1.0.9007199254740994',
      '1.0.10000000000000000000000',
    ];
    for (const [index, version] of ascending.entries()) {
      for (const [other, installed] of ascending.entries()) {
        expect([version, installed, isNewerVersion(version, installed)]).toEqual([version, installed, index > other]);
      }
    }
  });

  it.each(['0.8.3+build.7', 'v0.9.0', '0.08.9', ' 0.9.0', '0.9', '0.9.0-01', '0.9.0\n'])(
    'refuses %j over 0.8.3',
    (version) => {
      expect(isNewerVersion(version, '0.8.3')).toBe(false);
    },
  );
});

describe('AppUpdateService', () => {
  const build = {
    currentVersion: '0.9.0',
    downloadFilename: 'quorvel.exe',
    url: 'https://quorvel.example/quorvel.exe',
  };

  function setUp(catalog: unknown, options: { platform?: NodeJS.Platform; disabled?: boolean; status?: number } = {}) {
    const fetch = vi.fn(
      async (_url: string, _options: object) =>
        new Response(JSON.stringify(catalog), { status: options.status ?? 200 }),
    );
    const openExternal = vi.fn(async () => {});
    const service = new AppUpdateService({
      apiBaseUrl: 'https://quorvel.example/api/v1//',
      platform: options.platform ?? 'win32',
      installedVersion: '0.8.3',
      disabled: options.disabled ?? false,
      fetch,
      openExternal,
    });
    return { service, fetch, openExternal };
  }

  it('asks once, tells the page the version only, and opens the address itself', async () => {
    const { service, fetch, openExternal } = setUp({ windows: build, linux: 'ignored' });
    expect(await Promise.all([service.get(), service.get()])).toEqual([
      { currentVersion: '0.9.0' },
      { currentVersion: '0.9.0' },
    ]);
    await service.open();
    expect(openExternal).toHaveBeenCalledWith(build.url);
    expect(fetch).toHaveBeenCalledOnce();
    expect(fetch).toHaveBeenCalledWith(
      'https://quorvel.example/api/v1/app-distributions',
      expect.objectContaining({ credentials: 'omit' }),
    );
  });

  it.each([
    ['the installed version', { windows: { ...build, currentVersion: '0.8.3' } }, {}],
    ['no build for this system', { windows: null, macos: build }, {}],
    [
      'an unsafe address, even of another system',
      { windows: build, macos: { ...build, url: 'http://a.example/' } },
      {},
    ],
    ['an address with a password', { windows: { ...build, url: 'https://a:b@c.example/' } }, {}],
    ['an endless version', { windows: { ...build, currentVersion: `0.9.0-${'a'.repeat(251)}` } }, {}],
    ['an error', { windows: build }, { status: 500 }],
    ['something else', 'hello', {}],
  ])('finds no update in %s, and does not ask again', async (_, catalog, options) => {
    const { service, fetch, openExternal } = setUp(catalog, options);
    expect(await service.get()).toBeNull();
    await service.open();
    expect(openExternal).not.toHaveBeenCalled();
    expect(fetch).toHaveBeenCalledOnce();
  });

  it('sends nothing on Linux or in a self-check', async () => {
    for (const options of [{ platform: 'linux' as const }, { disabled: true }]) {
      const { service, fetch } = setUp({ windows: build }, options);
      expect(await service.get()).toBeNull();
      expect(fetch).not.toHaveBeenCalled();
    }
  });
});
