import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SessionStore } from '../core/sessionStore';
import { ScriptedStream, startGenerationApp } from '../plugins/testing/generationApp';
import * as withoutHost from '../withoutHost';
import { createGenerationServices } from './createGenerationServices';
import { recoverResults } from './recoverResults';

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('needs the progress stream to generate anything, and plays the service without it', async () => {
  const { ports, disk: scopedFs, contextOf } = await startGenerationApp();
  const parts = { ...ports, scopedFs };
  const online = createGenerationServices({ ...parts, withoutHost: null });
  expect(online.mediaGeneration.listHistory && online.threeDGeneration.recoverPendingOperations).toBeDefined();

  const offline = createGenerationServices({ ...parts, withoutHost, stream: undefined });
  expect(offline.mediaGeneration.listHistory ?? offline.threeDGeneration.recoverPendingOperations).toBeUndefined();
  const kinds = ['image', 'spritesheet', 'audio', 'sound_code'] as const;
  const made = Promise.all(
    kinds.map(async (outputKind) => {
      const inputs = { prompt: '', referenceCount: 0, dropdowns: { ratio: '1024x1536' }, curation: {} };
      const context = contextOf('image.artwork');
      const config = { outputKind, creditCost: 10 };
      return (await offline.mediaGeneration.generate({ context, config, inputs, referenceFiles: [] })).historyEntry;
    }),
  );
  await vi.dynamicImportSettled();
  await vi.advanceTimersByTimeAsync(900);
  const entries = await made;
  // Nothing else would keep them in the history.
  expect(entries.every(({ origin }) => origin === 'local')).toBe(true);
  expect(entries.map(({ outputs }) => outputs.map(({ aspect, url, code }) => [aspect, !!url, !!code]))).toEqual([
    [['1024 / 1536', true, false]],
    [
      ['1 / 1', true, false],
      ['3 / 4', true, false],
    ],
    [['1 / 1', false, false]],
    [['1 / 1', false, true]],
  ]);
});

it('looks for lost results whenever one may have come within reach', async () => {
  const recover = vi.fn(async () => Promise.reject(new Error('offline')));
  const pluginStream = new ScriptedStream();
  SessionStore.getState().setAccount('mina');
  recoverResults({
    threeDGeneration: { recoverPendingOperations: recover },
    mediaGeneration: {},
    pluginStream,
  } as unknown as Parameters<typeof recoverResults>[0]);
  const looksAfter = async (happening: () => void) => {
    recover.mockClear();
    happening();
    await vi.advanceTimersByTimeAsync(0);
    return recover.mock.calls.length;
  };
  expect(recover).toHaveBeenCalledOnce();
  expect(await looksAfter(() => {})).toBe(0);
  expect(await looksAfter(() => pluginStream.reopen())).toBe(1);
  const burst = () => [1, 2, 3].forEach(() => void pluginStream.reopen());
  expect(await looksAfter(burst)).toBe(2);
  expect(await looksAfter(() => pluginStream.emit('streaming', 40))).toBe(0);
  expect(await looksAfter(() => pluginStream.emit('completed', 40))).toBe(1);
  expect(await looksAfter(() => window.dispatchEvent(new Event('online')))).toBe(1);
  expect(await looksAfter(() => window.dispatchEvent(new Event('focus')))).toBe(1);
  expect(await looksAfter(() => vi.advanceTimersByTime(120_000))).toBe(2);
  expect(await looksAfter(() => SessionStore.getState().setAccount('ann'))).toBe(1);
  expect(await looksAfter(() => SessionStore.getState().bump())).toBe(0);
  expect(await looksAfter(() => SessionStore.getState().setAccount(null))).toBe(0);
});
