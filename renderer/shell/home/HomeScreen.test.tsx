import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { NavigationStore } from '../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../core/services';
import { createProject, type Project } from '../../projects/model/project';
import { HomeScreen } from './HomeScreen';

const project = (day: number): Project => {
  const at = `2026-06-0${day}T12:00:00Z`;
  return { ...createProject({ name: `Game ${day}` }), id: `prj_${day}`, audit: { createdAt: at, updatedAt: at } };
};

it('shows the latest projects, and opens one from a folder when the user has picked a sound one', async () => {
  const openLocalProjectFolder = vi.fn<() => Promise<Project | null>>();
  const services = {
    capabilities: { localProjects: true },
    projects: { list: async () => [1, 2, 3, 4, 5, 6, 7].map(project) },
    workChannels: { listByProject: async () => [] },
    queue: { listByProject: async () => [] },
    openLocalProjectFolder,
  } as unknown as AppServices;
  render(<HomeScreen />, { wrapper: (props) => <ServicesProvider services={services} {...props} /> });
  await screen.findByRole('button', { name: 'Open Game 7' });
  expect(screen.getAllByRole('button', { name: /^Open Game/ })).toHaveLength(6);
  expect(screen.queryByRole('button', { name: 'Open Game 1' })).toBeNull();
  screen.getByText('No recent work yet');

  const openFolder = screen.getByRole('button', { name: 'Open project folder' });
  openLocalProjectFolder.mockResolvedValueOnce(null);
  await userEvent.click(openFolder);
  expect(screen.queryByRole('alert')).toBeNull();

  openLocalProjectFolder.mockRejectedValueOnce(new Error('No project here'));
  await userEvent.click(openFolder);
  await screen.findByText('Could not load projects.');
  expect(NavigationStore.getState().route).toEqual({ name: 'home' });

  openLocalProjectFolder.mockResolvedValueOnce(project(3));
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }));
  await waitFor(() => expect(NavigationStore.getState().route).toMatchObject({ name: 'project', projectId: 'prj_3' }));
  expect(screen.queryByRole('alert')).toBeNull();
  act(() => NavigationStore.getState().goHome());
});
