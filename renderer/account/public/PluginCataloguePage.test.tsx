/*
 * Tests the catalogue page with a made-up loader, in a real query client. The first test follows
 * filtering and order through one session of typing and clicking, and the second a failed load and
 * its retry. Cards and the extra tile are drawn as headings, so `titles` reads the grid in order.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { createQueryClient } from '../../core/queryClient';
import { PluginCataloguePage } from './PluginCataloguePage';

const plugin = (id: number, pluginKey: string, category: string, sortNum?: number) => ({
  id,
  pluginKey,
  category,
  sortNum,
  title: `The ${pluginKey}`,
  description: 'For games',
});

/**
 * The extra tile appears only while no category is chosen, which lets the tests tell it from the
 * catalogue's own.
 */
function show(load: () => Promise<{ plugins: ReturnType<typeof plugin>[] }>, tile = true) {
  const queries = createQueryClient();
  // With the query's own retries on, the error would come late and the count of loads would be
  // off.
  queries.setDefaultOptions({ queries: { retry: false } });
  render(
    <QueryClientProvider client={queries}>
      <PluginCataloguePage
        queryKey={['catalogue']}
        load={load}
        categories={[
          { value: '', label: 'All' },
          { value: 'SOUND', label: 'Sound' },
        ]}
        labels={{
          loading: 'Loading',
          previous: 'Previous',
          next: 'Next',
          search: 'Search',
          empty: 'Nothing',
          error: 'Failed',
          retry: 'Retry',
        }}
        renderCard={({ title }) => <h3>{title}</h3>}
        extension={(category) => (tile && !category ? [<h3 key="own">Own</h3>] : [])}
      />
    </QueryClientProvider>,
  );
}

const titles = () => screen.queryAllByRole('heading').map(({ textContent }) => textContent);

it('finds plugins by category and by any of their words, in the order of the catalogue', async () => {
  const plugins = [plugin(1, 'LORA_ICON', '2D', 2), plugin(2, 'VOICE', 'SOUND', 1), plugin(3, 'Lora_Pixel', '2D')];
  show(async () => ({ plugins }));
  await screen.findByText('The VOICE');
  // No `sortNum` counts as 0, so the order is 0, 1, 2, and the extra tile follows the catalogue.
  expect(titles()).toEqual(['The Lora_Pixel', 'The VOICE', 'The LORA_ICON', 'Own']);
  const search = screen.getByRole('searchbox', { name: 'Search' });
  // Spaces around the word and its case must not matter.
  await userEvent.type(search, '  LORA ');
  expect(titles()).toEqual(['The Lora_Pixel', 'The LORA_ICON', 'Own']);
  // The search still holds, and no sound plugin matches it. The extra tile is gone too, so the
  // page is empty.
  await userEvent.click(screen.getByRole('button', { name: 'Sound' }));
  expect(titles()).toEqual([]);
  expect(screen.getByText('Nothing')).toBeDefined();
  await userEvent.clear(search);
  expect(titles()).toEqual(['The VOICE']);
});

it('keeps the other tiles when the catalogue fails, and tries again', async () => {
  const load = vi.fn().mockRejectedValueOnce(new Error('Offline')).mockResolvedValue({ plugins: [] });
  show(load);
  await userEvent.click(await screen.findByRole('button', { name: 'Retry' }));
  // The retry brings an empty catalogue, yet the tile keeps the page from counting as empty.
  expect(titles()).toEqual(['Own']);
  expect(load).toHaveBeenCalledTimes(2);
  expect(screen.queryByRole('alert')).toBeNull();
});
