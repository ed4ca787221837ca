// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { ApiClient, ResponseSchema } from '../../core/api/apiClient';
import { fetchMediaHistoryPage } from './projectMediaHistory';

it('reads the results of every plugin from a page of the project, and leaves out what is none', async () => {
  const content = { prompt: 'A knight', result: 'https://x/a.png', inspector_tags: [{ aspect_ratio: '2048x1152' }] };
  const message = { id: 7, role: 'assistant', categoryCode: 'IMAGE', status: 'completed', createdAt: '2027-01-01' };
  const sheet = { result_sheet: 'https://x/sheet.png', apng: 'https://x/move.png' };
  const items = [
    { ...message, pluginKey: 'ART_GENERATOR', content },
    { ...message, id: 8, pluginKey: 'CURATION_SPRITE_SHEET_GENERATOR', content: sheet },
    { ...message, id: 9, pluginKey: 'FUTURE_PLUGIN', pluginTitle: 'Future', content },
    { ...message, id: 10, status: 'failed', content: { error: { message: 'Too busy' } } },
    { ...message, id: 11, role: 'user', content },
    { ...message, id: 12, categoryCode: 'SOUND', content },
    { ...message, id: 13, status: 'cancelled', content },
    { ...message, id: 14, content: {} },
  ];
  const get = vi.fn(async (_path: string, schema: ResponseSchema<unknown>) => schema.parse({ items }));
  const page = await fetchMediaHistoryPage({ get } as Partial<ApiClient> as ApiClient, 3, { category: 'IMAGE' });

  expect(page.messages.map(({ pluginType, entry }) => [entry.id, pluginType, entry.error])).toEqual([
    ['msg_7', 'image.artwork', undefined],
    ['msg_8', 'sprite.sprite', undefined],
    ['msg_9', null, undefined],
    ['msg_10', null, 'Too busy'],
  ]);
  const [artwork, sprite] = page.messages.map(({ entry }) => entry);
  expect(artwork?.inputs).toMatchObject({ prompt: 'A knight', dropdowns: { ratio: '2048x1152' } });
  expect(sprite?.outputs.map(({ url, animated = false }) => [url, animated])).toEqual([
    ['https://x/sheet.png', false],
    ['https://x/move.png', true],
  ]);
});
