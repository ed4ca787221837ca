import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { useImageRetries } from './useImageRetries';

afterEach(() => void vi.useRealTimers());

it('tries a missing picture again after a while, and then when people come back to the window', () => {
  vi.useFakeTimers();
  const { result } = renderHook(useImageRetries);
  const fail = () => {
    act(() => result.current.onError());
    act(() => vi.advanceTimersByTime(60_000));
  };
  for (const key of [1, 2, 3, 4, 4]) {
    fail();
    expect(result.current.key).toBe(key);
  }
  expect(result.current.isMissing).toBe(true);
  act(() => void window.dispatchEvent(new Event('focus')));
  expect(result.current.key).toBe(5);
});
