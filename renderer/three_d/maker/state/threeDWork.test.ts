import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SessionStore } from '../../../core/sessionStore';
import { startGenerationApp } from '../../../plugins/testing/generationApp';
import { HttpThreeDGenerationService } from '../../../plugins/threeD/httpThreeDGenerationService';
import { queueRevisionStore } from '../../../projects/model/revisionStores';
import { disabledReason, findModel, type ThreeDModel } from '../model/threeDModel';
import { ThreeDWork } from './threeDWork';

const ROOT = '/plugins/3d-generator';
const urlOf = (name: string) => `https://files.example/${name}`;
const picture = new File(['picture'], 'hero.png', { type: 'image/png' });

let app: Awaited<ReturnType<typeof startGenerationApp>>;
let service: HttpThreeDGenerationService;
let work: ThreeDWork;
/** What the service's history tells, the newest first. */
let messages: { id: number; content: Record<string, unknown>; status?: string }[];

function start(): void {
  service = new HttpThreeDGenerationService(app.ports);
  work = new ThreeDWork(
    {
      threeDGeneration: service,
      mediaHistory: app.ports.mediaHistory as never,
      artifacts: { listByProjectPlugin: async () => [] } as never,
      scopedFs: app.disk,
      queue: app.ports.queue,
      projects: app.ports.projects as never,
    },
    'ann',
  );
}

beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  SessionStore.setState({ accountId: 'ann' });
  app = await startGenerationApp();
  messages = [];
  const listed = () =>
    messages.map(({ id, ...message }) => ({
      id,
      categoryCode: 'THREE_DIMENSION_GENERATION',
      pluginKey: 'GENERAL_3D_GENERATOR',
      role: 'assistant',
      workChannelId: 9,
      status: 'completed',
      createdAt: new Date(id * 1000).toISOString(),
      ...message,
    }));
  app.server.on('GET', '/ai-workspace/projects/7/history', () => ({ items: listed() }));
  app.server.on('GET', '/ai-workspace/work-channels/9/history', () => ({ items: listed() }));
  start();
});
afterEach(() => vi.restoreAllMocks());

const offer = () => ({ context: app.contextOf('three_d.ai_maker'), creditCost: 120 });
const run = () => work.state.getState().run;
const known = (entryId: string | null = null): ThreeDModel => {
  const { entries, contents } = work.history.state.getState();
  const model = findModel([...work.state.getState().entries, ...entries], contents, entryId);
  if (!model) throw new Error('There is no model.');
  return model;
};

/** The service answers with its result at once. */
function answer(action: string, messageId: number | null, name: string): void {
  app.server.on('POST', ROOT + action, () => {
    const reply = { workChannelId: 9, workChannelMessageId: messageId, status: 'completed' };
    return action === '/convert' ? { ...reply, result: urlOf(name) } : { ...reply, content: { result: urlOf(name) } };
  });
}
async function generate(messageId: number, name: string): Promise<ThreeDModel> {
  answer('', messageId, name);
  messages.unshift({ id: messageId, content: { mode: 'image', result: urlOf(name) } });
  const result = await work.run(offer(), { kind: 'generate', image: picture, topology: 'quad' });
  await result?.kept;
  await vi.waitFor(() => expect(work.state.getState().entries).toEqual([]));
  return known();
}

it('knows a new rig before the service lists it', async () => {
  const model = await generate(70, 'robot.glb');
  answer('/auto-rig', 71, 'rigged.glb');
  await work.run(offer(), { kind: 'rig', model, versionKey: 'v1', rigType: 'biped' });
  await vi.waitFor(() => expect(work.history.state.getState().isReading).toBe(false));
  const rigged = known();
  expect([disabledReason('animation', rigged), disabledReason('rig', rigged)]).toEqual([
    null,
    '이미 리깅된 모델이에요.',
  ]);
});

it('knows the file of a new model that the service still lists as running', async () => {
  answer('', 70, 'robot.glb');
  messages = [{ id: 70, status: 'pending', content: { mode: 'image' } }];
  await work.run(offer(), { kind: 'generate', image: picture, topology: 'quad' });
  await vi.waitFor(() => expect(work.history.state.getState().isReading).toBe(false));
  expect(work.knownFile({ model: known(), animationId: null, format: 'glb' })).toBe(urlOf('robot.glb'));
});

it('knows an animation before the service lists it, and its files', async () => {
  messages = [{ id: 70, content: { mode: 'auto_rig', result: urlOf('rigged.glb') } }];
  await work.history.read(offer().context);
  answer('/animation-retarget', 70, 'walk.glb');
  await work.run(offer(), { kind: 'animation', model: known(), identifier: 'preset:biped:walk' });
  const file = (format: string) => ({ model: known(), animationId: 'preset:biped:walk', format });
  answer('/convert', 70, 'walk.fbx');
  await work.resolveDownloadUrl(offer(), file('fbx'));
  await work.history.read(offer().context, { isDoubted: true });
  const formats = ['glb', 'fbx', 'usdz'];
  expect(formats.map((format) => work.knownFile(file(format)))).toEqual([urlOf('walk.glb'), urlOf('walk.fbx'), null]);
});

it('does one thing at a time, and nothing for an account that has gone', async () => {
  let reply = (_: unknown) => {};
  app.server.on('POST', ROOT, () => new Promise((resolve) => (reply = resolve)));
  const generate = () => work.run(offer(), { kind: 'generate', image: picture, topology: 'quad' });
  const first = generate();
  expect(await generate()).toBeNull();
  expect(work.state.getState().entries).toHaveLength(1);
  await vi.waitFor(() => expect(app.server.to(ROOT)).toHaveLength(1));
  reply({ workChannelId: 9, workChannelMessageId: 70, status: 'completed', content: { result: urlOf('a.glb') } });
  expect(await first).toMatchObject({ workChannelMessageId: 70 });

  SessionStore.setState({ accountId: 'bob' });
  expect(await generate()).toBeNull();
  expect(app.server.to(ROOT)).toHaveLength(1);

  // Ann's account id has changed with her first purchase.
  SessionStore.setState({ accountId: 'key_ann', otherId: 'ann' });
  void generate();
  expect(run().phase).toBe('running');
  SessionStore.setState({ otherId: null });
});

it('holds the histories of those alone that were read last', async () => {
  messages = [{ id: 70, content: { mode: 'image', result: urlOf('a.glb') } }];
  const works: ThreeDWork[] = [];
  for (let visit = 0; visit < 10; visit += 1) {
    start();
    works.push(work);
    await work.history.read(offer().context);
  }
  const known = works.map(({ history }) => history.state.getState().entries.length);
  expect(known).toEqual([0, 0, 1, 1, 1, 1, 1, 1, 1, 1]);
});

it('refuses what a model does not allow, before anything is paid for', async () => {
  messages = [{ id: 70, content: { mode: 'auto_rig', result: urlOf('rigged.glb') } }];
  await work.history.read(offer().context);
  const model = known();
  const file = { model, animationId: null, format: 'obj' };
  for (const operation of [
    { kind: 'remesh', model, topology: 'quad', faceLimit: 5000 },
    { kind: 'texture', model, image: picture, pbr: false },
    { kind: 'rig', model, versionKey: 'v1', rigType: 'biped' },
    { kind: 'download', ...file },
  ] as const) {
    work.state.setState({ run: { phase: 'idle' } });
    expect(await work.run(offer(), operation)).toBeNull();
    expect(run().phase).toBe('failed');
  }
  await expect(work.findSource(offer(), file)).rejects.toThrow('이 포맷으로 변환할 수 없어요');
  expect(app.server.requests.filter(({ method }) => method === 'POST')).toEqual([]);
});

it('believes the reading of the history that began last', async () => {
  const answers: ((items: unknown[]) => void)[] = [];
  vi.spyOn(service, 'listHistory').mockImplementation(
    () =>
      new Promise((resolve) => answers.push((items) => resolve({ items, nextCursor: null, hasNext: false } as never))),
  );
  const old = work.history.read(offer().context);
  const latest = work.history.read(offer().context);
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  const item = { id: 70, status: 'completed', role: 'assistant', createdAt: '', content: { result: urlOf('new.glb') } };
  answers[1]?.([item]);
  await latest;
  answers[0]?.([]);
  await old;
  expect(work.history.state.getState()).toMatchObject({ entries: [{ id: 'msg_3d_70' }], isReading: false });

  const late = work.history.read(offer().context);
  await vi.waitFor(() => expect(answers).toHaveLength(3));
  work.forget(['msg_3d_70']);
  answers[2]?.([item]);
  await late;
  expect(work.history.state.getState().entries).toEqual([]);
});

it('shows a new model, unless people prepare an order for another one, and then as soon as they turn away', async () => {
  const robot = await generate(70, 'robot.glb');
  const viewed = () => known(work.state.getState().viewed.entryId).output.name;
  work.holdView({ entryId: robot.entry.id, animationId: null });
  answer('/remesh', 71, 'mesh.glb');
  messages.unshift({ id: 71, content: { mode: 'remesh', result: urlOf('mesh.glb') } });
  await work.run(offer(), { kind: 'remesh', model: robot, topology: 'quad', faceLimit: 5000 });
  expect(viewed()).toBe('mesh.glb');

  // The result of work on an older model, which people may begin before they open the mesh.
  answer('/remesh', 72, 'other.glb');
  messages.unshift({ id: 72, content: { mode: 'remesh', result: urlOf('other.glb') } });
  await work.run(offer(), { kind: 'remesh', model: robot, topology: 'quad', faceLimit: 900 });
  expect(viewed()).toBe('mesh.glb');
  work.holdView(null);
  expect(viewed()).toBe('other.glb');

  // Whoever comes back begins anew.
  work.view({ entryId: robot.entry.id, animationId: null });
  expect([viewed(), run().phase]).toEqual(['robot.glb', 'made']);
  work.leave();
  expect([viewed(), run().phase]).toEqual(['other.glb', 'idle']);
});

it('converts and saves the model that was asked for, whatever was made since', async () => {
  const robot = await generate(70, 'robot.glb');
  await generate(71, 'wizard.glb');
  answer('/convert', 70, 'robot.obj');
  const file = { model: robot, animationId: null, format: 'obj' };
  expect(await work.findSource(offer(), file)).toMatchObject({ sourceUrl: urlOf('robot.obj') });
  expect(app.server.to(`${ROOT}/convert`)[0]?.body).toMatchObject({ sourceMessageId: 70 });
  expect(known().output.url).toBe(urlOf('wizard.glb'));
  // Nobody pays for it again, though the history tells nothing of it.
  await work.findSource(offer(), file);
  expect(app.server.to(`${ROOT}/convert`)).toHaveLength(1);
});

it('copies the project’s model, and the service’s while the project has only a part of it', async () => {
  const file = { model: await generate(70, 'robot.glb'), animationId: null, format: 'glb' };
  const [path = ''] = app.results();
  const whole = Uint8Array.from([...Buffer.from('glTF'), 2, 0, 0, 0, 12, 0, 0, 0]);
  await app.disk.writeFileBytes(path, whole);
  expect(await work.findSource(offer(), file)).toEqual({ sourceUrl: urlOf('robot.glb'), sourcePath: path });
  await app.disk.writeFileBytes(path, whole.slice(0, 8));
  expect(await work.findSource(offer(), file)).toEqual({ sourceUrl: urlOf('robot.glb') });
});

it('leaves one file where people save a conversion that is still arriving', async () => {
  const robot = await generate(70, 'robot.glb');
  answer('/convert', 70, 'robot.obj');
  const download = app.disk.downloadToFile.bind(app.disk);
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => (arrive = resolve));
  vi.spyOn(app.disk, 'downloadToFile').mockImplementation(async (...file) => {
    await arrived;
    return download(...file);
  });
  const file = { model: robot, animationId: null, format: 'obj' };
  const url = await work.resolveDownloadUrl(offer(), file);
  const kept = work.keepFile(offer(), file, url ?? '', 'robot.obj');
  arrive();
  await kept;
  await vi.waitFor(async () => expect((await app.jobs())[0]?.status).toBe('succeeded'));
  expect(app.results().filter((path) => path.endsWith('.obj'))).toEqual(['/games/Moon/3d/robot.obj']);
});

it.each([
  ['its message', { workChannelMessageId: 70 }],
  ['only its job', { asyncJobId: 'a1' }],
])('shows after a new start what is being made, until the history has it, where %s is known', async (_what, reply) => {
  app.server.on('POST', ROOT, () => ({ workChannelId: 9, ...reply }));
  const job = { asyncJobId: 'a1', jobStatus: 'completed', workChannelId: 9, workChannelMessageId: 70 };
  app.server.on('GET', `${ROOT}/jobs/a1`, () => job);
  void work.run(offer(), { kind: 'generate', image: picture, topology: 'quad' });
  await vi.waitFor(async () => expect((await app.jobs())[0]?.status).toBe('running'));
  app.restart();
  start();
  await work.resume(offer().context);
  const statuses = () => work.state.getState().entries.map(({ status }) => status);
  expect(statuses()).toEqual(['pending']);
  expect(run().phase).toBe('idle');

  messages = [{ id: 70, content: { mode: 'image', result: urlOf('robot.glb') } }];
  await service.recoverPendingOperations();
  queueRevisionStore.getState().bump();
  await vi.waitFor(() => expect(statuses()).toEqual([]));
});

it('has nobody pay again for a file that was being converted when the application ended', async () => {
  const model = await generate(70, 'robot.glb');
  app.server.on('POST', `${ROOT}/convert`, () => ({ workChannelId: 9, workChannelMessageId: 71 }));
  const file = { model, animationId: null, format: 'obj' };
  void work.resolveDownloadUrl(offer(), file);
  await vi.waitFor(async () => expect((await app.jobs())[0]?.status).toBe('running'));
  app.restart();
  start();
  await work.resume(offer().context);
  const isAwaited = () => [file, { ...file, format: 'fbx' }].map((each) => work.isAwaited(each));
  expect(isAwaited()).toEqual([true, false]);

  messages.unshift({ id: 71, content: { mode: 'convert', source_message_id: 70, result: urlOf('robot.obj') } });
  await service.recoverPendingOperations();
  queueRevisionStore.getState().bump();
  await vi.waitFor(() => expect(isAwaited()).toEqual([false, false]));
});

it('still warns after a new start of a conversion that nobody has answered', async () => {
  const model = await generate(70, 'robot.glb');
  app.server.on('POST', `${ROOT}/convert`, () => new Promise(() => {}));
  void work.resolveDownloadUrl(offer(), { model, animationId: null, format: 'obj' });
  await vi.waitFor(() => expect(app.server.to(`${ROOT}/convert`)).toHaveLength(1));
  app.restart();
  start();
  await work.resume(offer().context);
  const { entries } = work.state.getState();
  expect(entries).toMatchObject([{ status: 'error', error: expect.stringContaining('No answer came.') }]);
  await work.history.read(offer().context);
  expect(known().entry.id).toBe('msg_3d_70');

  messages.unshift({ id: 71, content: { mode: 'convert', source_message_id: 70, result: urlOf('robot.obj') } });
  await service.recoverPendingOperations();
  queueRevisionStore.getState().bump();
  await vi.waitFor(() => expect(work.state.getState().entries).toEqual([]));
});
