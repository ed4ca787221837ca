// The notice board and the contact form; open to everybody.
import { Hono } from 'hono';
import { z } from 'zod';
import { positiveId, readBody, refuse, type ServiceEnv } from './http';
import { inLanguage, languageOf } from './language';
import type { ServiceState } from './state';

const NOTICES_A_PAGE = 10;

export function noticesApi(state: ServiceState): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();

  api.get('/notices', (c) => {
    const category = c.req.query('category');
    // The cursor is the number of a page, counted from 0: 2 starts at the 21st match. A missing or
    // unreadable one means the first page, and one past the end gives no items.
    const start = (Number(c.req.query('cursor')) || 0) * NOTICES_A_PAGE;
    // A missing or empty category lets every notice through. `totalCount` counts these matches and
    // not just the page.
    const matching = state.notices.filter((notice) => !category || notice.category === category);
    return c.json({
      items: matching.slice(start, start + NOTICES_A_PAGE).map((notice) => ({
        id: notice.id,
        title: inLanguage(notice.title, languageOf(c)),
        category: notice.category,
        createdAt: notice.createdAt,
      })),
      totalCount: matching.length,
    });
  });

  api.get('/notices/:id', (c) => {
    const id = positiveId(c.req.param('id'));
    // The lines below use the notice as found, so they rely on `refuse` not returning.
    const notice = state.notices.find((known) => known.id === id) ?? refuse(404, 'There is no such notice.');
    return c.json({
      title: inLanguage(notice.title, languageOf(c)),
      category: notice.category,
      createdAt: notice.createdAt,
      content: inLanguage(notice.content, languageOf(c)),
      bannerImageUrl: notice.bannerImageUrl,
    });
  });

  // The body is read only to be checked, and its content is not used afterwards. `strictObject`
  // also turns down fields that are not listed.
  api.post('/inquiries', async (c) => {
    await readBody(
      c,
      z.strictObject({
        category: z.enum(['GENERAL', 'TECHNICAL', 'OTHER']),
        name: z.string().min(1),
        email: z.string().includes('@'),
        content: z.string().min(1),
      }),
    );
    return c.json({}, 201);
  });

  return api;
}
