// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { loadOnUse } from './loadOnUse';

class Counter {
  private count = 0;
  async add(by: number): Promise<number> {
    this.count += by;
    return this.count;
  }
}

it('loads a service with its first call, once for all of them, and again after a failure', async () => {
  const load = vi.fn(async () => new Counter());
  load.mockRejectedValueOnce(new Error('No connection.'));
  const counter = loadOnUse(load, ['add']);
  expect(load).not.toHaveBeenCalled();
  await expect(counter.add(1)).rejects.toThrow('No connection.');
  expect(await Promise.all([counter.add(2), counter.add(3)])).toEqual([2, 5]);
  expect(load).toHaveBeenCalledTimes(2);
});
