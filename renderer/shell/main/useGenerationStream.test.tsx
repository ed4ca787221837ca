import { useQueryClient } from '@tanstack/react-query';
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { PluginStream } from '../../core/pluginStreamClient';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { queryKeys } from '../../core/queryClient';
import { type AppServices, ServicesProvider } from '../../core/services';
import { historyBindingsStore } from '../../plugins/historyBindingsStore';
import { useGenerationStream } from './useGenerationStream';

it('has screens read again what ended, or may have ended while the stream was closed', async () => {
  const listeners = new Set<(event: PluginStreamEvent) => void>();
  const connections = new Set<() => void>();
  const pluginStream: PluginStream = {
    ensureStarted: vi.fn(async () => {}),
    stop: vi.fn(async () => {}),
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    subscribeConnection: (listener) => {
      connections.add(listener);
      return () => connections.delete(listener);
    },
  };
  const { result, unmount } = renderHook(
    () => {
      useGenerationStream(true);
      return useQueryClient();
    },
    { wrapper: (props) => <ServicesProvider services={{ pluginStream } as AppServices} {...props} /> },
  );
  expect(pluginStream.ensureStarted).toHaveBeenCalledOnce();
  const queries = result.current;
  const plan = queryKeys.plan.history('prj_1', 'planning.game_planning');
  const usage = queryKeys.creditUsage.period('ana', 1);
  const outdated = async (happen: () => void) => {
    queries.setQueryData(plan, []);
    queries.setQueryData(usage, []);
    await act(async () => happen());
    return [plan, usage].map((key) => queries.getQueryState(key)?.isInvalidated);
  };
  const tell = (status: string) => () => {
    for (const listener of listeners) listener({ status, work_channel_id: 7 });
  };

  expect(await outdated(tell('streaming'))).toEqual([false, false]);
  expect(await outdated(tell('completed'))).toEqual([true, true]);
  expect(historyBindingsStore.getState()).toMatchObject({ workspaces: { 7: 1 }, connectionRevision: 0 });
  const connect = () => {
    for (const listener of connections) listener();
  };
  expect(await outdated(connect)).toEqual([true, true]);
  expect(historyBindingsStore.getState()).toMatchObject({ workspaces: { 7: 1 }, connectionRevision: 1 });

  unmount();
  expect(pluginStream.stop).toHaveBeenCalledOnce();
  expect([listeners.size, connections.size]).toEqual([0, 0]);
});
