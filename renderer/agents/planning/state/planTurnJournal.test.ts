// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../../core/testing/faultyFileSystem';
import { PlanTurnJournal } from './planTurnJournal';

const turn = (projectId: string) => ({
  accountId: 'ann',
  channelName: 'Sky',
  sentAt: Date.now(),
  context: { projectId, pluginType: 'planning.game_planning' },
});

it('takes a file that can’t be read for no empty one, and keeps what it holds', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const disk = new FaultyFileSystem();
  await new PlanTurnJournal(disk).add(turn('a'));
  const open = async () => (await new PlanTurnJournal(disk).list('ann')).map(({ context }) => context.projectId);
  const busy = Object.assign(new Error('Busy'), { code: 'EBUSY' });
  const reading = vi.spyOn(disk, 'readTextFile').mockRejectedValue(busy);

  const journal = new PlanTurnJournal(disk);
  await expect(journal.list('ann')).rejects.toThrow();
  await journal.add(turn('b'));
  reading.mockRestore();
  expect(await open()).toEqual(['a']);
  expect(await journal.list('ann')).toHaveLength(2);
  await journal.add(turn('c'));
  expect(await open()).toEqual(['a', 'b', 'c']);
  await journal.remove('ann', turn('a').context);
  await journal.remove('ann', turn('b').context);
  expect(await open()).toEqual(['c']);
  vi.restoreAllMocks();
});
