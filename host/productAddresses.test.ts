import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { resolveProductAddresses } from './productAddresses';

let folder: string;
let configFile: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-config-'));
  configFile = join(folder, 'product-config.json');
  writeFileSync(
    configFile,
    JSON.stringify({ webUrl: 'https://web.example/', apiBaseUrl: 'https://api.example/api/v1' }),
  );
});
afterAll(() => rmSync(folder, { recursive: true }));

const loopback = { QUORVEL_WEB_URL: 'http://127.0.0.1:4000/shop', QUORVEL_RENDERER_URL: 'http://localhost:5173' };

it('takes a packaged build’s addresses from its configuration and ignores the development server', () => {
  const env = { QUORVEL_RENDERER_URL: 'http://localhost:5173' };
  expect(resolveProductAddresses({ packaged: true, selfCheck: false, configFile, env })).toEqual({
    webUrl: 'https://web.example/',
    apiBaseUrl: 'https://api.example/api/v1',
    productUrl: 'quorvel://app/',
  });
});

it('puts the API below the web address in a source checkout and in a self-check', () => {
  expect(resolveProductAddresses({ packaged: false, selfCheck: false, configFile, env: loopback })).toEqual({
    webUrl: 'http://127.0.0.1:4000/shop',
    apiBaseUrl: 'http://127.0.0.1:4000/external-api',
    productUrl: 'http://localhost:5173/',
  });
  const selfCheck = resolveProductAddresses({ packaged: true, selfCheck: true, configFile, env: loopback });
  expect(selfCheck).toMatchObject({
    apiBaseUrl: 'http://127.0.0.1:4000/external-api',
    productUrl: 'quorvel://app/',
  });
});

it('stops a packaged build with an unsafe web address or without an API address', () => {
  const packaged = { packaged: true, selfCheck: false, configFile };
  expect(() => resolveProductAddresses({ ...packaged, env: loopback })).toThrow('must use HTTPS');
  expect(() => resolveProductAddresses({ ...packaged, configFile: join(folder, 'none.json'), env: {} })).toThrow(
    'Invalid URL',
  );
});
