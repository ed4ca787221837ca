import { afterEach, expect, it, vi } from 'vitest';
import { gate } from '../../core/testing/gate';
import { changeInSeries, mediaHistoryRevisionStore, ProjectDataRevisionStore } from './revisionStores';

afterEach(() => vi.useRealTimers());

it('tells of hundreds of changes now and then, and at their end', async () => {
  vi.useFakeTimers();
  const { bump } = ProjectDataRevisionStore.getState();
  const heard = vi.fn();
  const ends = [ProjectDataRevisionStore.subscribe(heard), mediaHistoryRevisionStore.subscribe(heard)];
  const end = gate();
  const work = changeInSeries(async () => {
    for (let changes = 0; changes < 500; changes += 1) bump();
    await end.passed;
    bump();
    throw new Error('The disk is full.');
  });
  work.catch(() => {});
  expect(heard).toHaveBeenCalledTimes(0);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(heard).toHaveBeenCalledTimes(1);
  end.open();
  await expect(work).rejects.toThrow('The disk is full.');
  expect(heard).toHaveBeenCalledTimes(2);
  bump();
  expect(heard).toHaveBeenCalledTimes(3);
  for (const stop of ends) stop();
});
