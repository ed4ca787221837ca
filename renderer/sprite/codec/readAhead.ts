interface Loader<Item, Loaded> {
  load(item: Item): Promise<Loaded>;
  release(loaded: Loaded): void;
  /** How many may be on their way while the caller is busy with one. */
  ahead: number;
}

/** Prefetches the next items while the caller is busy. Each is released once the caller goes on, or stops. */
export async function* readAhead<Item, Loaded>(
  items: readonly Item[],
  { load, release, ahead }: Loader<Item, Loaded>,
): AsyncGenerator<[Item, Loaded]> {
  const loading: Promise<Loaded>[] = [];
  let started = 0;
  try {
    for (const [at, item] of items.entries()) {
      for (const next of items.slice(started, at + 1 + ahead)) {
        const result = load(next);
        result.catch(() => {}); // Awaited in its turn: no unhandled rejection.
        loading.push(result);
        started += 1;
      }
      const loaded = (await loading.shift()) as Loaded;
      try {
        yield [item, loaded];
      } finally {
        release(loaded);
      }
    }
  } finally {
    for (const rest of loading) rest.then(release, () => {});
  }
}
