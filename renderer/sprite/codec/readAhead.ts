/** Loads the next one while the caller is busy with this one. Each is released once the caller goes on, or stops. */
export async function* readAhead<Item, Loaded>(
  items: readonly Item[],
  load: (item: Item) => Promise<Loaded>,
  release: (loaded: Loaded) => void,
): AsyncGenerator<[Item, Loaded]> {
  const start = (item: Item | undefined) => {
    const loading = item === undefined ? undefined : load(item);
    loading?.catch(() => {}); // Told when its turn comes.
    return loading;
  };
  let next = start(items[0]);
  try {
    for (const [at, item] of items.entries()) {
      const loaded = (await next) as Loaded;
      next = start(items[at + 1]);
      try {
        yield [item, loaded];
      } finally {
        release(loaded);
      }
    }
  } finally {
    next?.then(release, () => {});
  }
}
