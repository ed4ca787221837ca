import { useEffect, useRef, useState } from 'react';

/** Loads several things at once and uses those that come; a newer call or another key makes the earlier one void. */
export function useSettledRestore(key: string) {
  const calls = useRef(0);
  const [failures, setFailures] = useState({ key, count: 0 });

  // biome-ignore lint/correctness/useExhaustiveDependencies: every key counts as a call.
  useEffect(() => {
    calls.current += 1;
  }, [key]);

  const restore = async <Item, Loaded>(
    items: readonly Item[],
    load: (item: Item) => Promise<Loaded>,
    apply: (loaded: Loaded[]) => void,
  ): Promise<void> => {
    calls.current += 1;
    const call = calls.current;
    setFailures({ key, count: 0 });
    const results = await Promise.allSettled(items.map(load));
    if (call !== calls.current) return;
    const loaded = results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
    setFailures({ key, count: results.length - loaded.length });
    apply(loaded);
  };

  return { restore, failureCount: failures.key === key ? failures.count : 0 };
}
