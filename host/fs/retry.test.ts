import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { retryReading } from './retry';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const failing = (code: string, times: number) =>
  vi.fn(async () => {
    if (times-- > 0) throw Object.assign(new Error(code), { code });
    return 'text';
  });

it('asks again for what can not be had at the moment, but not for ever', async () => {
  const once = retryReading(failing('EMFILE', 1));
  await vi.runAllTimersAsync();
  expect(await once).toBe('text');

  const missing = failing('ENOENT', 1);
  await expect(retryReading(missing)).rejects.toThrow('ENOENT');
  expect(missing).toHaveBeenCalledTimes(1);

  const before = Date.now();
  const dead = expect(retryReading(failing('EIO', Number.POSITIVE_INFINITY))).rejects.toThrow('EIO');
  await vi.runAllTimersAsync();
  await dead;
  expect(Date.now() - before).toBeLessThan(6_000);
});
