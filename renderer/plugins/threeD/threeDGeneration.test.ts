import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ApiError } from '../../core/api/apiError';
import { MockThreeDGenerationService } from '../../withoutHost/mockThreeDGenerationService';
import { startGenerationApp } from '../testing/generationApp';
import { HttpThreeDGenerationService } from './httpThreeDGenerationService';
import { resolveResultUrlForFormat } from './resultUrl';
import { ThreeDHistoryContent } from './threeDRecords';

const ROOT = '/plugins/3d-generator';
const JOB = `${ROOT}/jobs/a%2F1`;
const CHANNEL = '/ai-workspace/work-channels/9/history';
const accepted = { asyncJobId: 'a/1', workChannelId: 9, workChannelMessageId: 70 };
const statusOf = (jobStatus: string, more: object = {}) => ({ ...accepted, jobStatus, ...more });
const url = 'https://files.example/model.glb';

let app: Awaited<ReturnType<typeof startGenerationApp>>;
let service: HttpThreeDGenerationService;

beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  app = await startGenerationApp();
  for (const path of ['', '/texture', '/remesh', '/convert', '/auto-rig', '/animation-retarget']) {
    app.server.on('POST', ROOT + path, () => accepted);
  }
  service = new HttpThreeDGenerationService(app.ports);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const context = () => app.contextOf('three_d.ai_maker');
const latestJob = async () => (await app.jobs())[0];
const whenRunning = () => vi.waitFor(async () => expect(await latestJob()).toMatchObject({ status: 'running' }));
const picture = (name: string) => new File(['picture'], name, { type: 'image/png' });

function generate() {
  const images = { left: picture('left.png'), image: picture('hero.png') };
  const done = service.generate({ context: context(), viewMode: 'multi', topology: 'quad', images });
  done.catch(() => {});
  return done;
}

const historyItem = (id: number, more: object = {}) => ({
  id,
  categoryCode: 'THREE_DIMENSION_GENERATION',
  pluginKey: 'GENERAL_3D_GENERATOR',
  role: 'assistant',
  status: 'completed',
  createdAt: '2026-06-18T12:00:00Z',
  content: {},
  ...more,
});

const said = (id: number) => historyItem(id, { content: 'Understood.' });

it('makes a model from pictures', async () => {
  const done = generate();
  await whenRunning();
  const [{ form } = {}] = app.server.to(ROOT);
  expect(Object.entries(form?.fields ?? {}).flat()).toEqual([
    'projectId',
    '7',
    'viewMode',
    'multi',
    'topology',
    'quad',
  ]);
  expect(form?.files?.map(({ field, filename }) => [field, filename])).toEqual([
    ['image', 'hero.png'],
    ['leftImage', 'left.png'],
  ]);
  app.stream.emit('streaming', 70, undefined, 9);
  app.stream.emit('completed', 70, { result: url }, 9);
  const { kept, ...result } = await done;
  expect(result).toMatchObject({ workChannelMessageId: 70, resultUrl: url, entry: { id: 'msg_3d_70' } });
  expect(await kept).toMatchObject({ isKept: true });
  expect(app.results()).toEqual([expect.stringMatching(/^\/games\/Moon\/3d\/GENERAL_3D_GENERATOR_.*\.glb$/)]);
  expect(await latestJob()).toMatchObject({ label: '3D model (multi)', status: 'succeeded', result: { url } });
});

it('works on a result in the channel that the history shows it in', async () => {
  const items = [historyItem(33, { workChannelId: 4, content: { result: url } }), historyItem(34, { pluginKey: 'X' })];
  app.server.on('GET', '/ai-workspace/projects/7/history', () => ({ items }));
  expect((await service.listHistory(context(), { limit: 1 }))?.items.map(({ id }) => id)).toEqual([33]);

  const source = { context: context(), sourceMessageId: 33 };
  const running = [
    service.remesh({ context: context(), input: url, topology: 'tri', faceLimit: 5000 }),
    service.texture({ context: context(), input: '33', referenceType: 'image', images: {} }),
    service.convert({ ...source, format: 'fbx', animationIdentifier: '' }),
    service.autoRig({ ...source, versionKey: 'v1', rigType: 'biped' }),
    service.animationRetarget({ ...source, animationIdentifier: 'walk' }),
  ];
  const statuses = async () => (await app.jobs()).map(({ status }) => status);
  await vi.waitFor(async () => expect(await statuses()).toEqual(running.map(() => 'running')));
  app.stream.emit('completed', 70, { result: url }, 9);
  await Promise.all(running);

  const place = { workChannelId: 4, projectId: 7 };
  const bodyOf = (action: string) => app.server.to(`${ROOT}/${action}`)[0]?.body;
  expect(bodyOf('remesh')).toEqual({ ...place, input: url, topology: 'tri', faceLimit: 5000 });
  expect(bodyOf('convert')).toEqual({ ...place, sourceMessageId: 33, format: 'fbx' });
  const rig = { ...place, sourceMessageId: 33, versionKey: 'v1', rigType: 'biped', spec: 'tripo', outFormat: 'glb' };
  expect(bodyOf('auto-rig')).toEqual(rig);
  expect(bodyOf('animation-retarget')).toMatchObject({ ...place, animations: ['walk'], outFormat: 'glb' });
  const texture = { workChannelId: '4', projectId: '7', referenceType: 'image', input: '33', pbr: 'false' };
  expect(app.server.to(`${ROOT}/texture`)[0]?.form?.fields).toEqual(texture);
  expect((await app.jobs()).map(({ label }) => label)).toContain('3D remesh (tri · 5,000 faces)');
});

it('takes a conversion that was made before, and refuses work on nothing', async () => {
  const convert = () => service.convert({ context: context(), sourceMessageId: 33, format: 'fbx' });
  await expect(convert()).rejects.toThrow('Run a generation first — this channel has no server workspace yet.');
  await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
  app.server.on('POST', `${ROOT}/convert`, () => ({
    workChannelId: 9,
    status: 'completed',
    result: url,
    cached: true,
  }));
  const { kept, ...made } = await convert();
  expect(made).toMatchObject({ workChannelMessageId: null, resultUrl: url });
  await kept;
  expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } });
});

it.each([
  ['ended by the service', () => app.stream.emit('failed', 70, undefined, 9), { messageId: 70 }, 'failed'],
  ['answered with half a reply', () => {}, { name: 'GenerationUnanswered' }, 'result_unconfirmed'],
])('says what is known of an operation that was %s', async (_what, end, expected, status) => {
  if ('name' in expected) app.server.on('POST', ROOT, () => '{"workChannelId": 9, "work');
  const done = generate();
  if (!('name' in expected)) await whenRunning();
  end();
  await expect(done).rejects.toMatchObject(expected);
  expect(await latestJob()).toMatchObject({ status });
});

it('leaves people free after a minute without an answer, and looks half an hour for the model', async () => {
  vi.useFakeTimers();
  let items = [historyItem(60)];
  app.server.on('GET', '/ai-workspace/projects/7/history', () => ({ items }));
  app.server.on('GET', CHANNEL, () => ({ items }));
  app.server.on('POST', ROOT, () => '{"workChannelId": 9, "work');
  const done = generate();
  await vi.advanceTimersByTimeAsync(65_000);
  await expect(done).rejects.toMatchObject({ name: 'GenerationUnanswered' });

  await vi.advanceTimersByTimeAsync(25 * 60_000);
  await service.recoverPendingOperations();
  expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
  // This service lists work once it has ended.
  const content = { view_mode: 'multi', topology: 'quad', result: url };
  items = [historyItem(70, { workChannelId: 9, content }), ...items];
  await service.recoverPendingOperations();
  expect(await latestJob()).toMatchObject({ status: 'succeeded' });
  expect(app.results()).toHaveLength(1);
});

it.each(['followed', 'found after a restart'])('takes no model that was %s for the next one', async (how) => {
  const models = new Map([
    [70, 'https://x/first.glb'],
    [71, 'https://x/second.glb'],
  ]);
  const listed = [70];
  const list = () => ({
    items: listed.map((id) =>
      historyItem(id, {
        workChannelId: 9,
        content: { view_mode: 'multi', topology: 'quad', result: models.get(id) },
      }),
    ),
  });
  app.server.on('GET', CHANNEL, list);
  app.server.on('GET', JOB, () => statusOf('succeeded'));
  app.server.on('POST', ROOT, () => ({ workChannelId: 9, asyncJobId: 'a/1' }));
  const first = generate();
  await whenRunning();
  if (how !== 'followed') {
    app.restart();
    service = new HttpThreeDGenerationService(app.ports);
    await service.recoverPendingOperations();
    // What has ended with the application learns nothing more.
    app.server.on('GET', JOB, () => new Promise(() => {}));
  } else {
    app.stream.emit('completed', 70, {}, 9);
    await (await first).kept;
  }
  expect(await latestJob()).toMatchObject({ status: 'succeeded' });

  let looks = 0;
  app.server.on('GET', '/ai-workspace/projects/7/history', () => {
    looks += 1;
    // Over a connection that is slow as well.
    if (looks === 1) throw new ApiError('TIMEOUT', 0, null, 'TIMEOUT');
    // The list trails the event.
    if (looks === 3) listed.unshift(71);
    return list();
  });
  app.server.on('POST', ROOT, () => {
    app.stream.emit('completed', 71, { result: models.get(71) }, 9);
    return '{"workChannelId": 9, "work';
  });
  const second = await generate();
  expect(second).toMatchObject({ workChannelMessageId: 71, resultUrl: models.get(71) });
  await second.kept;
  expect(app.results()).toHaveLength(2);
});

describe('a job of the service', () => {
  it('is asked for when the stream is back', async () => {
    app.server.on('GET', JOB, () => statusOf('succeeded'));
    const done = generate();
    await whenRunning();
    app.server.on('GET', CHANNEL, () => ({ items: [historyItem(70, { content: { result: url } })] }));
    app.stream.reopen();
    expect(await done).toMatchObject({ workChannelMessageId: 70, resultUrl: url });
  });

  it('is asked for when the reply names nothing else', async () => {
    app.server.on('POST', ROOT, () => ({ workChannelId: 9, asyncJobId: 'a/1' }));
    app.server.on('GET', CHANNEL, () => ({ items: [historyItem(70, { content: { result: url } })] }));
    const answers = ['running', 'completed'];
    app.server.on('GET', JOB, () => statusOf(answers.shift() ?? 'completed'));
    const done = generate();
    await whenRunning();
    app.stream.emit('completed', 70, { result: url }, 9);
    expect(await done).toMatchObject({ workChannelMessageId: 70, resultUrl: url, entry: { id: 'msg_3d_70' } });
  });

  it.each([
    ['nothing', [], 'a/1'],
    ['it as running', [historyItem(70, { status: 'pending' })], 'a/1'],
    ['what was said on the way', [said(70)], 'a/1'],
    ['what was said on the way, and the job has no number', [said(70)], undefined],
  ])('stays open while the history still lists %s', async (_what, items, asyncJobId) => {
    vi.useFakeTimers({ shouldAdvanceTime: true });
    app.server.on('POST', ROOT, () => ({ ...accepted, asyncJobId }));
    app.server.on('GET', CHANNEL, () => ({ items }));
    const done = generate();
    await whenRunning();
    app.stream.emit('completed', 70, {}, 9);
    await vi.advanceTimersByTimeAsync(30_000);
    await expect(done).rejects.toMatchObject({ name: 'GenerationResultUnconfirmed' });
    await service.recoverPendingOperations();
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
    app.server.on('GET', JOB, () => statusOf('succeeded'));
    app.server.on('GET', CHANNEL, () => ({ items: [said(70), historyItem(70, { content: { result: url } })] }));
    await service.recoverPendingOperations();
    expect(app.results()).toHaveLength(1);
  });

  it('is told apart from others that are written into the same model', async () => {
    const states = new Map([
      ['walk', 'running'],
      ['run', 'running'],
    ]);
    await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
    app.server.on('POST', `${ROOT}/animation-retarget`, ({ body }) => {
      const [asyncJobId] = (body as { animations: string[] }).animations;
      return { ...accepted, asyncJobId };
    });
    for (const asyncJobId of states.keys()) {
      const answer = () => statusOf(states.get(asyncJobId) ?? '', { asyncJobId });
      app.server.on('GET', `${ROOT}/jobs/${asyncJobId}`, answer);
    }
    const animate = (animationIdentifier: string) =>
      service.animationRetarget({ context: context(), sourceMessageId: 70, animationIdentifier });
    const [walk, run] = [animate('walk'), animate('run')];
    const running = async () => (await app.jobs()).filter(({ status }) => status === 'running').length;
    await vi.waitFor(async () => expect(await running()).toBe(2));

    states.set('run', 'completed');
    app.stream.emit('completed', 70, { result: 'https://x/run.glb' }, 9);
    expect(await run).toMatchObject({ workChannelMessageId: 70, resultUrl: 'https://x/run.glb' });
    expect(await running()).toBe(1);
    states.set('walk', 'completed');
    const animations = { walk: { status: 'completed', result: 'https://x/walk.glb' } };
    app.server.on('GET', CHANNEL, () => ({ items: [historyItem(70, { content: { mode: 'auto_rig', animations } })] }));
    app.stream.emit('completed', 70, { result: 'https://x/other.glb' }, 9);
    // Which of the two addresses is its own, the history knows.
    expect(await walk).toMatchObject({ workChannelMessageId: 70, resultUrl: 'https://x/walk.glb' });
  });

  it.each([
    ['succeeded', { status: 'succeeded', progress: 100 }],
    ['canceled', { status: 'canceled', progress: 10 }],
    ['failed', { status: 'failed', errorMessage: 'No arms were found.' }],
    ['queued', { status: 'result_unconfirmed' }],
    ['succeeded', { status: 'succeeded', progress: 100 }, null],
    ['failed', { status: 'failed', errorMessage: 'No arms were found.' }, null],
  ])('that has %s while the application was closed', async (jobStatus, expected, named?: null) => {
    app.server.on('POST', ROOT, () => ({ ...accepted, workChannelMessageId: named === null ? null : 70 }));
    app.server.on('GET', JOB, () => statusOf(jobStatus));
    const content = { result: url, error: { message: 'No arms were found.' } };
    app.server.on('GET', CHANNEL, () => ({ items: [historyItem(70, { content })] }));
    void generate();
    await whenRunning();
    // What this service follows itself is left alone.
    await service.recoverPendingOperations();
    expect(app.server.to(JOB)).toEqual([]);

    app.restart();
    service = new HttpThreeDGenerationService(app.ports);
    app.signIn('bob');
    await service.recoverPendingOperations();
    expect(app.server.to(JOB)).toEqual([]);
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });

    app.signIn('ann');
    await Promise.all([service.recoverPendingOperations(), service.recoverPendingOperations()]);
    expect(app.server.to(JOB)).toHaveLength(1);
    expect(await latestJob()).toMatchObject(expected);
    expect(app.results()).toHaveLength(jobStatus === 'succeeded' ? 1 : 0);
  });

  it('is never settled by the answer about another', async () => {
    app.server.on('GET', JOB, () => statusOf('succeeded', { workChannelId: 10 }));
    void generate();
    await whenRunning();
    app.restart();
    await new HttpThreeDGenerationService(app.ports).recoverPendingOperations();
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
  });
});

it('pays once for a file whose request was answered with nothing, also when the application was killed then', async () => {
  await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
  const converted_results: Record<string, object> = {};
  const content = { result: url, converted_results };
  app.server.on('GET', CHANNEL, () => ({ items: [historyItem(70, { content })] }));
  const entry = { id: 'msg_3d_70', createdAt: '2026-06-18T12:00:00Z', outputs: [], creditCost: 0 };
  const inputs = { prompt: '', referenceCount: 0, dropdowns: {}, curation: {} };
  await app.ports.mediaHistory.archiveEntry(context(), { ...entry, inputs });
  const convert = (format: string) =>
    service.convert({ context: context(), sourceMessageId: 70, format, name: 'robot' });

  const lost = (format: string) => () => {
    converted_results[format] = { status: 'running', requested_format: format };
    return '{"workChannelId": 9, "work';
  };
  app.server.on('POST', `${ROOT}/convert`, lost('obj'));
  const done = convert('obj');
  await whenRunning();
  app.stream.emit('completed', 70, { result: 'https://x/robot.obj' }, 9);
  await (await done).kept;
  expect(app.results()).toEqual(['/games/Moon/3d/robot.obj']);

  app.server.on('POST', `${ROOT}/convert`, () => {
    lost('fbx')();
    return new Promise(() => {});
  });
  void convert('fbx');
  await vi.waitFor(() => expect(converted_results).toHaveProperty('fbx'));
  app.restart();
  service = new HttpThreeDGenerationService(app.ports);
  converted_results.fbx = { status: 'completed', requested_format: 'fbx', result: 'https://x/robot.fbx' };
  await service.recoverPendingOperations();
  expect(await latestJob()).toMatchObject({ status: 'succeeded' });
  expect(app.results()).toEqual(['/games/Moon/3d/robot.obj', '/games/Moon/3d/robot.fbx']);
  expect(app.server.to(`${ROOT}/convert`)).toHaveLength(2);
});

describe('a conversion', () => {
  it('is never sent while the service gives no answers', async () => {
    await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
    app.server.on('GET', '/ai-workspace/projects/7/history', () => {
      throw new ApiError('NETWORK_ERROR', 0, { networkCode: 'ERR_CONNECTION_RESET' }, 'NETWORK_ERROR');
    });
    const done = service.convert({ context: context(), sourceMessageId: 70, format: 'obj' });
    await expect(done).rejects.toMatchObject({ code: 'NETWORK_ERROR' });
    expect(app.server.to(`${ROOT}/convert`)).toEqual([]);
  });

  it.each([
    ['whose job is known', { asyncJobId: 'a/1' }, 'obj', 'https://x/robot.obj'],
    ['whose job has no number', {}, 'obj', 'https://x/robot.obj'],
    // Only the event of another one has come.
    ['that the history lists late', { asyncJobId: 'a/1' }, 'late', null],
  ])('%s gets its own file, though another one of the model ends at the same time', async (_what, reply, key, own) => {
    vi.useFakeTimers({ shouldAdvanceTime: true });
    await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
    const converted = (format: string) => ({
      status: 'completed',
      requested_format: format,
      result: `https://x/robot.${format}`,
    });
    const content = { result: url, converted_results: { fbx: converted('fbx'), [key]: converted(key) } };
    app.server.on('GET', CHANNEL, () => ({ items: [historyItem(70, { content })] }));
    app.server.on('GET', JOB, () => statusOf('completed'));
    app.server.on('POST', `${ROOT}/convert`, () => ({ workChannelId: 9, workChannelMessageId: 70, ...reply }));
    const done = service.convert({ context: context(), sourceMessageId: 70, format: 'obj' });
    const resultUrl = done.then(
      (result) => result.resultUrl,
      () => null,
    );
    await whenRunning();
    app.stream.emit('completed', 70, { result: 'https://x/robot.fbx' }, 9);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await resultUrl).toBe(own);
  });

  const obj = 'https://x/robot.obj';
  const status = 'completed';
  const inModel = { converted_results: { obj: { status, requested_format: 'obj', result: obj } } };
  const ofModel = { mode: 'convert', source_message_id: 70, result: obj, result_format: 'obj' };

  it.each([
    ['the model, which the reply names', { workChannelMessageId: 70 }, inModel, null],
    ['the model, where the reply names another message', { workChannelMessageId: 71 }, inModel, {}],
    ['a message of its own', { workChannelMessageId: 71 }, {}, { result: obj }],
    ['a message that says whose it is, where the reply names none', { workChannelMessageId: null }, {}, ofModel],
    ['a message with nothing but the file, where the reply names none', {}, {}, { result: obj, result_format: 'obj' }],
    ['the model, where the reply names no message', {}, inModel, null],
    ['a message of its own, and the reply is lost', null, {}, ofModel],
  ])('is saved with its model when the service tells of it in %s', async (_where, reply, more, own) => {
    await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
    let items = [historyItem(70, { content: { mode: 'image', result: url } })];
    app.server.on('GET', CHANNEL, () => ({ items }));
    app.server.on('GET', '/ai-workspace/projects/7/history', () => ({ items }));
    app.server.on('POST', `${ROOT}/convert`, () => {
      const model = historyItem(70, { content: { mode: 'image', result: url, ...more } });
      // Under the numbers of both stands what was said on the way, too.
      items = own ? [said(71), historyItem(71, { content: own }), said(70), model] : [said(70), model];
      return reply ? { workChannelId: 9, ...reply } : '{"workChannelId": 9, "work';
    });
    const done = service.convert({ context: context(), sourceMessageId: 70, format: 'obj', name: 'robot' });
    await whenRunning();
    app.stream.emit('completed', own ? 71 : 70, {}, 9);
    expect(await done).toMatchObject({ resultUrl: obj, entry: null });
    expect(await (await done).kept).toEqual({ isKept: true });
    expect(app.results()).toEqual(['/games/Moon/3d/robot.obj']);
    // The project has never had the model itself.
    const [entry] = await app.ports.mediaHistory.listEntries(context());
    expect(entry).toMatchObject({ id: 'msg_3d_70', outputs: [{ url }, { url: obj, name: 'robot.obj' }] });
  });
});

it('waits for the message of a conversion, though that of another animation is there', async () => {
  await app.ports.projects.save({ ...app.project, pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: 9 } } });
  const copy = (id: number, name: string) =>
    historyItem(id, {
      content: { mode: 'convert', source_message_id: 70, result: `https://x/${name}.fbx`, result_format: 'fbx' },
    });
  let items = [historyItem(70, { content: { mode: 'auto_rig', result: url } })];
  app.server.on('GET', CHANNEL, () => ({ items }));
  app.server.on('GET', '/ai-workspace/projects/7/history', () => ({ items }));
  app.server.on('POST', `${ROOT}/convert`, () => ({ workChannelId: 9, workChannelMessageId: 72 }));
  const done = service.convert({ context: context(), sourceMessageId: 70, animationIdentifier: 'run', format: 'fbx' });
  await whenRunning();
  // Somebody else's, or one that was listed late.
  items = [copy(71, 'walk'), ...items];
  app.stream.emit('completed', 72, {}, 9);
  setTimeout(() => {
    items = [copy(72, 'run'), ...items];
  }, 100);
  expect(await done).toMatchObject({ workChannelMessageId: 72, resultUrl: 'https://x/run.fbx' });
});

it('reads rigs and animations however the service writes them', async () => {
  const rig = { id: 1, provider: 'tripo', versionKey: 'v1', displayName: 'Biped', status: 'active' };
  app.server.on('GET', `${ROOT}/rig-catalogs`, () => [rig]);
  expect(await service.listRigCatalogs()).toEqual([{ ...rig, rigTypes: [] }]);
  const presets = [
    { identifier: 'walk', preview_url: url },
    { identifier: 'run', display_name: 'Run', previewUrl: null },
  ];
  const catalog = { source_message_id: 33, rigType: 'biped', categories: [{ category: 'moves', presets }] };
  app.server.on('GET', `${ROOT}/animation-presets`, () => catalog);
  const read = await service.listAnimationPresets(33);
  expect(read).toMatchObject({ sourceMessageId: 33, rigType: 'biped', rigVersionKey: '' });
  expect(read.categories[0]?.presets).toEqual([
    { identifier: 'walk', displayName: 'walk', previewUrl: url },
    { identifier: 'run', displayName: 'Run', previewUrl: undefined },
  ]);
  app.server.on('GET', `${ROOT}/animation-presets`, () => 'none');
  expect(await service.listAnimationPresets(33)).toMatchObject({ sourceMessageId: 0, categories: [] });
});

it.each([
  [{ result: 'https://x/model.glb?v=1.2' }, '.GLB', 'https://x/model.glb?v=1.2'],
  [{ result: 'https://x.y/model', result_format: '.Fbx' }, 'fbx', 'https://x.y/model'],
  [{ result: url, converted_results: { 'fbx:walk': 'https://x/walk.fbx' } }, 'fbx', 'https://x/walk.fbx'],
  [{ converted_results: { a: { status: 'completed', requested_format: 'obj', result: url } } }, 'obj', url],
  [{ converted_results: { a: { status: 'running', requested_format: 'obj', result: url } } }, 'obj', null],
  [{ converted_results: 'odd', result: null }, 'obj', null],
  // One odd conversion hides no other, and a field that is missing no file.
  [{ converted_results: { a: null, obj: { status: 'completed', requested_format: null, result: url } } }, 'obj', url],
])('finds the model in a format %#', (content, format, expected) => {
  expect(resolveResultUrlForFormat(ThreeDHistoryContent.parse(content), format)).toBe(expected);
});

it('plays the service where there is none', async () => {
  vi.useFakeTimers();
  const mock = new MockThreeDGenerationService(app.ports.mediaHistory);
  const finished = async <T>(operation: Promise<T>) => {
    await vi.runAllTimersAsync();
    return operation;
  };
  const source = { context: context(), sourceMessageId: 1001 };
  expect(await finished(mock.animationRetarget({ ...source, animationIdentifier: 'walk' }))).toMatchObject({
    workChannelMessageId: null,
    resultUrl: null,
  });
  const made = await finished(mock.generate({ context: context(), viewMode: 'single', topology: 'tri', images: {} }));
  expect(made).toMatchObject({ workChannelMessageId: 1001, resultUrl: '/models/character.fbx' });
  await finished(mock.autoRig({ ...source, versionKey: 'v1', rigType: 'biped' }));
  await finished(mock.animationRetarget({ ...source, animationIdentifier: 'walk' }));
  await finished(mock.convert({ ...source, animationIdentifier: 'walk', format: 'fbx' }));
  const { items } = await mock.listHistory(context(), { sortOrder: 'asc' });
  expect(items.map(({ content }) => content.asset_state)).toEqual([undefined, 'rigged']);
  expect(items[0]?.content.animations.walk?.converted_results).toEqual({ fbx: '/models/character.fbx' });
  await mock.deleteHistory(context(), [1001]);
  expect((await mock.listHistory(context())).items.map(({ id }) => id)).toEqual([1002]);
  vi.useRealTimers();
});
