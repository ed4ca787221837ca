import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { reportBrokenSource, useOutputSources } from './outputSources';
import { output } from './testEntries';

it('reads a file again that was no picture yet, and asks the service meanwhile', async () => {
  const url = 'https://x/hero.png';
  const readFileBase64 = vi.fn(async () => ({ mimeHint: 'image/png', contentsBase64: 'half' }));
  const stat = async () => ({ modifiedAtMs: 1 });
  const services = { scopedFs: { readFileBase64, stat } } as unknown as AppServices;
  const hero = [output({ id: 'hero', url, localPath: '/game/hero.png' })];
  const show = () =>
    renderHook(() => useOutputSources(hero).get('hero'), {
      wrapper: ({ children }) => <ServicesProvider services={services}>{children}</ServicesProvider>,
    });
  const first = show();
  act(() => reportBrokenSource(url));
  await vi.waitFor(() => expect(first.result.current).toBe('data:image/png;base64,half'));
  act(() => reportBrokenSource('data:image/png;base64,half'));
  expect(first.result.current).toBe(url);
  first.unmount();

  readFileBase64.mockResolvedValue({ mimeHint: 'image/png', contentsBase64: 'whole' });
  const second = show();
  await vi.waitFor(() => expect(second.result.current).toBe('data:image/png;base64,whole'));
});

it('shows a picture as another program has left it, and none that is gone', async () => {
  const file = { contentsBase64: 'drawn', mimeHint: 'image/png' };
  const stat = vi.fn(async () => ({ modifiedAtMs: 1 }));
  const readFileBase64 = vi.fn(async () => file);
  const services = { scopedFs: { readFileBase64, stat } } as unknown as AppServices;
  const walk = [output({ id: 'walk', url: undefined, localPath: '/game/walk.png' })];
  const show = async (source: string | undefined) => {
    const { result, unmount } = renderHook(() => useOutputSources(walk).get('walk'), {
      wrapper: ({ children }) => <ServicesProvider services={services}>{children}</ServicesProvider>,
    });
    await vi.waitFor(() => expect(result.current).toBe(source));
    unmount();
  };
  await show('data:image/png;base64,drawn');
  await show('data:image/png;base64,drawn');
  expect(readFileBase64).toHaveBeenCalledOnce();
  stat.mockResolvedValue({ modifiedAtMs: 2 });
  readFileBase64.mockResolvedValue({ ...file, contentsBase64: 'retouched' });
  await show('data:image/png;base64,retouched');
  stat.mockResolvedValue({ modifiedAtMs: 0 });
  readFileBase64.mockRejectedValue(new Error('gone'));
  await show(undefined);
});
