/*
 * Renders the recents screen with faked services and a fresh query client, and checks the order,
 * the limit and the difference between empty and failed. Each test sets what the shared list mock
 * answers before it opens the screen.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { recordRecentProject } from '../../../core/routes/recentProjects';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { createProject } from '../../model/project';
import { RecentsScreen } from './RecentsScreen';

const list = vi.fn();
beforeEach(() => localStorage.clear());

function open() {
  // Nobody needs to know the channels to see the projects.
  const listByProject = () => Promise.reject(new Error('Locked.'));
  // Just the services that these tests rely on, hence the cast.
  const services = { projects: { list }, workChannels: { listByProject } };
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  return render(
    <ServicesProvider services={services as unknown as AppServices}>
      <QueryClientProvider client={queries}>
        <RecentsScreen />
      </QueryClientProvider>
    </ServicesProvider>,
  );
}

// From the newest, the records are the missing id, then No 25 down to No 0. The missing one must
// not use up a place: 24 cards remain, No 25 to No 2.
it('shows the projects opened last, the latest first, without those that are gone', async () => {
  const known = Array.from({ length: 26 }, (_, index) => createProject({ name: `No ${index}` }));
  list.mockResolvedValue(known);
  for (const { id } of known) recordRecentProject(id);
  recordRecentProject('prj_gone');
  open();
  const cards = await screen.findAllByRole('button', { name: /^Open/ });
  expect(cards).toHaveLength(24);
  expect(cards[0]?.getAttribute('aria-label')).toBe('Open No 25');
});

it('tells an empty list from one that could not be read', async () => {
  list.mockResolvedValue([]);
  const { unmount } = open();
  expect(await screen.findByText('No recent work yet')).toBeDefined();
  // Otherwise both screens would be in the document at once.
  unmount();
  list.mockRejectedValue(new Error('No.'));
  open();
  expect(await screen.findByRole('button', { name: 'Retry' })).toBeDefined();
});
