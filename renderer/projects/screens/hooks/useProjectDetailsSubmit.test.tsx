import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { gate } from '../../../core/testing/gate';
import { switchUiLanguage } from '../../../text';
import { type SaveProjectDetails, useProjectDetailsSubmit } from './useProjectDetailsSubmit';

const details = (name: string, description = '') => ({ name, description });

it('saves once at a time, and tells the saving when the screen has gone', async () => {
  const saved = gate();
  const save = vi.fn<SaveProjectDetails>(() => saved.passed);
  const { result, unmount } = renderHook(() => useProjectDetailsSubmit(save));
  await act(async () => {
    void result.current.submit(details(` ${'a'.repeat(80)} `, ' b '));
    void result.current.submit(details('c'));
  });
  expect(result.current.busy).toBe(true);
  expect(save).toHaveBeenCalledExactlyOnceWith(details('a'.repeat(80), 'b'), expect.any(Function));
  const isMounted = save.mock.calls[0]?.[1];
  expect(isMounted?.()).toBe(true);
  unmount();
  expect(isMounted?.()).toBe(false);
  saved.open();
});

it.each([
  ['a blank name', details('  ')],
  ['a long name', details('a'.repeat(81))],
  ['a long description', details('a', 'b'.repeat(501))],
])('refuses %s, then takes the next try', async (_, invalid) => {
  const save = vi.fn<SaveProjectDetails>(async () => {});
  const { result } = renderHook(() => useProjectDetailsSubmit(save));
  await act(() => result.current.submit(invalid));
  expect(result.current).toMatchObject({ error: 'Invalid project details.', busy: false });
  expect(save).not.toHaveBeenCalled();
  await act(() => result.current.submit(details('Sky')));
  expect(result.current.error).toBeNull();
  expect(save).toHaveBeenCalledOnce();
});

it("says what went wrong in the user's language", async () => {
  await act(() => switchUiLanguage('ko'));
  const { result } = renderHook(() => useProjectDetailsSubmit(async () => {}));
  await act(() => result.current.submit(details('')));
  expect(result.current.error).toBe('프로젝트 이름이나 설명이 올바르지 않습니다.');
  await act(() => switchUiLanguage('en'));
});
