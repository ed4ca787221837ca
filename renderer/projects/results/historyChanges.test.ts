// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { gate } from '../../core/testing/gate';
import { mediaHistoryRevisionStore } from '../model/revisionStores';
import { announceHistoryChange, changeInSeries } from './historyChanges';

afterEach(() => vi.useRealTimers());

it('tells of hundreds of changes now and then, and at their end', async () => {
  vi.useFakeTimers();
  const heard = vi.fn();
  const stop = mediaHistoryRevisionStore.subscribe(heard);
  const end = gate();
  const work = changeInSeries(async () => {
    for (let changes = 0; changes < 500; changes += 1) announceHistoryChange();
    await end.passed;
    announceHistoryChange();
    throw new Error('The disk is full.');
  });
  work.catch(() => {});
  expect(heard).toHaveBeenCalledTimes(0);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(heard).toHaveBeenCalledTimes(1);
  end.open();
  await expect(work).rejects.toThrow('The disk is full.');
  expect(heard).toHaveBeenCalledTimes(2);
  announceHistoryChange();
  expect(heard).toHaveBeenCalledTimes(3);
  stop();
});
