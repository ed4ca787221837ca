// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { guardedNavigate, hasUnsavedWork } from './guardedNavigate';
import { type CodeEditorGuardHandlers, useCodeEditorGuard } from './useCodeEditorGuard';

const KEY = 'prj_1:code.godot';
const guard = useCodeEditorGuard.getState();
const state = () => useCodeEditorGuard.getState();

/** A workspace with one unsaved file, whose saving ends when the test says so. */
function openWorkspace() {
  let dirty = ['main.gd'];
  let end: { resolve: () => void; reject: (reason: unknown) => void };
  const handlers = {
    getDirtyNames: () => dirty,
    saveAll: vi.fn(() => new Promise<void>((resolve, reject) => (end = { resolve, reject }))),
    discardAll: vi.fn(() => (dirty = [])),
  } satisfies CodeEditorGuardHandlers;
  guard.register(KEY, handlers);
  return {
    handlers,
    written: () => {
      dirty = [];
      end.resolve();
    },
    refused: (reason: unknown) => end.reject(reason),
  };
}

beforeEach(() => useCodeEditorGuard.setState(useCodeEditorGuard.getInitialState()));

it('lets everything pass while nothing is registered', () => {
  const leave = vi.fn();
  guardedNavigate(leave);
  expect(leave).toHaveBeenCalledOnce();
  expect(hasUnsavedWork()).toBe(false);
});

describe('saving before a navigation', () => {
  it('navigates once the files are saved, to where the user wanted last', async () => {
    const { written } = openWorkspace();
    const [leave, leaveElsewhere] = [vi.fn(), vi.fn()];
    guardedNavigate(leave);
    const saved = guard.confirmSave();
    expect([hasUnsavedWork(), state().saving, state().promptOpen]).toEqual([true, true, true]);
    guardedNavigate(leaveElsewhere);
    written();
    await saved;
    expect([leave.mock.calls.length, leaveElsewhere.mock.calls.length]).toEqual([0, 1]);
    expect(state()).toMatchObject({ saving: false, promptOpen: false, pendingAction: null });
  });

  it('keeps asking after a failure, and says why it failed', async () => {
    const { refused, handlers } = openWorkspace();
    const leave = vi.fn();
    guardedNavigate(leave);
    const saved = guard.confirmSave();
    refused(new Error('The disk is full.'));
    await saved;
    expect(state()).toMatchObject({ saving: false, promptOpen: true, saveError: 'The disk is full.' });
    guard.confirmDiscard();
    expect(handlers.discardAll).toHaveBeenCalledOnce();
    expect(leave).toHaveBeenCalledOnce();
    expect(state().saveError).toBeNull();
  });

  it('goes nowhere when the user cancels while the files are being saved', async () => {
    const { written } = openWorkspace();
    const [leave, leaveLater] = [vi.fn(), vi.fn()];
    guardedNavigate(leave);
    const saved = guard.confirmSave();
    guard.cancelPrompt();
    guardedNavigate(leaveLater);
    written();
    await saved;
    expect(leave).not.toHaveBeenCalled();
    // The later question has not been answered yet.
    expect(leaveLater).not.toHaveBeenCalled();
    expect(state().promptOpen).toBe(true);
  });

  it('outlives a workspace that registers anew with every file it saves', async () => {
    const { handlers, written, refused } = openWorkspace();
    const leave = vi.fn();
    const registerAnew = () => {
      guard.unregister(KEY);
      guard.register(KEY, handlers);
    };
    guardedNavigate(leave);
    const failed = guard.confirmSave();
    registerAnew();
    refused('no permission');
    await failed;
    expect(state()).toMatchObject({ promptOpen: true, saveError: 'no permission' });

    const saved = guard.confirmSave();
    registerAnew();
    written();
    await saved;
    expect(leave).toHaveBeenCalledOnce();
  });

  it('drops the question with the workspace, not with an older one', async () => {
    const { written } = openWorkspace();
    const leave = vi.fn();
    guardedNavigate(leave);
    guard.unregister('prj_0:code.godot');
    expect(state().promptOpen).toBe(true);
    const saved = guard.confirmSave();
    guard.unregister(KEY);
    written();
    await saved;
    expect(leave).not.toHaveBeenCalled();
    expect(state().promptOpen).toBe(false);
  });
});
