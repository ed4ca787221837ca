import { expect, it } from 'vitest';
import { ThreeDHistoryRepository } from './threeDHistory';

it('tells which files the project has already', async () => {
  const url = 'https://files.example/robot.glb';
  const localPath = 'C:\\Sky\\3d\\robot (2).glb';
  const files = new Set([localPath]);
  const repository = new ThreeDHistoryRepository({
    mediaHistory: { listEntries: async () => [{ outputs: [{ url, localPath }] }] },
    scopedFs: { exists: async (path: string) => files.has(path) },
  } as unknown as ConstructorParameters<typeof ThreeDHistoryRepository>[0]);
  expect(await repository.isSaved(url, 'robot.glb')).toBe(true);
  expect(await repository.isSaved(url, 'other.glb')).toBe(false);
  files.clear();
  expect(await repository.isSaved(url, 'robot.glb')).toBe(false);
});
