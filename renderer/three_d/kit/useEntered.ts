import { useCallback, useMemo } from 'react';
import { z } from 'zod';
import { createAccountStore } from '../../core/createAccountStore';
import { DraftsOnDisk } from '../../core/draftsOnDisk';

type Values = Readonly<Record<string, unknown>>;

/** By place. */
const Entered = createAccountStore<Record<string, Values>>(() => ({}));

/** Texts and options; pictures are too large. */
const Kept = z.union([z.string(), z.number(), z.boolean()]);
const drafts = new DraftsOnDisk('quorvel_three_d_drafts_v1', z.record(z.string(), Kept));

function keep(place: string, values: Values): void {
  const kept = Object.entries(values).flatMap(([name, value]) => {
    const { success, data } = Kept.safeParse(value);
    return success ? [[name, data] as const] : [];
  });
  drafts.keep(place, kept.length > 0 ? Object.fromEntries(kept) : null);
}

/**
 * Like a state, for one of the things that people enter in a place: it waits for them while they are elsewhere, and while the
 * application is closed.
 */
export function useEntered<Value>(place: string, name: string, initial: Value): [Value, (value: Value) => void] {
  const earlier = useMemo(() => drafts.find(place), [place]);
  const value = Entered((state) => (state[place] ?? earlier)?.[name]);
  const enter = useCallback(
    (next: Value) => {
      const values = { ...(Entered.getState()[place] ?? drafts.find(place)), [name]: next };
      Entered.setState({ [place]: values });
      keep(place, values);
    },
    [place, name],
  );
  return [typeof value === typeof initial ? (value as Value) : initial, enter];
}
