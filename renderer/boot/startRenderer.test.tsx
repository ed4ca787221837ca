import { act, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { Root } from 'react-dom/client';
import { afterAll, expect, it, vi } from 'vitest';
import { SessionStore } from '../core/sessionStore';
import { startRenderer } from './startRenderer';

// What it has drawn goes on working, and must end before the page does.
let drawn: Root;
vi.mock('react-dom/client', async (load) => {
  const client = await load<typeof import('react-dom/client')>();
  return { ...client, createRoot: (place: Element) => (drawn = client.createRoot(place)) };
});
afterAll(() => act(() => drawn.unmount()));

const root = document.body.appendChild(document.createElement('div'));
root.id = 'root';

it('says so when it could not start', async () => {
  vi.spyOn(SessionStore, 'subscribe').mockImplementationOnce(() => {
    throw new Error('broken');
  });
  await startRenderer();
  expect(root.textContent).toBe('QUORVEL could not start. Please restart the app.');
});

it('shows the demonstration projects in a plain browser', async () => {
  await act(startRenderer);
  await userEvent.type(await screen.findByLabelText('Email'), 'ana@example.com');
  await userEvent.type(screen.getByLabelText('Password'), 'secret-1{Enter}');
  await screen.findByRole('button', { name: 'Open Skyforge' });
  screen.getByRole('button', { name: 'Open PixelQuest' });
  const counts = ['Running', 'Queued', 'Done'].map((label) => screen.getByText(label).nextElementSibling?.textContent);
  expect(counts).toEqual(['1', '0', '1']);
  expect(screen.queryByRole('button', { name: 'Open project folder' })).toBeNull();
});
