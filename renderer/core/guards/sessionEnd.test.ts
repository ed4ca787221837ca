// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { SessionStore } from '../sessionStore';
import { endSession, SessionEndStore } from './sessionEnd';
import { useCodeEditorGuard } from './useCodeEditorGuard';

it('asks about unsaved work once, leads out at any time, and ends the session when the work is saved', () => {
  let names = ['main.gd'];
  const guard = () => useCodeEditorGuard.getState();
  guard().register('prj_1:code.godot', { getDirtyNames: () => names, saveAll: async () => {}, discardAll: () => {} });
  const end = vi.fn();
  endSession(end);
  expect(guard().promptOpen).toBe(true);
  guard().cancelPrompt();
  endSession(end);
  expect(guard().promptOpen).toBe(false);

  SessionEndStore.getState().leave?.();
  expect(guard().promptOpen).toBe(true);
  guard().cancelPrompt();
  expect(end).not.toHaveBeenCalled();
  names = [];
  endSession(end);
  expect(end).toHaveBeenCalledOnce();

  SessionStore.getState().setAccount('ana');
  expect(SessionEndStore.getState().leave).toBeNull();
  SessionStore.getState().setAccount(null);
  guard().unregister('prj_1:code.godot');
});
