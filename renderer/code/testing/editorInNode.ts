// The real source editor for unit tests: bundled into one file, without its style sheets, which Node.js can't load.
//
//   vi.mock('../editor/monaco', async () => (await import('../testing/editorInNode')).editorInNode());
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Monaco } from '../editor/loadEditor';

export function editorInNode(): Monaco {
  // jsdom lacks what the editor asks the browser for when it starts.
  window.matchMedia ??= () => ({ matches: false, addEventListener() {}, removeEventListener() {} }) as never;
  document.queryCommandSupported ??= () => false;
  globalThis.CSS ??= { escape: (text: string) => text } as typeof CSS;
  // Taken for another browser, jsdom would lack what the editor needs there.
  const userAgent = { value: `${navigator.userAgent} Chrome/141.0.0.0`, configurable: true };
  Object.defineProperty(navigator, 'userAgent', userAgent);
  // The editor draws its overview ruler without checking for a canvas context.
  const canvas = new Proxy({}, { get: () => () => ({ width: 0 }), set: () => true });
  HTMLCanvasElement.prototype.getContext = () => canvas as never;
  const require = createRequire(import.meta.url);
  const folder = mkdtempSync(join(tmpdir(), 'editor-in-node-'));
  try {
    const bundle = join(folder, 'editor.cjs');
    const source = join(import.meta.dirname, '../editor/monaco.ts');
    const options = ['--bundle', '--format=cjs', '--loader:.css=empty', '--loader:.ttf=empty', '--log-level=error'];
    // esbuild runs as a program: its module refuses to run beside jsdom.
    execFileSync(require.resolve('esbuild/bin/esbuild'), [source, `--outfile=${bundle}`, ...options]);
    return require(bundle);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
