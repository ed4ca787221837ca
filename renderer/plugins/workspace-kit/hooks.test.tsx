import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import { type ReactNode, useState } from 'react';
import { expect, it, vi } from 'vitest';
import { gate } from '../../core/testing/gate';
import { type BulkNotice, useBulkSelection } from './useBulkSelection';
import { useCursorPagination } from './useCursorPagination';
import { useScopedGeneration } from './useScopedGeneration';

function Queries({ children }: { children: ReactNode }) {
  const [queries] = useState(() => new QueryClient());
  return <QueryClientProvider client={queries}>{children}</QueryClientProvider>;
}

function renderGeneration(before?: () => Promise<void>) {
  const requests: { value: string; gate: ReturnType<typeof gate<string>>; isCurrent(): boolean }[] = [];
  const heard: string[] = [];
  const hook = renderHook(
    ({ scope }) =>
      useScopedGeneration({
        scope,
        before,
        request: (value: string, isCurrent) => {
          requests.push({ value, gate: gate(), isCurrent });
          return requests.at(-1)!.gate.passed;
        },
        accepted: (result) => void heard.push(result),
        failed: (error) => void heard.push(error.message),
      }),
    { initialProps: { scope: 'a' }, wrapper: Queries },
  );
  const finish = (index: number, result: string) => act(async () => requests[index]?.gate.open(result));
  return { ...hook, requests, heard, finish };
}

it('sends one request at a time, and another as soon as nobody waits for the first', async () => {
  const { result, requests, heard, finish } = renderGeneration();
  await act(async () => {
    result.current.generate('first');
    result.current.generate('again');
  });
  expect([requests.length, result.current.isBusy()]).toEqual([1, true]);
  await waitFor(() => expect(result.current.isGenerating).toBe(true));

  await act(async () => result.current.cancel());
  await waitFor(() => expect(result.current.isGenerating).toBe(false));
  expect(requests[0]?.isCurrent()).toBe(false);
  await act(async () => result.current.generate('second'));
  await finish(0, 'one');
  expect(heard).toEqual([]);
  await finish(1, 'two');
  expect([heard, result.current.isBusy()]).toEqual([['two'], false]);
});

it('leaves behind what belongs to another scope', async () => {
  const { result, rerender, requests, heard, finish } = renderGeneration();
  await act(async () => result.current.generate('of a'));
  rerender({ scope: 'b' });
  expect([result.current.isGenerating, requests[0]?.isCurrent()]).toEqual([false, false]);
  await act(async () => result.current.generate('of b'));
  await finish(0, 'result of a');
  await finish(1, 'result of b');
  expect(heard).toEqual(['result of b']);
});

it('sends nothing when the scope has changed before the work began', async () => {
  const preparation = gate();
  const { result, rerender, requests, heard } = renderGeneration(() => preparation.passed);
  let answer: Promise<string | undefined> = Promise.resolve('unset');
  await act(async () => {
    answer = result.current.generateAsync('of a');
  });
  rerender({ scope: 'b' });
  await act(async () => preparation.open());
  expect(await answer).toBeUndefined();
  expect([requests, heard, result.current.error]).toEqual([[], [], null]);
});

it('acts on the chosen items that can be chosen', async () => {
  const notices: BulkNotice[] = [];
  const saving = gate<boolean>();
  const downloadItems = vi.fn((_: string[]) => saving.passed);
  const deleteItems = vi.fn(async (_: string[]) => {});
  const { result, rerender } = renderHook(
    ({ scope }) =>
      useBulkSelection({
        scope,
        downloadItems,
        deleteItems,
        items: ['a', 'b', 'pending', 'c'],
        getItemId: (item) => item,
        isItemSelectable: (item) => item !== 'pending',
        notify: (notice) => notices.push(notice),
      }),
    { initialProps: { scope: 'one' } },
  );
  const run = (action: () => unknown) => act(async () => void action());
  await run(() => result.current.toggleOpen());
  await run(() => result.current.handleBulkDownload());
  await run(() => result.current.toggleSelection('a'));
  await run(() => result.current.toggleAll());
  expect([...result.current.selectedIds]).toEqual(['a', 'b', 'c']);
  await run(() => result.current.toggleAll());
  expect(result.current.hasSelection).toBe(false);

  await run(() => result.current.toggleSelection('b'));
  await run(() => result.current.handleBulkDownload());
  await run(() => result.current.toggleSelection('a'));
  await run(() => result.current.handleBulkDelete());
  await run(() => saving.open(false));
  expect([downloadItems.mock.calls, deleteItems.mock.calls]).toEqual([[[['b']]], []]);
  await run(() => result.current.handleBulkDelete());
  expect([deleteItems.mock.calls, result.current.isOpen]).toEqual([[[['b']]], false]);
  expect(notices).toEqual([
    { kind: 'error', action: 'empty-download', count: 0 },
    { kind: 'error', action: 'download', count: 1 },
    { kind: 'success', action: 'delete', count: 1 },
  ]);

  await run(() => result.current.toggleOpen());
  rerender({ scope: 'two' });
  rerender({ scope: 'one' });
  expect(result.current.isOpen).toBe(false);
});

it('ends a list whose service repeats a cursor', async () => {
  const fetchPage = vi.fn(async (cursor: string | null) => ({
    items: [`after ${cursor}`],
    nextCursor: cursor === 'x' ? 'y' : 'x',
    hasNext: true,
  }));
  const { result } = renderHook(
    () => useCursorPagination({ queryKey: ['list'], initialPageParam: null as string | null, fetchPage }),
    { wrapper: Queries },
  );
  await waitFor(() => expect(result.current.hasNextPage).toBe(true));
  await act(async () => {
    await Promise.all([result.current.loadMore(), result.current.loadMore()]);
  });
  await waitFor(() => expect(result.current.items).toEqual(['after null', 'after x']));
  await act(() => result.current.loadMore());
  await waitFor(() => expect(result.current.hasNextPage).toBe(false));
  expect(fetchPage).toHaveBeenCalledTimes(3);
});
