// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MockScopedFileSystem } from '../../../withoutHost/mockScopedFileSystem';
import { StageSourceCache } from './StageSourceCache';

let made = 0;
beforeEach(() => {
  made = 0;
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => `blob:${++made}`);
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

function open() {
  const disk = new MockScopedFileSystem();
  const fetched = vi.spyOn(disk, 'downloadToFile');
  const cache = new StageSourceCache(disk);
  const show = (name: string, localPath?: string) =>
    cache.materialize(`https://files.example/${name}`, { name, localPath });
  return { disk, fetched, cache, show };
}

/** With the beginning that every GLB has. */
const model = (length: number, stated = length) => {
  const bytes = new Uint8Array(length);
  const head = new DataView(bytes.buffer);
  for (const [index, value] of [0x46546c67, 2, stated].entries()) head.setUint32(index * 4, value, true);
  return bytes;
};

it('fetches a model once, and anew after the 3D view could not read it', async () => {
  const { fetched, cache, show } = open();
  const { src } = await show('robot.glb');
  expect(src).toBe('blob:1#robot.glb');
  await show('robot.glb');
  expect(fetched).toHaveBeenCalledTimes(1);
  await cache.discard(src);
  await show('robot.glb');
  expect(fetched).toHaveBeenCalledTimes(2);
});

it('reads a model where it lies in the project, and leaves it there when the 3D view can’t', async () => {
  const { disk, fetched, cache, show } = open();
  const own = 'C:\\Sky\\3d\\robot (2).glb';
  await disk.writeFileBytes(own, model(20));
  const { src } = await show('robot.glb', own);
  expect(fetched).not.toHaveBeenCalled();
  await show('robot.fbx', own);
  await show('robot.glb', 'C:\\Sky\\3d\\moved.glb');
  expect(fetched).toHaveBeenCalledTimes(2);

  await disk.delete('/mock/userData/vault-cache/models');
  await cache.discard(src);
  await show('robot.glb', own);
  expect(fetched).toHaveBeenCalledTimes(3);
  expect(await disk.exists(own)).toBe(true);
});

it('shows the service’s model while the project has only half of one, and leaves that to whoever writes it', async () => {
  const { disk, fetched, show } = open();
  const own = '/sky/3d/robot.glb';
  const half = model(20, 40);
  await disk.writeFileBytes(own, half);
  await show('robot.glb', own);
  expect(fetched).toHaveBeenCalledTimes(1);
  expect(await disk.readFileBytes(own)).toEqual(half);
});
