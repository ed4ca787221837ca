import { useCallback } from 'react';
import { createAccountStore } from '../../core/createAccountStore';

const Entered = createAccountStore<Record<string, unknown>>(() => ({}));

/** Like a state, for what people enter in one place: it waits for them while they are elsewhere. */
export function useEntered<Value>(place: string, initial: Value): [Value, (value: Value) => void] {
  const value = Entered((state) => (place in state ? state[place] : initial)) as Value;
  const enter = useCallback((next: Value) => Entered.setState({ [place]: next }), [place]);
  return [value, enter];
}
