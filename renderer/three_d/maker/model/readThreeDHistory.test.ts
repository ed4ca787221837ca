// @vitest-environment node
import { expect, it } from 'vitest';
import { ApiError } from '../../../core/api/apiError';
import { modelOutput } from '../../../plugins/threeD/modelFiles';
import { ThreeDHistoryItem } from '../../../plugins/threeD/threeDRecords';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { readThreeDHistory } from './readThreeDHistory';
import { disabledReason, findFile, findModel } from './threeDModel';

const urlOf = (name: string) => `https://files.example/${name}`;
const message = (id: number, content: object) =>
  ThreeDHistoryItem.parse({ id, status: 'completed', role: 'assistant', createdAt: `2026-06-${id}`, content });
const kept = (id: number, origin: 'server' | 'local', ...names: string[]): MediaHistoryEntry => ({
  id: `msg_3d_${id}`,
  origin,
  createdAt: `2026-06-${id}`,
  creditCost: 0,
  inputs: { prompt: '', referenceCount: 0, dropdowns: {}, curation: {} },
  outputs: names.map((name) => ({ ...modelOutput(id, name, urlOf(name)), localPath: `/games/Moon/3d/${name}` })),
});

async function read(server: readonly ThreeDHistoryItem[] | Error | null, ...local: (MediaHistoryEntry | Error)[]) {
  const services = {
    threeDGeneration: {
      listHistory: async () => {
        if (server instanceof Error) throw server;
        return server && { items: server, nextCursor: null, hasNext: false };
      },
    },
    mediaHistory: {
      listEntries: async () => {
        if (local[0] instanceof Error) throw local[0];
        return local;
      },
    },
    artifacts: { listByProjectPlugin: async () => [] },
    scopedFs: { exists: async () => true, listDir: async () => [] },
  };
  return readThreeDHistory(services as never, {} as never, {});
}

const robot = message(20, { mode: 'image', result: urlOf('robot.glb') });

it('shows the model, whatever else was said under its number', async () => {
  const { entries } = await read([message(20, { text: 'Understood.' }), robot, message(20, {})]);
  expect(entries.map(({ outputs }) => outputs.map(({ url }) => url))).toEqual([[urlOf('robot.glb')]]);
});

it.each([
  [
    'in a message of its own',
    [message(21, { mode: 'convert', source_message_id: 20, result: urlOf('robot.obj'), result_format: 'obj' })],
    [],
  ],
  [
    'in a message that says nothing else, and the project has kept',
    [message(21, { result: urlOf('robot.obj') })],
    ['robot.glb', 'robot.obj'],
  ],
  ['nowhere, and the project has kept', [], ['robot.glb', 'robot.obj']],
])('shows a converted file with its model that the service tells of %s', async (_where, told, names) => {
  const { entries, contents } = await read(
    [...told, robot],
    ...(names.length > 0 ? [kept(20, 'server', ...names)] : []),
  );
  expect(entries.map(({ id }) => id)).toEqual(['msg_3d_20']);
  const model = findModel(entries, contents, null)!;
  expect(model.messageId).toBe(20);
  expect(findFile({ model, animationId: null, format: 'obj' })).toBe(urlOf('robot.obj'));
  expect(findFile({ model, animationId: null, format: 'fbx' })).toBeNull();
});

it('takes no animation for the rigged model in another format', async () => {
  const rigged = message(20, { mode: 'auto_rig', result: urlOf('robot.glb') });
  const walk = message(21, { mode: 'convert', source_message_id: 20, result: urlOf('walk.fbx'), result_format: 'fbx' });
  const { entries, contents } = await read([walk, rigged]);
  const model = findModel(entries, contents, null)!;
  expect(model.entry.id).toBe('msg_3d_20');
  expect(findFile({ model, animationId: null, format: 'fbx' })).toBeNull();
});

it('shows what the project holds where no server knows it, and what was made before it got another one', async () => {
  const own = [kept(12, 'server', 'robot.glb'), kept(14, 'server', 'wizard.glb')];
  const idsOf = ({ entries }: Awaited<ReturnType<typeof read>>) => entries.map(({ id }) => id);
  expect(idsOf(await read(null, ...own))).toEqual(['msg_3d_14', 'msg_3d_12']);
  const offline = await read(new ApiError('offline', 0, null, 'NETWORK_ERROR'), ...own);
  expect([idsOf(offline), offline.failure]).toEqual([['msg_3d_14', 'msg_3d_12'], expect.any(ApiError)]);
  const busy = new Error('EBUSY');
  expect([(await read(null, busy)).failure, (await read([robot], busy)).failure]).toEqual([busy, null]);
  // The server that they came from has forgotten them.
  expect(idsOf(await read([robot], ...own))).toEqual(['msg_3d_20']);

  const relinked = await read([robot], kept(12, 'local', 'old.glb'));
  expect(idsOf(relinked)).toEqual(['msg_3d_20', 'msg_3d_12']);
  const old = findModel(relinked.entries, relinked.contents, 'msg_3d_12');
  // The number was another server project's.
  expect([old?.messageId, disabledReason('rig', old)]).toEqual([null, expect.stringContaining('연결되지 않은')]);
});

it('shows nothing as running that has ended', async () => {
  const statuses = ['pending', 'cancelled', 'timeout', 'error', 'something new'];
  const items = statuses.map((status, id) => ThreeDHistoryItem.parse({ ...message(30 - id, {}), status }));
  const { entries } = await read(items);
  expect(entries.map(({ status }) => status)).toEqual(['pending', 'failed', 'failed', 'error', 'pending']);
});
