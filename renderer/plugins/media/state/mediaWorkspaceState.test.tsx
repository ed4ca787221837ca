import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { gate } from '../../../core/testing/gate';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import type { PluginCategory } from '../../../projects/model/pluginDefinition';
import type { QueueJob } from '../../../projects/model/queueJob';
import { mediaHistoryRevisionStore } from '../../../projects/model/revisionStores';
import { createGenerationJob } from '../../../projects/results/queueJobs';
import type { Kept } from '../../generation/keepResult';
import type { CurationQuestions, MediaGenerateRequest, MediaGenerateResult } from '../../generation/mediaGeneration';
import type { SpriteCurationRequest } from '../../generation/serviceReplies';
import { mergeHistoryEntries } from '../../history/mergeHistory';
import { entry, output } from '../../history/testEntries';
import { getMediaInputConfig } from '../../inputs/mediaInputConfig';
import { useMediaWorkspace } from './useMediaWorkspace';

/** Large pictures wait for it. */
let reading = gate<void>();

vi.mock('../pictures/referencePicture', () => ({
  usablePicture: async (file: File) => {
    const isPointer = file.size === 'a pointer to it'.length;
    if (file.name.startsWith('broken') || isPointer) throw new Error('This is no picture.');
    if (file.name.startsWith('large')) await reading.passed;
    return file;
  },
}));

beforeEach(() => {
  SessionStore.setState({ accountId: null });
  let urls = 0;
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => `blob:${++urls}`, revokeObjectURL: () => {} }));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  // What was entered is written then, and the next test begins without it.
  globalThis.dispatchEvent(new Event('pagehide'));
  localStorage.clear();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const pictures = (...names: string[]) => names.map((name) => new File(['.'], name, { type: 'image/png' }));

const madeOf = (historyEntry: MediaHistoryEntry, kept: Kept = { isKept: true }): MediaGenerateResult => ({
  outputs: historyEntry.outputs,
  historyEntry,
  kept: Promise.resolve(kept),
});

/** The application with a service that answers when the test says so. */
function startApplication(onServer: MediaHistoryEntry[] = []) {
  const requests: { request: MediaGenerateRequest; ends: ReturnType<typeof gate<MediaGenerateResult>> }[] = [];
  const analyses: { answer(questions: CurationQuestions): void; fail(error: Error): void }[] = [];
  const services = {
    mediaGeneration: {
      generate: (request: MediaGenerateRequest) => {
        const ends = gate<MediaGenerateResult>();
        requests.push({ request, ends });
        return ends.passed;
      },
      analyzeCuration: () =>
        new Promise((answer, fail) => {
          analyses.push({ answer, fail });
        }),
      listHistory: async () => onServer,
      deleteHistory: async (_context: unknown, ids: readonly number[]) => {
        onServer = onServer.filter(({ id }) => !ids.some((deleted) => id === `msg_${deleted}`));
      },
    },
    mediaHistory: { listEntries: async () => [], removeEntry: async () => {} },
    projects: { getById: async () => null },
    queue: { listByProject: async () => [] },
  } as unknown as AppServices;
  return { services, requests, analyses };
}

function renderWorkspace(first: string, application = startApplication()) {
  const { services, ...service } = application;
  const hook = renderHook(
    ({ pluginType }) => {
      const category = pluginType.split('.')[0] as PluginCategory;
      return useMediaWorkspace(getMediaInputConfig(pluginType, category), {
        projectId: 'prj_1',
        pluginType,
        pluginName: pluginType,
        category,
      });
    },
    {
      initialProps: { pluginType: first },
      wrapper: ({ children }) => <ServicesProvider services={services}>{children}</ServicesProvider>,
    },
  );
  const press = async (change: (media: typeof hook.result.current) => unknown) => {
    await act(async () => void change(hook.result.current));
  };
  return { ...hook, ...service, press };
}

it('generates for the plugin that was asked, wherever people are by then', async () => {
  const { result, rerender, press, requests } = renderWorkspace('image.artwork');
  const [reference] = pictures('hero.png');
  await press((media) => media.setPrompt('A lighthouse'));
  await press((media) => media.addReferencesAt(0, [reference!]));
  await press((media) => media.startGenerate());
  expect([result.current.busy, result.current.history[0]?.status]).toEqual([true, 'pending']);

  rerender({ pluginType: 'sprite.sprite' });
  expect([result.current.busy, result.current.prompt, result.current.history]).toEqual([false, '', []]);
  const historyEntry = entry({ id: 'msg_40', outputs: [output({ url: 'https://x/a.png' })] });
  await act(async () => requests[0]?.ends.open(madeOf(historyEntry)));
  expect(requests[0]?.request).toMatchObject({
    context: { pluginType: 'image.artwork' },
    referenceFiles: [reference],
  });
  expect(result.current.history).toEqual([]);
});

it('pays once, however often people press', async () => {
  const art = renderWorkspace('image.artwork');
  await art.press((media) => media.setPrompt('A lighthouse'));
  // The screen is too busy to show that it has begun.
  const { startGenerate } = art.result.current;
  await act(async () => {
    startGenerate();
    await new Promise((next) => setTimeout(next));
    startGenerate();
  });
  expect(art.requests).toHaveLength(1);
});

it('takes no history for empty that the project can’t give', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const application = startApplication();
  const { mediaGeneration, mediaHistory } = application.services;
  const busy = new Error('EBUSY');
  mediaGeneration.listHistory = async () => null;
  mediaHistory.listEntries = async () => Promise.reject(busy);
  const { result } = renderWorkspace('image.artwork', application);
  await waitFor(() => expect(result.current.historyFailure).toBe(busy));
});

it('shows what colleagues have put into the project since it was last open', async () => {
  const application = startApplication();
  const stored = [entry({ origin: 'local' })];
  vi.spyOn(application.services.mediaHistory, 'listEntries').mockImplementation(async () => [...stored]);
  const first = renderWorkspace('image.artwork', application);
  await waitFor(() => expect(first.result.current.history).toHaveLength(1));
  first.unmount();
  stored.push(entry({ id: 'msg_2', origin: 'local' }));
  const { result } = renderWorkspace('image.artwork', application);
  await waitFor(() => expect(result.current.history).toHaveLength(2));
});

it('tells nothing of a request from before the last start above what was made since', async () => {
  const made = entry({
    id: 'msg_41',
    createdAt: new Date().toISOString(),
    outputs: [output({ url: 'https://x/a.png' })],
  });
  const application = startApplication([made]);
  const context = { projectId: 'prj_1', pluginType: 'image.artwork', pluginName: 'Artwork' };
  const job = createGenerationJob(context, 'A lighthouse');
  const lost: QueueJob = {
    ...job,
    status: 'result_unconfirmed',
    result: { sent: { category: 'IMAGE', after: 1, fields: {} } },
    audit: { ...job.audit, createdAt: new Date(Date.now() - 60_000).toISOString() },
  };
  const list = async () => [lost];
  Object.assign(application.services.queue, { list, listByProject: list });
  const { result } = renderWorkspace('image.artwork', application);
  await waitFor(() => expect(result.current.history.map(({ id }) => id)).toEqual(['msg_41', lost.id]));
  expect([result.current.history[1]?.status, result.current.error]).toEqual(['error', undefined]);
});

it('shows nothing again that was deleted', async () => {
  const { result, press } = renderWorkspace(
    'image.artwork',
    startApplication([entry({ id: 'msg_1' }), entry({ id: 'msg_2' })]),
  );
  const ids = () => result.current.history.map(({ id }) => id);
  await waitFor(() => expect(ids()).toEqual(['msg_1', 'msg_2']));
  await press((media) => media.deleteHistoryEntry('msg_1'));
  await press(() => mediaHistoryRevisionStore.getState().bump());
  await press(() => new Promise((next) => setTimeout(next, 10)));
  expect(ids()).toEqual(['msg_2']);
});

it('gives back what was entered for a plugin, to the same account only, and goes on while people are away', async () => {
  SessionStore.setState({ accountId: 'ann' });
  const application = startApplication();
  const { press, unmount } = renderWorkspace('image.artwork', application);
  await press((media) => media.setPrompt('A lighthouse'));
  await press((media) => media.addReferencesAt(0, pictures('hero.png')));
  await press((media) => media.startGenerate());
  SessionStore.setState({ accountId: null });
  unmount();
  const comeBack = (accountId: string, pluginType = 'image.artwork') => {
    SessionStore.setState({ accountId });
    const { result, unmount: leave } = renderWorkspace(pluginType, application);
    const { prompt, references, busy, history } = result.current;
    leave();
    return [prompt, references[0]?.fileName, busy, history.map(({ id }) => id)];
  };
  expect(comeBack('bob')).toEqual(['', undefined, false, []]);
  expect(comeBack('ann', 'ui_icon.ui_panel')).toEqual(['', undefined, false, []]);
  expect(comeBack('ann')).toEqual(['A lighthouse', 'hero.png', true, [expect.stringMatching(/^optimistic_/)]]);
  const historyEntry = entry({ id: 'msg_40', outputs: [output({ url: 'https://x/a.png' })] });
  await act(async () => application.requests[0]?.ends.open(madeOf(historyEntry)));
  expect(comeBack('ann')).toEqual(['A lighthouse', 'hero.png', false, ['msg_40']]);
});

it('asks what the service wants to know, and tells when it could not be asked', async () => {
  const { result, press, requests, analyses } = renderWorkspace('ui_icon.ui_panel');
  await press((media) => media.setPrompt('A shop window'));
  await press((media) => media.startGenerate());
  expect(result.current.run).toMatchObject({ phase: 'asking', isAnalyzing: true });
  await press(() => analyses[0]?.fail(new Error('The service is busy.')));
  await waitFor(() => expect(result.current.history[0]?.error).toBe('The service is busy.'));
  expect([result.current.run.phase, requests.length]).toEqual(['idle', 0]);

  await press((media) => media.startGenerate());
  const groups = [{ id: 'mood', label: 'Mood', options: ['Calm', 'Wild'], allowCustom: true }];
  await press(() => analyses[1]?.answer({ groups, defaults: { mood: ['Calm'] } }));
  await waitFor(() => expect(result.current.run).toMatchObject({ groups, defaults: { mood: ['Calm'] } }));
  // The questions have a button of their own.
  await press((media) => media.startGenerate());
  expect(result.current.run).toMatchObject({ groups });
  await press((media) => media.confirmGenerate({ mood: ['Wild'] }));
  expect(requests.map(({ request }) => request.inputs.curation)).toEqual([{ mood: ['Wild'] }]);
});

it('keeps a question of the service for as long as people are elsewhere', async () => {
  const { result, rerender, press, requests } = renderWorkspace('sprite.sprite');
  await press((media) => media.setPrompt('A knight'));
  await press((media) => media.addReferencesAt(0, pictures('knight.png')));
  await press((media) => media.startGenerate());
  rerender({ pluginType: 'image.artwork' });
  let answers: unknown = 'none yet';
  const request: SpriteCurationRequest = {
    type: 'curation_request',
    interactionId: 'i1',
    questions: [],
    expiresAt: '',
  };
  await act(async () => {
    void requests[0]?.request.onSpriteCuration?.(request, new AbortController().signal).then((given) => {
      answers = given;
    });
  });
  expect(result.current.run.phase).toBe('idle');

  rerender({ pluginType: 'sprite.sprite' });
  expect(result.current.run).toMatchObject({ phase: 'questioned', request });
  expect(answers).toBe('none yet');
  await act(async () => rerender({ pluginType: 'image.artwork' }));
  await act(async () => rerender({ pluginType: 'sprite.sprite' }));
  expect([result.current.run.phase, answers]).toEqual(['questioned', 'none yet']);
  await press((media) => media.submitSpriteCuration([]));
  expect([result.current.run.phase, answers]).toEqual(['making', []]);
});

it('puts images into the slot that was meant, and the others into free ones', async () => {
  const { result, press } = renderWorkspace('image.artwork');
  const names = () => result.current.references.map((slot) => slot?.fileName ?? null);
  await press((media) => media.addReferencesAt(1, pictures('b.png')));
  await press((media) =>
    media.addReferencesAt(1, [...pictures('c.png', 'd.png', 'e.png'), new File(['.'], 'notes.txt')]),
  );
  expect(names()).toEqual(['d.png', 'c.png', 'e.png', null, null, null]);
  await press((media) => media.addReferencesAt(3, pictures('f.png', 'g.png', 'h.png', 'one too many.png')));
  await press((media) => media.removeReference(0));
  expect(names()).toEqual([null, 'c.png', 'e.png', 'f.png', 'g.png', 'h.png']);
  expect(result.current.referenceCount).toBe(5);
  await press((media) => media.addReferencesAt(0, pictures('broken.png', 'i.png')));
  expect(names()[0]).toBe('i.png');
});

it('takes up the references of the generation that was asked for last, and counts what is missing', async () => {
  const application = startApplication();
  const slow = gate<Blob>();
  const picture = new Blob(['.'], { type: 'image/png' });
  application.services.remoteAssets = {
    readArrayBuffer: async () => new ArrayBuffer(0),
    readBlob: async (url) => {
      if (url.endsWith('gone')) throw new Error('Gone');
      return url.endsWith('slow') ? slow.passed : picture;
    },
  };
  const readFileBase64 = async () => ({ contentsBase64: 'Lg==', mimeHint: 'image/png' });
  Object.assign(application.services, { scopedFs: { readFileBase64 } });
  const { result, press } = renderWorkspace('image.artwork', application);
  const madeFrom = (...names: string[]) => {
    const references = names.map((name) => ({ name, localPath: `https://x/${name}` }));
    return entry({ inputs: { prompt: names.join(), referenceCount: 1, dropdowns: {}, curation: {}, references } });
  };
  await press((media) => media.applyEntryInputs(madeFrom('slow')));
  await press((media) => media.applyEntryInputs(madeFrom('first', 'gone', 'last')));
  await press(() => slow.open(picture));
  await waitFor(() => expect(result.current.isReadingReferences).toBe(false));
  expect(result.current.references.flatMap((slot) => slot?.fileName ?? [])).toEqual(['first', 'last']);
  expect([result.current.prompt, result.current.restoreFailureCount]).toEqual(['first,gone,last', 1]);

  // Where no page may read the service's file, the project's own stands in.
  const server = madeFrom('gone');
  const local = madeFrom('gone');
  local.inputs.references = [{ name: 'gone', localPath: '/p/references/gone' }];
  await press((media) => media.applyEntryInputs(mergeHistoryEntries([server], [local])[0]!));
  await waitFor(() => expect(result.current.references[0]?.fileName).toBe('gone'));
});

it.each([
  ['as it lies in the project', '/sky/2d/hero.png', 'retouched'],
  ['from the service where its file is gone', '/sky/2d/gone.png', 'as it was made'],
  ['from the service where only a pointer to its file is there', '/sky/2d/broken.png', 'as it was made'],
])('takes a result %s', async (_, localPath, expected) => {
  const application = startApplication();
  application.services.scopedFs = {
    readFileBase64: async (path: string) => {
      if (path.includes('gone')) throw new Error('ENOENT');
      return { contentsBase64: btoa(path.includes('broken') ? 'a pointer to it' : 'retouched'), mimeHint: 'image/png' };
    },
  } as AppServices['scopedFs'];
  application.services.remoteAssets = {
    readArrayBuffer: async () => new ArrayBuffer(0),
    readBlob: async () => new Blob(['as it was made'], { type: 'image/png' }),
  };
  const { press, requests } = renderWorkspace('image.artwork', application);
  await press((media) => media.setPrompt('At night'));
  await press((media) => media.addOutputReference(output({ url: 'https://x/hero.png', localPath })));
  await press((media) => media.startGenerate());
  await waitFor(() => expect(requests).toHaveLength(1));
  expect(await requests[0]?.request.referenceFiles?.[0]?.text()).toBe(expected);
});

it('generates nothing without the references that are still being read', async () => {
  reading = gate();
  const { result, press, requests } = renderWorkspace('image.artwork');
  const [large] = pictures('large.png');
  await press((media) => media.setPrompt('A lighthouse'));
  await press((media) => media.addReferencesAt(0, [large!]));
  await press((media) => media.startGenerate());
  expect(requests).toEqual([]);
  await press(() => reading.open());
  await waitFor(() => expect(result.current.isReadingReferences).toBe(false));
  await press((media) => media.startGenerate());
  expect(requests.map(({ request }) => request.referenceFiles)).toEqual([[large]]);
});
