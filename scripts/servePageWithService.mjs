import { once } from 'node:events';
import { request as ask, createServer } from 'node:http';
import { join, relative } from 'node:path';
import { pipeline } from 'node:stream';
import { getRequestListener } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { root } from './prepare.mjs';

const API = '/external-api';

/** The built page and, below `/external-api`, a stand-in service of its own: both at one loopback address. */
export async function servePageWithService() {
  const { startService } = await import('../build/service/createService.js');
  const service = await startService();
  const passOn = (request, response) => {
    const { method, headers } = request;
    const onward = ask(service.url + request.url, { method, headers }, (reply) => {
      response.writeHead(reply.statusCode, reply.headers);
      // No error: clients close event streams early.
      pipeline(reply, response, () => {});
    });
    pipeline(request, onward, () => {});
    // A failing service cuts the client's connection, and a client that leaves cuts the request to
    // the service, so no event stream stays open behind it.
    onward.on('error', () => response.destroy());
    response.on('close', () => onward.destroy());
  };

  const page = new Hono();
  // Must stay before the `*` routes: Hono tries handlers in the order of registration.
  page.get('/build-settings.js', (c) => {
    const { origin } = new URL(c.req.url);
    const settings = JSON.stringify({ apiBaseUrl: origin + API, quorvelWebUrl: origin });
    return c.body(`window.quorvelBuildSettings = ${settings};\n`, 200, { 'Content-Type': 'text/javascript' });
  });
  const folder = relative(process.cwd(), join(root, 'dist'));
  page.get('*', serveStatic({ root: folder }));
  // Every other address is one of the page's own routes.
  page.get('*', serveStatic({ path: join(folder, 'index.html') }));
  const showPage = getRequestListener(page.fetch);

  const server = createServer((request, response) =>
    request.url.startsWith(`${API}/`) ? passOn(request, response) : showPage(request, response),
  );
  // Port 0 takes any free port, which is known only after `listening`.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    url: `http://127.0.0.1:${server.address().port}/`,
    close: async () => {
      server.close();
      // Without this, open event streams would keep the server from closing.
      server.closeAllConnections();
      await service.close();
    },
  };
}
