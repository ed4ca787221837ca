// Files, some of them drawn on request. The same address always gives the same bytes.
//
//   /files/results/<id>/<name>                    what a generation has made
//   /files/uploads/<id>                           what somebody has uploaded
//   /files/pictures/<name>.jpg                    a painted picture
//   /files/plugins/<plugin key>/icon.svg, banner.webp
import { readFileSync } from 'node:fs';
import { type Context, Hono } from 'hono';
import { pluginIcon } from './drawing/pluginArt';
import { pluginBanner } from './drawing/pluginBanners';
import { artFile, pieces } from './generation/art';
import type { ResultFiles } from './generation/resultFiles';
import { refuse, type ServiceEnv } from './http';
import { pluginCatalog } from './pluginCatalog';
import type { ServiceState } from './state';

export function filesRoutes(state: ServiceState, results: ResultFiles): Hono<ServiceEnv> {
  const files = new Hono<ServiceEnv>();

  files.use(async (c, next) => {
    await next();
    if (state.manner.filesForPages === 'readable') c.header('access-control-allow-origin', '*');
  });

  files.get('/pictures/:name', (c) => {
    const wanted = `pictures/${c.req.param('name')}`;
    const picture = pieces('picture').find((piece) => piece.file === wanted) ?? refuse(404, 'There is no such file.');
    return file(c, 'image/jpeg', readFileSync(artFile(picture.file)));
  });
  files.get('/results/:id/:name', async (c) => {
    const result = (await results.read(c.req.param('id'))) ?? refuse(404, 'There is no such file.');
    return file(c, result.type, result.bytes);
  });

  const pluginOf = (c: Context) =>
    pluginCatalog.find(({ pluginKey }) => pluginKey === c.req.param('key')) ?? refuse(404, 'There is no such plugin.');
  files.get('/plugins/:key/icon.svg', (c) => file(c, 'image/svg+xml', Buffer.from(pluginIcon(pluginOf(c)))));
  files.get('/plugins/:key/banner.webp', async (c) => file(c, 'image/webp', await pluginBanner(pluginOf(c))));

  files.get('/uploads/:id', (c) => {
    const upload = state.uploads.get(c.req.param('id')) ?? refuse(404, 'There is no such file.');
    return file(c, upload.type, upload.bytes);
  });

  return files;
}

/** A model for clients that have none of their own. */
export const characterModel = (c: Context): Response => {
  c.header('access-control-allow-origin', '*');
  return file(c, 'application/octet-stream', readFileSync(artFile('models/sky-courier.fbx')));
};

/** Answers a part of the file when the client asks for one, as players do to jump within a sound. */
function file(c: Context, type: string, bytes: Uint8Array): Response {
  const headers = { 'content-type': type, 'accept-ranges': 'bytes', 'cache-control': 'max-age=3600' };
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(c.req.header('range') ?? '') ?? [];
  const start = Number(from ?? 0);
  if (from === undefined || start >= bytes.length) return c.body(new Uint8Array(bytes), 200, headers);
  const end = Math.min(to ? Number(to) : Number.POSITIVE_INFINITY, bytes.length - 1);
  return c.body(new Uint8Array(bytes.subarray(start, end + 1)), 206, {
    ...headers,
    'content-range': `bytes ${start}-${end}/${bytes.length}`,
  });
}
