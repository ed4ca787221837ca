import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { useImageRetries } from './useImageRetries';

afterEach(() => void vi.useRealTimers());

it('tries a missing picture again for as long as it is wanted', () => {
  vi.useFakeTimers();
  const { result } = renderHook(useImageRetries);
  for (let tries = 1; tries <= 10; tries += 1) {
    act(() => result.current.onError());
    act(() => vi.advanceTimersByTime(30_000));
    expect(result.current.key).toBe(tries);
  }
  expect(result.current.isMissing).toBe(true);
});
