import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { readServiceClock } from '../../../core/api/serviceClock';
import type { AppServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { gate } from '../../../core/testing/gate';
import type { Project } from '../../../projects/model/project';
import { queueRevisionStore } from '../../../projects/model/revisionStores';
import { createGenerationJob } from '../../../projects/results/queueJobs';
import { GenerationUnanswered } from '../../generation/generationErrors';
import type { Kept } from '../../generation/keepResult';
import type { CurationQuestions, MediaGenerateRequest } from '../../generation/mediaGeneration';
import type { CurationAnswer, SpriteCurationRequest } from '../../generation/serviceReplies';
import { entry } from '../../history/testEntries';
import { getMediaInputConfig } from '../../inputs/mediaInputConfig';
import { MediaWork } from './mediaWork';

vi.mock('../pictures/referencePicture', () => ({ usablePicture: async (file: File) => file }));

beforeEach(() => {
  localStorage.clear();
  SessionStore.setState({ accountId: 'ann' });
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:1', revokeObjectURL: () => {} }));
});

const picture = (name: string) => new File(['.'], name, { type: 'image/png' });

function startWork(pluginType: string) {
  const requests: MediaGenerateRequest[] = [];
  const analysis = gate<CurationQuestions | null>();
  const file = gate<Blob>();
  const services = {
    mediaGeneration: {
      analyzeCuration: () => analysis.passed,
      generate: (request: MediaGenerateRequest) => {
        requests.push(request);
        return new Promise(() => {});
      },
    },
    remoteAssets: { readBlob: () => file.passed },
  } as unknown as AppServices;
  const category = pluginType.split('.')[0] as 'ui_icon';
  const config = getMediaInputConfig(pluginType, category);
  const plugin = { config, context: { projectId: 'prj_1', pluginType, pluginName: 'Maker', category } };
  const work = new MediaWork(services, config, 'ann', pluginType);
  const phase = () => work.state.getState().run.phase;
  return { services, work, inputs: work.inputs, plugin, requests, analysis, file, phase };
}

const groups = [{ id: 'mood', label: 'Mood', options: ['Calm', 'Wild'], allowCustom: true }];

it.each([
  ['the service reads the prompt', { groups: [], defaults: { object: ['sword'] } }, { object: ['sword'] }],
  ['people answer questions', { groups, defaults: {} }, { mood: ['Wild'] }],
])('makes what stood there at the press, whatever is entered while %s', async (_when, questions, curation) => {
  const { work, inputs, plugin, requests, analysis, phase } = startWork('ui_icon.ingame_icon');
  inputs.setPrompt('An old sword with a red gem');
  inputs.setDropdown('ratio', '1024x1024');
  inputs.setTransparentBackground(true);
  await inputs.addReferencesAt(0, [picture('sword.png')]);
  work.start(plugin);

  inputs.setPrompt('A shield made of ');
  inputs.setDropdown('ratio', '2048x1152');
  inputs.setTransparentBackground(false);
  inputs.removeReference(0);
  analysis.open(questions);
  if (questions.groups.length > 0) {
    await vi.waitFor(() => expect(work.state.getState().run).toMatchObject({ isAnalyzing: false }));
    inputs.setPrompt('');
    work.confirm({ mood: ['Wild'] });
  }
  await vi.waitFor(() => expect(phase()).toBe('making'));
  expect(requests).toMatchObject([
    {
      inputs: {
        prompt: 'An old sword with a red gem',
        background: true,
        referenceCount: 1,
        curation,
        dropdowns: { ratio: '1024x1024' },
      },
      referenceFiles: [{ name: 'sword.png' }],
    },
  ]);
});

it('costs what was shown at the press', async () => {
  const { work, inputs, plugin, requests } = startWork('sound.voice');
  inputs.setPrompt('Halt!');
  const [tier] = plugin.config.promptCreditTiers ?? [];
  const featureCreditCosts = { [tier!.feature]: 3 };
  work.start({ ...plugin, config: { ...plugin.config, featureCreditCosts } });
  inputs.setPrompt('x'.repeat(4000));
  expect(requests).toMatchObject([{ inputs: { prompt: 'Halt!' }, config: { creditCost: 3 } }]);
});

it('makes what has failed again from what still stands in the fields, and tells no more of the failure', async () => {
  const { work, inputs, plugin, services } = startWork('image.artwork');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const generate = vi.fn((_: MediaGenerateRequest) => Promise.reject(new Error('Busy.')));
  services.mediaGeneration.generate = generate;
  inputs.setPrompt('An old sword');
  await inputs.addReferencesAt(0, [picture('sword.png')]);
  work.start(plugin);
  const failed = [{ status: 'failed', error: 'Busy.', inputs: { prompt: 'An old sword' } }];
  await vi.waitFor(() => expect(work.state.getState().entries).toMatchObject(failed));
  work.start(plugin);
  expect(work.state.getState().entries).toMatchObject([{ status: 'pending' }]);
  const [first, second] = generate.mock.calls.map(([{ inputs, referenceFiles }]) => ({ inputs, referenceFiles }));
  expect(second).toEqual(first);
});

it('has the references of a result at once, for whoever reuses it before the service lists it', async () => {
  const { work, inputs, plugin, services } = startWork('image.artwork');
  const made = entry({ id: 'msg_40', inputs: { ...entry().inputs, referenceCount: 1 } });
  const references = [{ name: 'sword.png', localPath: '/game/.quorvel/sword.png' }];
  const saved = { ...made, inputs: { ...made.inputs, references } };
  const kept = gate<Kept>();
  services.mediaGeneration.generate = async () => ({ outputs: [], historyEntry: made, kept: kept.passed });
  inputs.setPrompt('A sword');
  work.start(plugin);
  await vi.waitFor(() => expect(work.state.getState().entries).toEqual([made]));
  kept.open({ isKept: true, entry: saved });
  await vi.waitFor(() => expect(work.state.getState().entries).toEqual([saved]));
});

it('comes before what the service made earlier, also where this computer’s clock is a day behind', () => {
  const { work, inputs, plugin } = startWork('image.artwork');
  const earlier = new Date(Date.now() + 86_400_000);
  readServiceClock(new Date(earlier.getTime() + 5000).toUTCString());
  onTestFinished(() => readServiceClock(new Date().toUTCString()));
  inputs.setPrompt('A sword');
  work.start(plugin);
  expect(work.state.getState().entries[0]!.createdAt > earlier.toISOString()).toBe(true);
});

it('is free as soon as people cancel at a question, and shows nothing of that sheet again', async () => {
  const { work, inputs, plugin, requests, phase } = startWork('sprite.sprite');
  inputs.setPrompt('A knight');
  await inputs.addReferencesAt(0, [picture('knight.png')]);
  work.start(plugin);
  const request = { type: 'curation_request', interactionId: 'i1', questions: [], expiresAt: '' };
  const ask = () =>
    requests[0]!.onSpriteCuration!(request as unknown as SpriteCurationRequest, new AbortController().signal);
  const asked: Promise<readonly CurationAnswer[] | null> = ask();
  expect(phase()).toBe('questioned');
  work.cancelQuestions();
  expect(await asked).toBeNull();
  expect([phase(), work.state.getState().entries]).toEqual(['idle', []]);
  work.start(plugin);
  expect([phase(), requests.length]).toEqual(['making', 2]);
});

it('shows a result in place of the failure when it is found after all', async () => {
  const { work, inputs, plugin, services } = startWork('image.artwork');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  let status = 'result_unconfirmed';
  services.queue = { list: async () => [{ id: 'job_1', status }] } as unknown as AppServices['queue'];
  const unanswered = Object.assign(new GenerationUnanswered(null), { jobId: 'job_1' });
  services.mediaGeneration.generate = () => Promise.reject(unanswered);
  inputs.setPrompt('A lighthouse');
  work.start(plugin);
  const statuses = () => work.state.getState().entries.map(({ status }) => status);
  await vi.waitFor(() => expect(statuses()).toEqual(['error']));
  queueRevisionStore.getState().bump();
  await Promise.resolve();
  // People who have seen it fail don't pay again because they were elsewhere meanwhile.
  work.fresh.dropFailed();
  expect(statuses()).toEqual(['error']);
  status = 'succeeded';
  queueRevisionStore.getState().bump();
  await vi.waitFor(() => expect(statuses()).toEqual([]));
});

it.each([
  ['is being made', { workChannelId: 9, requestMessageId: 70 }, 'msg_70', 'pending'],
  ['may be made', { sent: { category: 'IMAGE', after: 1, fields: {} } }, 'job_1', 'error'],
])('shows after a new start that something %s, until it is found', async (_what, result, id, status) => {
  const { work, services } = startWork('image.artwork');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const place = { projectId: 'prj_1', pluginType: 'image.artwork' };
  const job = { ...createGenerationJob({ ...place, pluginName: 'Artwork' }, 'A lighthouse'), id: 'job_1', result };
  const jobs = [{ ...job, status: 'result_unconfirmed' }];
  const old = { ...jobs[0], id: 'job_0', audit: { ...job.audit, createdAt: '2020-01-01T00:00:00Z' } };
  const list = vi.fn(async () => [...jobs, old]);
  services.queue = { list, listByProject: list } as unknown as AppServices['queue'];
  let project: Partial<Project> = { remoteConnectionAccess: 'other-account' };
  services.projects = { getById: async () => project } as unknown as AppServices['projects'];
  await work.fresh.resume(place);
  expect(work.state.getState().entries).toEqual([]);
  project = {};
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  list.mockRejectedValueOnce(new Error('EBUSY'));
  const resumed = work.fresh.resume(place);
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  await resumed;
  expect(work.state.getState().entries).toMatchObject([{ id, status, inputs: { prompt: 'A lighthouse' } }]);
  // The service has told which message it has become.
  jobs[0]!.result = { workChannelId: 9, requestMessageId: 70 } as typeof result;
  queueRevisionStore.getState().bump();
  const isMade = [{ id: 'msg_70', status: 'pending' }];
  await vi.waitFor(() => expect(work.state.getState().entries).toMatchObject(isMade));
  jobs[0]!.status = 'succeeded';
  queueRevisionStore.getState().bump();
  await vi.waitFor(() => expect(work.state.getState().entries).toEqual([]));
});

it('says after a new start that the references are to be chosen again, until they are', async () => {
  const { inputs } = startWork('ui_icon.skill_icon');
  await inputs.addReferencesAt(0, [picture('style.png')]);
  const restart = () => {
    globalThis.dispatchEvent(new Event('pagehide'));
    return startWork('ui_icon.skill_icon').inputs;
  };
  restart();
  const again = restart();
  expect(again.state.getState().restoreFailureCount).toBe(1);
  await again.addReferencesAt(0, [picture('style.png')]);
  expect(again.state.getState().restoreFailureCount).toBe(0);
});

it('finds the prompt and the options again when the application was closed, for the same account only', () => {
  const { inputs } = startWork('sound.voice').work;
  inputs.setPrompt('Halt!');
  inputs.setDropdown('speed', '1.2');
  globalThis.dispatchEvent(new Event('pagehide'));
  expect(startWork('sound.voice').inputs.draft()).toMatchObject({ prompt: 'Halt!', dropdowns: { speed: '1.2' } });
  SessionStore.setState({ accountId: 'bob' });
  inputs.setPrompt('Late.');
  expect(startWork('sound.voice').inputs.draft()).toBeNull();
  SessionStore.setState({ accountId: 'ann' });
  expect(startWork('sound.voice').inputs.draft()?.prompt).toBe('Halt!');
});
