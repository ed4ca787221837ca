import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it } from 'vitest';
import { NavigationStore } from '../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../core/services';
import { BuiltinPluginRepository } from '../../plugins/catalog/builtinPluginRepository';
import { createProject } from '../model/project';
import { parseQueueJob, type QueueJob } from '../model/queueJob';
import { queueRevisionStore } from '../model/revisionStores';
import { createWorkChannelRecord } from '../model/workChannel';
import { QueueScreen } from './QueueScreen';

const sky = createProject({ name: 'Sky' });
const moon = createProject({ name: 'Moon' });
const channel = createWorkChannelRecord({
  projectId: moon.id,
  folderId: null,
  name: 'Old sprites',
  category: 'sprite',
  pluginType: 'sprite.sprite',
  inputMode: 'prompt_only',
});

let minute = 0;
/** Each job is a minute older than the one before. */
function job(id: string, changes: Partial<QueueJob>): QueueJob {
  minute += 1;
  const time = new Date(Date.UTC(2026, 0, 1, 12, -minute)).toISOString();
  return parseQueueJob({
    schemaVersion: 1,
    id,
    projectId: sky.id,
    status: 'succeeded',
    label: id,
    job: { kind: 'generation' },
    audit: { createdAt: time, updatedAt: time },
    ...changes,
  });
}

const EXPORT = { kind: 'export', exportAdapter: 'raw_files' } as const;
let jobs: QueueJob[];
beforeEach(() => {
  minute = 0;
  jobs = [
    job('job_1', { pluginType: 'sound.bgm', status: 'running', job: { kind: 'generation', prompt: 'Harbour theme' } }),
    job('job_2', { projectId: moon.id, legacyWorkChannelId: channel.id }),
    job('job_3', { pluginType: 'image.concept_art', status: 'canceled' }),
    job('job_4', { pluginType: 'code.unity', job: EXPORT, label: 'code.unity as files of code.unity' }),
    job('job_5', { job: { kind: 'download' }, label: 'Download · model3d' }),
  ];
});

function open(queue: object = { listByProject: async (id: string) => jobs.filter((one) => one.projectId === id) }) {
  const services = {
    projects: { list: async () => [moon, sky] },
    workChannels: { listByProject: async (id: string) => (id === moon.id ? [channel] : []) },
    plugins: new BuiltinPluginRepository(),
    queue,
  };
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  render(
    <ServicesProvider services={services as unknown as AppServices}>
      <QueryClientProvider client={queries}>
        <QueueScreen />
      </QueryClientProvider>
    </ServicesProvider>,
  );
}

const click = (name: string | RegExp) => userEvent.setup().click(screen.getByRole('button', { name }));

it('calls every job by what people know of it, newest first, and opens its plugin', async () => {
  open();
  const rows = await screen.findAllByRole('listitem');
  const names = rows.map((row) =>
    within(row)
      .getAllByRole('button')
      .map((button) => button.textContent),
  );
  expect(names).toEqual([
    ['BGM', 'Harbour theme', 'Sky'],
    ['Sprite', 'Sprite', 'Moon'],
    ['Image Concept Art', 'Image Concept Art', 'Sky'],
    ['Unity Code', 'Unity Code as files of Unity Code', 'Sky'],
    ['Unknown plugin', 'Download · model3d', 'Sky'],
  ]);
  expect(screen.getByText('1 running')).toBeDefined();

  NavigationStore.getState().goHome();
  // Nobody knows where this one belongs: its name only unfolds.
  await click('Download · model3d');
  expect(NavigationStore.getState().route.name).toBe('home');
  await click('Harbour theme');
  expect(NavigationStore.getState().route).toMatchObject({ projectId: sky.id, pluginType: 'sound.bgm' });
});

it('filters by status and plugin, and follows the queue', async () => {
  open();
  await screen.findByText('Harbour theme');
  await click(/^Failed/);
  expect(screen.getByText('No tasks match these filters.')).toBeDefined();
  await click(/^Done/);
  expect(screen.getAllByRole('listitem')).toHaveLength(3);
  const user = userEvent.setup();
  await user.click(screen.getByRole('combobox', { name: 'Plugin' }));
  expect(screen.getAllByRole('option').map((option) => option.textContent)).toEqual([
    ...['All', 'BGM', 'Sprite', 'Image Concept Art', 'Unity Code', 'Unknown plugin'],
  ]);
  await user.click(screen.getByRole('option', { name: 'Unknown plugin' }));
  expect(screen.getByRole('listitem').textContent).toContain('Download · model3d');

  jobs = [job('job_6', { job: { kind: 'import' }, label: 'Import' }), ...jobs];
  act(() => queueRevisionStore.getState().bump());
  await screen.findByText('Import');
});

it('says that the jobs could not be read', async () => {
  open({ listByProject: () => Promise.reject(new Error('Locked.')) });
  expect((await screen.findByRole('alert')).textContent).toBe('Could not load tasks.');
});
