/*
 * Builds a small package in a temporary folder, lists its files in files.json and then damages it
 * step by step. After each step the check must complain or pass according to the state on disk.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { packageFiles } from '../../scripts/packageFiles.mjs';
import { checkPackage } from './checkPackage';
import type { SelfCheck } from './selfCheck';

it('finds what a package has lost, what is only half there and what is foreign', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-package-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const write = (file: string, text: string) => {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), text);
  };
  const check = () => checkPackage({ shell: { appDir: folder } } as SelfCheck);
  const config = JSON.stringify({ apiBaseUrl: 'https://quorvel.example/external-api' });
  write('resources/product-config.json', '{}');
  write('dist/assets/index.js', 'start()');
  write('host/main.js', 'open()');
  // Listed while the config is still `{}`. The real config written later differs from the list and
  // must pass all the same.
  write('files.json', JSON.stringify(await packageFiles(folder)));

  // Twenty characters end inside the address, so this is no longer JSON.
  write('resources/product-config.json', config.slice(0, 20));
  await expect(check()).rejects.toThrow(/no usable product-config\.json: .*product-config\.json is damaged/);
  write('resources/product-config.json', config);
  write('resources/godot/godot', 'a runtime of the deployment');
  await check();
  // A listed file with other content; the next is an unlisted one outside `resources`. Listed
  // files are reported first.
  write('host/main.js', 'op');
  write('dist/foreign.js', 'steal()');
  await expect(check()).rejects.toThrow('foreign: host/main.js, dist/foreign.js');
});
