import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { deferred } from '../api/deferred';
import { DriveTurns } from './driveTurns';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('lets a drive that has stopped answering hold up nobody but itself, until it is back', async () => {
  const { promise: back, resolve: comeBack } = deferred<void>();
  const turns = new DriveTurns(
    (path) => path.slice(0, 2),
    async (drive) => (drive === '/b' ? back : undefined),
  );
  const done: string[] = [];
  const note = (text: string) => async () => void done.push(text);

  const outcomes = [
    turns.run(['/b/stuck'], () => back),
    turns.run(['/b/after'], note('written after it was reported as failed')),
    turns.run(['/a/1'], note('a')),
  ].map((turn) =>
    turn.then(
      () => 'done',
      (error: NodeJS.ErrnoException) => error.code,
    ),
  );
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await Promise.all(outcomes)).toEqual(['ETIMEDOUT', 'ETIMEDOUT', 'done']);
  // From now on nobody waits for the silent drive, not even the application's end.
  await expect(turns.run(['/a/2', '/b/2'], note('both'))).rejects.toMatchObject({ code: 'ETIMEDOUT', path: '/b' });
  await turns.finish();
  comeBack();
  await vi.advanceTimersByTimeAsync(0);
  await turns.run(['/b/3'], note('b'));
  expect(done).toEqual(['a', 'b']);
});

it('waits for a slow operation as long as its drive answers, and never for each other', async () => {
  const turns = new DriveTurns(
    (path) => path.slice(0, 2),
    async () => {},
  );
  const done: string[] = [];
  const slow = (text: string) => async () => {
    await new Promise((resolve) => setTimeout(resolve, 60_000));
    done.push(text);
  };
  const all = Promise.all([
    turns.run(['/a/1', '/b/1'], slow('to b')),
    turns.run(['/b/2', '/a/2'], slow('to a')),
    turns.run(['/a/3'], slow('last')),
  ]);
  await vi.advanceTimersByTimeAsync(180_000);
  await all;
  expect(done).toEqual(['to b', 'to a', 'last']);
});
