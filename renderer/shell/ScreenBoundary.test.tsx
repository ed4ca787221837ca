import { render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import type { AppRoute } from '../core/appRoute';
import { ScreenBoundary } from './ScreenBoundary';

function Broken(): never {
  throw new Error('The model has no mesh.');
}

it('shows why a screen broke until another one is opened', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const shown = (route: AppRoute, content: ReactNode) => <ScreenBoundary route={route}>{content}</ScreenBoundary>;
  const { rerender } = render(shown({ name: 'home' }, <Broken />));
  expect(screen.getByRole('alert').textContent).toContain('The model has no mesh.');
  rerender(shown({ name: 'projects' }, 'Projects'));
  screen.getByText('Projects');
  log.mockRestore();
});
