import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { StageSourceCache } from '../model/StageSourceCache';
import { useModelViewer } from './useModelViewer';

it('says that a model could not be shown until it is shown again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const materialize = async (url: string) => ({ src: url, objectUrl: null });
  const sources = { materialize, discard: async () => {} } as unknown as StageSourceCache;
  const { result, rerender } = renderHook((url: string) => useModelViewer(sources, { url, name: 'a.glb' }), {
    initialProps: 'https://a',
  });
  const isShown = (url: string) => waitFor(() => expect(result.current.src).toBe(url));
  await isShown('https://a');
  act(() => result.current.reportFailure('https://a'));
  expect(result.current.hasFailed).toBe(true);
  for (const url of ['https://b', 'https://a']) {
    rerender(url);
    await isShown(url);
    expect(result.current.hasFailed).toBe(false);
  }
});
