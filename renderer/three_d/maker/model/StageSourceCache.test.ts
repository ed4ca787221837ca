import { afterEach, expect, it, vi } from 'vitest';
import { MockScopedFileSystem } from '../../../core/ports/mockScopedFileSystem';
import { StageSourceCache } from './StageSourceCache';

afterEach(() => vi.restoreAllMocks());

it('fetches a model once, and anew after the 3D view could not read it', async () => {
  let made = 0;
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => `blob:${++made}`);
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => {});
  const disk = new MockScopedFileSystem();
  const fetched = vi.spyOn(disk, 'downloadToFile');
  const cache = new StageSourceCache(disk);
  const show = () => cache.materialize('https://files.example/robot.glb');

  const { src } = await show();
  expect(src).toMatch(/^blob:1#\w+_robot\.glb$/);
  await show();
  expect(fetched).toHaveBeenCalledTimes(1);
  await cache.discard(src);
  await show();
  expect(fetched).toHaveBeenCalledTimes(2);
});
