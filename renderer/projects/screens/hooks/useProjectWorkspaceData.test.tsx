import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { gate } from '../../../core/testing/gate';
import { switchUiLanguage } from '../../../text';
import { createProject, type Project, withProjectDetails } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { useProjectWorkspaceData } from './useProjectWorkspaceData';

const sky = { ...createProject({ name: 'Sky' }), remoteProjectId: 7 };
const moon = createProject({ name: 'Moon' });
const sound = { categoryCode: 'SOUND_GENERATION', displayName: 'Sounds', sortNum: 1, isActive: true };

let records: Project[];
const getWorkspaces = vi.fn();

beforeEach(() => {
  records = [sky, moon];
  getWorkspaces.mockReset().mockResolvedValue({ items: [sound] });
});
afterEach(() => act(() => switchUiLanguage('en')));

function open(projectId: string) {
  const services = {
    projects: { getById: async (id: string) => records.find((record) => record.id === id) ?? null },
    workChannels: { listByProject: async () => [] },
    plugins: { list: async () => [] },
    apiClient: { get: getWorkspaces },
  } as unknown as AppServices;
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  return renderHook(({ id }) => useProjectWorkspaceData(id), {
    initialProps: { id: projectId },
    wrapper: ({ children }: { children: ReactNode }) => (
      <ServicesProvider services={services}>
        <QueryClientProvider client={queries}>{children}</QueryClientProvider>
      </ServicesProvider>
    ),
  });
}

it("shows a linked project's tabs as the server names them, in every language", async () => {
  const { result } = open(sky.id);
  const tabs = () => result.current.data?.workspaceTabs[0];
  await waitFor(() => expect(tabs()).toEqual({ tab: 'sound', label: 'Sounds' }));
  expect(getWorkspaces).toHaveBeenCalledExactlyOnceWith(
    '/ai-workspace/projects/7/workspaces?surface=APP',
    expect.anything(),
    { language: 'en' },
  );
  const korean = gate<unknown>();
  getWorkspaces.mockReturnValue(korean.passed);
  await act(() => switchUiLanguage('ko'));
  await waitFor(() => expect(tabs()).toEqual({ tab: 'sound', label: null }));
  await act(async () => korean.open({ items: [{ ...sound, displayName: '사운드' }] }));
  await waitFor(() => expect(tabs()).toEqual({ tab: 'sound', label: '사운드' }));
});

it('follows the project, and never shows another one', async () => {
  const { result, rerender } = open(moon.id);
  await waitFor(() => expect(result.current.data?.project.name).toBe('Moon'));
  expect(getWorkspaces).not.toHaveBeenCalled();

  records = [sky, withProjectDetails(moon, { name: 'New Moon' })];
  act(() => ProjectDataRevisionStore.getState().bump());
  await waitFor(() => expect(result.current.data?.project.name).toBe('New Moon'));

  rerender({ id: sky.id });
  expect(result.current).toMatchObject({ data: null, loading: true });
  await waitFor(() => expect(result.current.data?.project.name).toBe('Sky'));

  rerender({ id: 'prj_gone' });
  await waitFor(() => expect(result.current).toMatchObject({ data: null, loading: false }));
});

it.each([
  ['refuses the project', () => Promise.reject(Object.assign(new Error('No.'), { status: 404 }))],
  ['is silent', () => new Promise(() => {})],
])('opens the project from this computer when the server %s', async (_, answer) => {
  getWorkspaces.mockImplementation(answer);
  const { result } = open(sky.id);
  await waitFor(() => expect(result.current.data?.project.name).toBe('Sky'));
  expect(result.current.data?.workspaceTabs.map(({ tab }) => tab)).toEqual([
    'game-design',
    '2d',
    '3d',
    'sound',
    'code-editor',
    'sprite-editor',
  ]);
});

it('says all the time that the server is out of reach, but nothing of another project', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  getWorkspaces.mockRejectedValue(new Error('No connection.'));
  const { result, rerender } = open(sky.id);
  await waitFor(() => expect(result.current.metadataError).not.toBeNull());
  getWorkspaces.mockReturnValue(new Promise(() => {}));
  await act(() => vi.advanceTimersByTimeAsync(12_000));
  expect(getWorkspaces).toHaveBeenCalledTimes(2);
  expect(result.current.metadataError).not.toBeNull();
  rerender({ id: moon.id });
  expect(result.current.metadataError).toBeNull();
});

it('keeps what it has read when a later reading finds nothing, until the folder is back', async () => {
  const { result } = open(moon.id);
  await waitFor(() => expect(result.current.data?.project.name).toBe('Moon'));
  const { data } = result.current;
  records = [sky];
  act(() => ProjectDataRevisionStore.getState().bump());
  await waitFor(() => expect(result.current.isOutOfReach).toBe(true));
  expect(result.current.data).toBe(data);
  records = [moon];
  act(() => void window.dispatchEvent(new Event('focus')));
  await waitFor(() => expect(result.current.isOutOfReach).toBe(false));
});
