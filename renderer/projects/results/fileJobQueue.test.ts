// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import type { QueueJob } from '../model/queueJob';
import { FileJobQueue } from './fileJobQueue';
import { createGenerationJob, markResultUnconfirmed, saveJobAndNotify } from './queueJobs';

const PATH = '/mock/userData/quorvel.queue.json';
const context = { projectId: 'prj_1', pluginType: 'image.artwork', pluginName: ' Artwork ' };
const job = (given: Partial<QueueJob> = {}): QueueJob => ({ ...createGenerationJob(context, 'a hero'), ...given });
const remoteThreeD = { asyncJobId: 'a', workChannelId: 1, accountId: 'acc' };

let disk: FaultyFileSystem;
const stored = (): { jobs: QueueJob[] } => JSON.parse(disk.texts()[PATH] ?? '{"jobs":[]}');
const store = (jobs: unknown[], schemaVersion = 1) => disk.writeTextFile(PATH, JSON.stringify({ schemaVersion, jobs }));
const idsOf = (jobs: QueueJob[]) => jobs.map(({ id }) => id);

beforeEach(() => {
  disk = new FaultyFileSystem();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe('FileJobQueue', () => {
  it('settles the jobs that the end of the application interrupted, and stores them at once', async () => {
    const { legacyWorkChannelId: _, ...old } = job({ id: 'd', status: 'canceled' });
    await store([
      job({ id: 'a', status: 'running' }),
      job({ id: 'b', remoteThreeD }),
      job({ id: 'c', status: 'succeeded' }),
      { ...old, workChannelId: 'wc_1' },
    ]);
    const jobs = await new FileJobQueue(disk).listByProject('prj_1');
    expect(jobs.map(({ status }) => status)).toEqual(['failed', 'result_unconfirmed', 'succeeded', 'canceled']);
    expect(jobs[0]?.errorMessage).toBe('Interrupted — the app closed before this job finished.');
    expect(jobs[3]).toMatchObject({ legacyWorkChannelId: 'wc_1' });
    expect(stored().jobs).toEqual(jobs);
  });

  it('keeps the place of a job, and puts a new one first', async () => {
    const queue = new FileJobQueue(disk);
    await Promise.all(['a', 'b', 'c'].map((id) => queue.save(job({ id }))));
    await queue.save(job({ id: 'b', status: 'running' }));
    await queue.save(job({ id: 'd', projectId: 'prj_2' }));
    expect(idsOf(await queue.listByProject('prj_1'))).toEqual(['c', 'b', 'a']);
    expect(idsOf(await new FileJobQueue(disk).listByProject('prj_2'))).toEqual(['d']);
  });

  it('stores the last 500 jobs and shows all of this run', async () => {
    await store(Array.from({ length: 500 }, (_, n) => job({ id: `${n}`, status: 'succeeded' })));
    const queue = new FileJobQueue(disk);
    await queue.save(job({ id: 'new' }));
    expect(await queue.listByProject('prj_1')).toHaveLength(501);
    expect(idsOf(stored().jobs)).toEqual(['new', ...Array.from({ length: 499 }, (_, n) => `${n}`)]);
  });

  it.each([
    ['of another version', () => store([job()], 2)],
    ['cut off', () => disk.writeTextFile(PATH, '{"schemaVersion":1,')],
  ])('starts afresh beside a file %s, which stays', async (_what, prepare) => {
    await prepare();
    const before = disk.texts()[PATH];
    const queue = new FileJobQueue(disk);
    expect(await queue.listByProject('prj_1')).toEqual([]);
    expect(console.warn).toHaveBeenCalledWith('Unreadable queue file; starting fresh.', expect.anything());
    await queue.save(job({ id: 'new' }));
    expect(idsOf(stored().jobs)).toEqual(['new']);
    expect(Object.values(disk.texts())).toContain(before);
  });

  it('leaves out a job that can not be read, and keeps the file that it stands in', async () => {
    await store([job({ id: 'a', status: 'succeeded' }), { ...job(), label: '' }]);
    const before = disk.texts()[PATH];
    const queue = new FileJobQueue(disk);
    await queue.save(job({ id: 'b' }));
    expect(idsOf(await queue.listByProject('prj_1'))).toEqual(['b', 'a']);
    expect(idsOf(stored().jobs)).toEqual(['b', 'a']);
    expect(Object.values(disk.texts())).toContain(before);
  });

  it('writes saves once that come together', async () => {
    const queue = new FileJobQueue(disk);
    await queue.listByProject('prj_1');
    const jobs = Array.from({ length: 20 }, (_, n) => job({ id: `${n}` }));
    await Promise.all(jobs.map((one) => queue.save(one)));
    expect(stored().jobs).toHaveLength(20);
    expect(disk.changes.filter((change) => change.startsWith('write')).length).toBeLessThan(3);
  });

  it('never takes a file for empty that it can not reach', async () => {
    await store([job({ id: 'a', status: 'succeeded' })]);
    const queue = new FileJobQueue(disk);
    vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(new Error('EBUSY'));
    await expect(queue.save(job({ id: 'b' }))).rejects.toThrow('EBUSY');
    await queue.save(job({ id: 'b' }));
    expect(idsOf(stored().jobs)).toEqual(['b', 'a']);
  });

  it('keeps what it has read and what was saved when a write fails', async () => {
    await store([job({ id: 'a', status: 'running' })]);
    const queue = new FileJobQueue(disk);
    disk.failAfter(0);
    expect((await queue.listByProject('prj_1'))[0]?.status).toBe('failed');
    disk.failAfter(0);
    await expect(queue.save(job({ id: 'b' }))).rejects.toThrow('The disk failed');
    await queue.save(job({ id: 'c' }));
    expect(idsOf(stored().jobs)).toEqual(['c', 'b', 'a']);
  });

  it('refuses a job that would make the file unreadable', async () => {
    const queue = new FileJobQueue(disk);
    await expect(queue.save(job({ progress: 120 }))).rejects.toThrow();
    expect(disk.texts()).toEqual({});
  });
});

describe('jobs', () => {
  it('are called after their plugin, and belong to a project', () => {
    expect(job()).toMatchObject({ label: 'Artwork', status: 'queued', progress: 0 });
    expect(createGenerationJob({ ...context, pluginName: ' ' }, '').label).toBe('image.artwork');
    expect(() => createGenerationJob({ ...context, projectId: '' }, '')).toThrow();
  });

  it('tell of a change once it is stored', async () => {
    const queue = new FileJobQueue(disk);
    const onChange = vi.fn();
    disk.failAfter(0);
    await expect(saveJobAndNotify(queue, job(), onChange)).rejects.toThrow('The disk failed');
    expect(onChange).not.toHaveBeenCalled();
    await saveJobAndNotify(queue, job(), onChange);
    expect(onChange).toHaveBeenCalledOnce();
  });

  it('say where an unconfirmed result may be found', () => {
    const unconfirmed = (workChannelMessageId: number | null) =>
      markResultUnconfirmed(job({ progress: 40, result: { url: 'x' } }), {
        message: 'Lost.',
        identity: { workChannelId: 7, workChannelMessageId },
      });
    expect(unconfirmed(null)).toMatchObject({ status: 'result_unconfirmed', errorMessage: 'Lost.', progress: 40 });
    expect(unconfirmed(null).result).toEqual({ workChannelId: 7 });
    expect(unconfirmed(9).result).toEqual({ workChannelId: 7, requestMessageId: 9 });
  });
});
