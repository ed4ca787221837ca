// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest';
import type { ProjectRepository } from '../../projects/model/repositories';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import { AgentTaskJournal, type AgentTaskJournalEntry } from './agentTaskJournal';

const FOLDER = '/game/.quorvel/plugins/code.godot';
const FILE = `${FOLDER}/agent-task.json`;
const scope = { localProjectId: 'prj_1', pluginType: 'code.godot' };
const entry = (startId: string, more: Partial<AgentTaskJournalEntry> = {}): AgentTaskJournalEntry => ({
  ...scope,
  sessionId: startId,
  taskId: null,
  operationId: null,
  requestIds: [startId],
  pendingInteractionId: null,
  phase: 'running',
  lastEventId: null,
  lastSequence: null,
  createdAt: '2027-01-01T12:00:00.000Z',
  updatedAt: '',
  ...more,
});

let fs: MockScopedFileSystem;
beforeEach(() => {
  fs = new MockScopedFileSystem();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  return () => vi.restoreAllMocks();
});

/** As each start of the application makes it. */
const journal = () => {
  const project = { storageMode: 'local', quorvelRootPath: '/game' };
  return new AgentTaskJournal(fs, { getById: async () => project } as unknown as ProjectRepository);
};
const sessions = async () => (await journal().load(scope)).entries.map(({ sessionId }) => sessionId);

it('knows the turns of a folder until they have ended', async () => {
  const first = journal();
  await Promise.all([first.save(entry('a')), first.save(entry('b')), first.save(entry('a', { taskId: 't' }))]);
  expect(await sessions()).toEqual(['a', 'b']);
  const next = journal();
  await next.clear(scope, 'a');
  expect(await sessions()).toEqual(['b']);
  await next.clear(scope, 'b');
  expect(await fs.exists(FILE)).toBe(false);
});

it('keeps the turns of other computers that share the folder', async () => {
  const [here, there] = [journal(), journal()];
  await here.save(entry('a'));
  await there.save(entry('b'));
  await Promise.all([here.save(entry('a', { taskId: 't' })), there.save(entry('c'))]);
  expect((await sessions()).sort()).toEqual(['a', 'b', 'c']);
  await Promise.all([here.clear(scope, 'a'), there.clear(scope, 'c')]);
  expect(await sessions()).toEqual(['b']);
});

it('is nothing that can be written over while the disk does not give it', async () => {
  await journal().save(entry('a'));
  const next = journal();
  const refusal = Object.assign(new Error('Busy.'), { code: 'EIO' });
  vi.spyOn(fs, 'readTextFile').mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal);
  await expect(next.load(scope)).rejects.toThrow('Busy.');
  await expect(next.save(entry('b'))).rejects.toThrow('Busy.');
  await next.save(entry('b'));
  expect(await sessions()).toEqual(['b', 'a']);
});

it('says that it is damaged, and is set aside for the next turn', async () => {
  await fs.writeTextFile(FILE, '{"sessionId":');
  const damaged = journal();
  expect(await damaged.load(scope)).toEqual({ entries: [], isDamaged: true });
  await damaged.save(entry('a'));
  expect(await sessions()).toEqual(['a']);
  const [aside] = (await fs.listDir(FOLDER)).filter(({ path }) => path !== FILE);
  expect(await fs.readTextFile(aside!.path)).toBe('{"sessionId":');
});

it('fails for whoever wrote last, too, when the disk refuses it', async () => {
  const full = journal();
  await full.load(scope);
  vi.spyOn(fs, 'writeTextFile').mockRejectedValue(new Error('Full.'));
  const written = await Promise.allSettled([full.save(entry('a')), full.save(entry('b'))]);
  expect(written.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
});
