import { renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { mediaHistoryRevisionStore } from '../../projects/model/revisionStores';
import {
  categoryHistoryKey,
  deleteMediaHistoryEntry,
  entryGenerationContext,
  flattenChannelHistories,
  isLocalOnlyEntry,
  sameHistoryOutput,
} from './historyEntries';
import { channel, entry, output } from './testEntries';
import { useHistoryReload } from './useHistoryReload';

const url = 'https://x/hero.png';
const code = { kind: 'sound_code', code: 'play()' } as const;

it.each([
  [output({ url }), output({ id: 'out_2', url }), false, true],
  [output(), output(), false, false],
  [output(), output(), true, true],
  [output(), output({ id: 'out_2' }), true, false],
  [output({ url }), output(), true, false],
  [output({ ...code }), output({ ...code, id: 'out_2' }), true, true],
  [output({ ...code }), output({ ...code }), false, false],
  [output({ kind: 'sound_code' }), output({ kind: 'sound_code' }), true, false],
])('compares outputs %#', (first, second, inSameEntry, expected) => {
  expect(sameHistoryOutput(first, second, inSameEntry)).toBe(expected);
});

it.each([
  [entry({ origin: 'local', outputs: [output({ url })] }), true],
  [entry({ origin: 'server', outputs: [output()] }), false],
  [entry({ outputs: [output()] }), true],
  [entry({ outputs: [output(), output({ url })] }), false],
  [entry(), false],
])('knows entries of the project alone %#', (given, expected) => {
  expect(isLocalOnlyEntry(given)).toBe(expected);
});

it('lists the entries of several plugins, the newest first', () => {
  const plugin = null;
  const items = flattenChannelHistories([
    {
      channel: channel('image.artwork'),
      plugin,
      entries: [entry({ createdAt: '2026-01-02' }), entry({ id: 'edit_a' })],
    },
    { channel: channel('sprite.sprite'), plugin, entries: [entry({ id: 'msg_2', createdAt: '2026-02-01' })] },
  ]);
  expect(items.map(({ key }) => key)).toEqual([
    'prj_1:image.artwork:edit_a',
    'prj_1:sprite.sprite:msg_2',
    'prj_1:image.artwork:msg_1',
  ]);
  expect(categoryHistoryKey('image.artwork', 'msg_42')).toBe('msg_42');
  expect(categoryHistoryKey('image.artwork', 'msg_3d_42')).toBe('image.artwork:msg_3d_42');
  expect(entryGenerationContext({ channel: channel('image.artwork'), plugin, pluginTitle: 'Art' })).toMatchObject({
    pluginType: 'image.artwork',
    pluginName: 'Art',
  });
});

it('deletes an entry on the server first, and never there what only the project has', async () => {
  const context = entryGenerationContext({ channel: channel('image.artwork'), plugin: null });
  const deleteHistory = vi.fn(async (..._args: unknown[]) => {});
  const removeEntry = vi.fn(async () => {});
  const listEntries = vi.fn(async () => [entry({ id: 'msg_5', origin: 'local' })]);
  const services = { mediaGeneration: { deleteHistory }, mediaHistory: { removeEntry, listEntries } };
  const remove = (id: string) => deleteMediaHistoryEntry(services, context, id);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});

  await remove('msg_17');
  await remove('optimistic_x');
  expect(deleteHistory.mock.calls).toEqual([[context, [17]]]);
  expect(removeEntry.mock.calls).toEqual([
    [context, 'msg_17'],
    [context, 'optimistic_x'],
  ]);

  // The project's own, whatever it was called on the server that made it.
  deleteHistory.mockClear();
  await remove('msg_5');
  listEntries.mockRejectedValueOnce(new Error('EBUSY'));
  await expect(remove('msg_5')).rejects.toThrow('EBUSY');
  expect(deleteHistory).not.toHaveBeenCalled();

  removeEntry.mockRejectedValue(new Error('EBUSY'));
  await remove('msg_17');
  expect(warn).toHaveBeenCalledWith('[media-history] Local cleanup failed after server deletion', expect.any(Error));
  await expect(remove('edit_a')).rejects.toThrow('EBUSY');

  removeEntry.mockClear();
  deleteHistory.mockRejectedValue(new Error('offline'));
  await expect(remove('msg_17')).rejects.toThrow('offline');
  expect(removeEntry).not.toHaveBeenCalled();
  warn.mockRestore();
});

it('hears of changed histories while it is shown', () => {
  const [first, second] = [vi.fn(), vi.fn()];
  const { rerender, unmount } = renderHook(useHistoryReload, { initialProps: first });
  rerender(second);
  mediaHistoryRevisionStore.getState().bump();
  unmount();
  mediaHistoryRevisionStore.getState().bump();
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
});
