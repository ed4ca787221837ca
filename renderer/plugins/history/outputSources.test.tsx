import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { reportBrokenSource, useOutputSources } from './outputSources';
import { output } from './testEntries';

it('reads a file again that was no picture yet, and asks the service meanwhile', async () => {
  const url = 'https://x/hero.png';
  const readFileBase64 = vi.fn(async () => ({ mimeHint: 'image/png', contentsBase64: 'half' }));
  const services = { scopedFs: { readFileBase64 } } as unknown as AppServices;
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
