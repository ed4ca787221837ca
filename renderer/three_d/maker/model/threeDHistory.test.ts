import { expect, it, vi } from 'vitest';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { ThreeDHistoryRepository } from './threeDHistory';

it('tells whether the project has got the file of a result, and which files it has already', async () => {
  const url = 'https://files.example/robot.glb';
  const result = { resultUrl: url, workChannelMessageId: 70 };
  let kept: MediaHistoryEntry[] = [];
  let full = true;
  const archiveEntry = vi.fn(async (_: unknown, entry: MediaHistoryEntry) => {
    const file = full ? { saveError: 'local-save-failed' as const } : { localPath: 'C:\\Sky\\3d\\robot.glb' };
    kept = [{ ...entry, outputs: entry.outputs.map((output) => ({ ...output, ...file })) }];
    return kept[0]!;
  });
  const files = new Set(['C:\\Sky\\3d\\robot.glb']);
  const repository = new ThreeDHistoryRepository({
    mediaHistory: { archiveEntry, listEntries: async () => kept },
    scopedFs: { exists: async (path: string) => files.has(path) },
    creditCost: 0,
  } as unknown as ConstructorParameters<typeof ThreeDHistoryRepository>[0]);

  expect(await repository.archive({ ...result, resultUrl: null }, '', 0, null)).toBe('no file');
  expect(await repository.archive(result, '', 0, null)).toBe('not saved');
  expect(await repository.isSaved(url, 'robot.glb')).toBe(false);
  full = false;
  expect(await repository.archive(result, '', 0, null)).toBe('recorded');
  expect(await repository.isSaved(url, 'robot.glb')).toBe(true);
  expect(await repository.isSaved(url, 'other.glb')).toBe(false);
  files.clear();
  expect(await repository.isSaved(url, 'robot.glb')).toBe(false);
});
