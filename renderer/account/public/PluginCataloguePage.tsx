/*
 * Shows a whole catalogue as a grid that can be narrowed by category and search. The catalogue is
 * loaded once under its query key, and narrowing happens here on the loaded list, without another
 * request. The category is either the page's own state or given from outside, and the caller draws
 * the cards and may add tiles of its own. Loading, failure and emptiness are told apart by the
 * query's state together with the number of cards and tiles.
 */
import { type QueryKey, useQuery } from '@tanstack/react-query';
import { Search } from 'lucide-react';
import { Fragment, type ReactElement, type ReactNode, useState } from 'react';
import { ContentState, ScrollStrip, TextInput } from '../../ui';
import { LoadFailure } from '../LoadFailure';
import { PluginGrid, PluginGridSkeleton } from './PluginGrid';

interface PluginCataloguePageProps<Item extends CatalogItem> {
  /**
   * Has to tell apart whatever `load` can return, since the cache goes by the key alone.
   */
  queryKey: QueryKey;
  load(): Promise<{ plugins: Item[] }>;
  /** The value '' stands for every category. */
  categories: readonly { value: string; label: string }[];
  /** Set where the category is kept outside the page; `renderCategory` then draws what changes it. */
  selectedCategory?: string;
  /**
   * Replaces the built-in button, which only sets the page's own category and so has no effect
   * while `selectedCategory` is given.
   */
  renderCategory?(category: { value: string; label: string }, selected: boolean): ReactElement;
  labels: Record<'loading' | 'previous' | 'next' | 'search' | 'empty' | 'error' | 'retry', string>;
  /** Above the categories. */
  intro?: ReactNode;
  renderCard(item: Item): ReactNode;
  /** More tiles after the catalogue's, each with its key. They also show when the catalogue can't be loaded. */
  extension?(category: string, search: string): readonly ReactElement[];
}

/** The plugins of a catalogue, by category and search. */
export function PluginCataloguePage<Item extends CatalogItem>({
  queryKey,
  load,
  categories,
  selectedCategory,
  renderCategory,
  labels,
  intro,
  renderCard,
  extension,
}: PluginCataloguePageProps<Item>) {
  const [ownCategory, setOwnCategory] = useState('');
  const [search, setSearch] = useState('');
  // Only undefined or null falls back to the page's own state. An empty string from outside is a
  // choice, namely every category.
  const category = selectedCategory ?? ownCategory;
  const { query, items } = usePluginCatalogQuery({ queryKey, load, category, search });
  // The tiles are not filtered here; the caller gets category and search and decides which to
  // return.
  const tiles = extension?.(category, search) ?? [];
  const isEmpty = items.length + tiles.length === 0;

  // The tiles wait for the first load to end, well or badly. The empty message also needs data, so
  // a failed first load shows the failure alone and doesn't claim that there is nothing.
  return (
    <div className="quorvel-page-stack">
      {intro}
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-3">
        <ScrollStrip activeKey={category} previousLabel={labels.previous} nextLabel={labels.next}>
          {categories.map(({ value, label }) => (
            <Fragment key={value}>
              {renderCategory?.({ value, label }, value === category) ?? (
                <button type="button" aria-pressed={value === category} onClick={() => setOwnCategory(value)}>
                  {label}
                </button>
              )}
            </Fragment>
          ))}
        </ScrollStrip>
        <div className="relative w-64 max-w-full">
          <Search aria-hidden className="pointer-events-none absolute top-2 left-2.5 size-4 text-subtle" />
          <TextInput
            type="search"
            size="sm"
            className="pl-8"
            aria-label={labels.search}
            placeholder={labels.search}
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
        </div>
      </div>
      <LoadFailure query={query} message={labels.error} retryLabel={labels.retry} />
      {query.isPending && <PluginGridSkeleton label={labels.loading} />}
      {!query.isPending && !isEmpty && (
        <PluginGrid>
          {items.map((item) => (
            <Fragment key={item.id}>{renderCard(item)}</Fragment>
          ))}
          {tiles}
        </PluginGrid>
      )}
      {query.data && isEmpty && <ContentState state="empty" message={labels.empty} />}
    </div>
  );
}

interface CatalogItem {
  id: number;
  title: string;
  description: string;
  pluginKey: string;
  /** The server's name of the category. */
  category: string;
  /**
   * Lower numbers come first, and a plugin without one counts as 0.
   */
  sortNum?: number;
}

/** In the catalogue's order. Without a category or a search, everything. */
function filterCatalogPlugins<Item extends CatalogItem>(
  items: readonly Item[],
  category: string,
  search: string,
): Item[] {
  // An empty search is contained in any text and so lets everything through.
  const wanted = search.trim().toLocaleLowerCase();
  // The search has to match as one piece: 'lora icon' doesn't find LORA_ICON by its key. `filter`
  // makes a new array, so sorting leaves the cached list untouched, and plugins with equal numbers
  // keep the order they were loaded in.
  return items
    .filter((item) => !category || item.category === category)
    .filter((item) => `${item.title} ${item.description} ${item.pluginKey}`.toLocaleLowerCase().includes(wanted))
    .sort((a, b) => (a.sortNum ?? 0) - (b.sortNum ?? 0));
}

interface CatalogQuery<Item> {
  queryKey: QueryKey;
  load(): Promise<{ plugins: Item[] }>;
  category: string;
  search: string;
}

function usePluginCatalogQuery<Item extends CatalogItem>({ queryKey, load, category, search }: CatalogQuery<Item>) {
  // Category and search are left out of the key on purpose of the design: with them in it, each
  // keystroke would load the catalogue again.
  const query = useQuery({ queryKey, queryFn: load });
  return { query, items: filterCatalogPlugins(query.data?.plugins ?? [], category, search) };
}
