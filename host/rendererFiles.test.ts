/*
 * Registers the renderer protocol on a stub session and calls the captured handler directly,
 * without a browser. One folder on disk serves two handlers, packaged and development, which
 * differ in their content security policy. The tests check which file an address leads to, which
 * addresses are refused, and the exact policies.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { registerRendererProtocol } from './rendererFiles';
import type { PartitionSession, ServedRequest } from './shell/shell';

type Answer = Parameters<PartitionSession['serve']>[0];

let folder: string;
let answers: { development: Answer; packaged: Answer };

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-dist-'));
  const root = join(folder, 'dist');
  mkdirSync(join(root, 'assets'), { recursive: true });
  // Lies beside the root, not below it, so only an address that escapes `dist` could reach it.
  writeFileSync(join(folder, 'secret.js'), 'secret');
  // Each file contains its own name, so the text of an answer tells which file was read.
  for (const name of ['index.html', 'settings.js', 'sound-sandbox.html', 'assets/app.js', 'assets/logo.PNG']) {
    writeFileSync(join(root, name), name);
  }
  const serve = (packaged: boolean): Answer => {
    let answer: Answer | undefined;
    registerRendererProtocol({ serve: (given) => (answer = given) }, root, {
      packaged,
      pageOrigin: 'https://page.internal',
      generated: new Map([['settings.js', 'generated']]),
    });
    // Set by now, because `registerRendererProtocol` calls `serve` before it returns.
    return answer!;
  };
  answers = { development: serve(false), packaged: serve(true) };
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * `request` is spread last, so a `url` in it replaces the one built from `path`. Fields that the
 * reply lacks become undefined, which `toEqual` ignores: a refusal equals `{ status: 403 }`.
 */
const get = async (path: string, request: Partial<ServedRequest> = {}) => {
  const { status, headers, body } = await answers.packaged({ url: `quorvel://app${path}`, method: 'GET', ...request });
  return { status, type: headers['Content-Type'], text: body && Buffer.from(body).toString() };
};

describe('the files of the page', () => {
  // Only the path decides about the extension: `/projects/7` has none and gets index.html,
  // whatever dots follow in query and fragment. The type lookup is case-sensitive, so `.PNG` falls
  // back to the general type. The generated text wins over settings.js on disk.
  it.each([
    ['/', 'index.html', 'text/html'],
    ['/projects/7?tab=assets.x#y.z', 'index.html', 'text/html'],
    ['/assets/app.js', 'assets/app.js', 'text/javascript'],
    ['/assets/logo.PNG', 'assets/logo.PNG', 'application/octet-stream'],
    ['/settings.js', 'generated', 'text/javascript'],
  ])('answers %s with %s', async (path, text, type) => {
    expect(await get(path)).toEqual({ status: 200, type, text });
  });

  // An encoded slash passes the URL parser as part of a name and becomes a separator only when
  // decoded: `/..%2fsecret.js` resolves to `../secret.js` relative to the root, hence 403.
  // `%E0%A4%A` is malformed and can't be decoded at all. `/projects/v1.2` has the extension `.2`,
  // so it counts as a file, not a route, and is missing.
  it.each([
    ['/..%2fsecret.js', 403],
    ['/assets/..%2f..%2fsecret.js', 403],
    ['/assets%5capp.js', 403],
    ['/a%00.js', 403],
    ['/%E0%A4%A', 403],
    ['/assets/none.js', 404],
    ['/projects/v1.2', 404],
  ])('refuses %s with %i', async (path, status) => {
    expect(await get(path)).toEqual({ status });
  });

  it('answers GET and HEAD on its own host only', async () => {
    expect(await get('/', { method: 'HEAD' })).toEqual({ status: 200, type: 'text/html' });
    expect(await get('/', { method: 'POST' })).toEqual({ status: 403 });
    expect(await get('/', { url: 'quorvel://elsewhere/' })).toEqual({ status: 403 });
  });
});

describe('the content security policy', () => {
  const policyOf = async (answer: Answer, path: string) =>
    (await answer({ url: `quorvel://app/${path}`, method: 'GET' })).headers['Content-Security-Policy'];

  it('opens plain HTTP on loopback for pictures and media in a source checkout only', async () => {
    expect(await policyOf(answers.packaged, '')).toBe(
      "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; style-src 'self' 'unsafe-inline'; worker-src 'self' blob:; img-src 'self' data: blob: https:; media-src 'self' blob: data: https:; font-src 'self' data:; connect-src 'self' blob: data: https: http://localhost:* http://127.0.0.1:* ws://localhost:* ws://127.0.0.1:*; frame-src 'self' blob: data: https:; object-src 'none'; base-uri 'none'",
    );
    const development = await policyOf(answers.development, '');
    // The closing semicolon shows that nothing follows the loopback source in this directive.
    expect(development).toContain("img-src 'self' data: blob: https: http://127.0.0.1:*;");
    expect(development).toContain("media-src 'self' blob: data: https: http://127.0.0.1:*;");
  });

  it('locks generated sound code into its own page', async () => {
    expect(await policyOf(answers.packaged, 'sound-sandbox.html')).toBe(
      "sandbox allow-scripts; default-src 'none'; script-src https://page.internal blob: 'unsafe-eval'",
    );
  });
});
