import { type QueryKey, useQuery } from '@tanstack/react-query';

export interface CatalogItem {
  id: number;
  title: string;
  description: string;
  pluginKey: string;
  /** The server's name of the category. */
  category: string;
  sortNum?: number;
}

/** In the catalogue's order. Without a category or a search, everything. */
function filterCatalogPlugins<Item extends CatalogItem>(
  items: readonly Item[],
  category: string,
  search: string,
): Item[] {
  const wanted = search.trim().toLocaleLowerCase();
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

export function usePluginCatalogQuery<Item extends CatalogItem>({
  queryKey,
  load,
  category,
  search,
}: CatalogQuery<Item>) {
  const query = useQuery({ queryKey, queryFn: load });
  return { query, items: filterCatalogPlugins(query.data?.plugins ?? [], category, search) };
}
