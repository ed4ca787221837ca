import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { checkPackage } from './checkPackage';
import type { SelfCheck } from './selfCheck';

it('finds a part or a configuration that a package lacks', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-package-'));
  const config = join(folder, 'product-config.json');
  const dist = join(folder, 'dist');
  mkdirSync(join(dist, 'assets'), { recursive: true });
  const check = () => checkPackage({ shell: { resourcesDir: folder, appDir: folder } } as SelfCheck);
  writeFileSync(config, JSON.stringify({ apiBaseUrl: 'https://quorvel.example/external-api' }));
  writeFileSync(join(dist, 'index.html'), '<script src="/assets/index-a1B2c3D4.js"></script>');
  writeFileSync(join(dist, 'assets/index-a1B2c3D4.js'), 'load("./text-Zz_90-1a.woff2")');
  await expect(check()).rejects.toThrow('lacks parts of its page: text-Zz_90-1a.woff2');
  writeFileSync(join(dist, 'assets/text-Zz_90-1a.woff2'), '');
  await check();
  rmSync(config);
  await expect(check()).rejects.toThrow('no usable product-config.json');
  rmSync(folder, { recursive: true });
});
