// Serves the page from the application's own files on the app scheme, each answer under a content security policy.
import { readFile } from 'node:fs/promises';
import { extname, isAbsolute, join, relative, resolve } from 'node:path';
import type { PartitionSession, ServedReply } from './shell/shell';
import { hasCredentials } from './urlPolicy';

export const RENDERER_ORIGIN = 'quorvel://app';

const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['.html', 'text/html'],
  ['.js', 'text/javascript'],
  ['.css', 'text/css'],
  ['.json', 'application/json'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.gif', 'image/gif'],
  ['.woff2', 'font/woff2'],
  ['.ttf', 'font/ttf'],
  ['.wasm', 'application/wasm'],
  ['.mp3', 'audio/mpeg'],
  ['.mp4', 'video/mp4'],
]);

/** The one page in which generated sound code runs: cut off from the application, its storage and the network. */
const SOUND_SANDBOX_PAGE = 'sound-sandbox.html';

interface RendererFilesOptions {
  packaged: boolean;
  /** The origin under which the browser knows the page. */
  pageOrigin: string;
  /** Files that the host writes itself, by their path below the root. */
  generated?: ReadonlyMap<string, string>;
}

/** The file that an app-scheme address names under `root`; null when the address is refused. */
function rendererFile(root: string, address: string): string | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  if (url.protocol !== 'quorvel:' || url.host !== 'app' || hasCredentials(url)) return null;
  const path = decodePath(url.pathname);
  if (path === null || /[\\\0]/.test(path)) return null;
  const file = resolve(root, `.${path}`);
  const below = relative(root, file);
  if (below.startsWith('..') || isAbsolute(below)) return null;
  // Addresses without an extension are the page's own routes.
  return extname(below) === '' ? join(root, 'index.html') : file;
}

function decodePath(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

export function registerRendererProtocol(
  session: Pick<PartitionSession, 'serve'>,
  root: string,
  { packaged, pageOrigin, generated }: RendererFilesOptions,
): void {
  const pagePolicy = contentSecurityPolicy(packaged);
  const sandboxPolicy = `sandbox allow-scripts; default-src 'none'; script-src ${pageOrigin} blob: 'unsafe-eval'`;

  session.serve(async ({ url, method }): Promise<ServedReply> => {
    const file = rendererFile(root, url);
    if (file === null || (method !== 'GET' && method !== 'HEAD')) return { status: 403, headers: {} };
    const name = relative(root, file);
    const text = generated?.get(name);
    const body = text === undefined ? await readFile(file).catch(() => null) : Buffer.from(text);
    if (body === null) return { status: 404, headers: {} };
    const headers = {
      'Content-Type': MIME_TYPES.get(extname(file)) ?? 'application/octet-stream',
      'X-Content-Type-Options': 'nosniff',
      'Content-Security-Policy': name === SOUND_SANDBOX_PAGE ? sandboxPolicy : pagePolicy,
    };
    return method === 'HEAD' ? { status: 200, headers } : { status: 200, headers, body };
  });
}

function contentSecurityPolicy(packaged: boolean): string {
  // The stand-in service of a source checkout hands out its result files over plain HTTP.
  const results = packaged ? 'https:' : 'https: http://127.0.0.1:*';
  return [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    "worker-src 'self' blob:",
    `img-src 'self' data: blob: ${results}`,
    `media-src 'self' blob: data: ${results}`,
    "font-src 'self' data:",
    "connect-src 'self' blob: data: https: http://localhost:* http://127.0.0.1:* ws://localhost:* ws://127.0.0.1:*",
    "frame-src 'self' blob: data: https:",
    "object-src 'none'",
    "base-uri 'none'",
  ].join('; ');
}
