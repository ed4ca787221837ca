// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { SessionStore } from '../sessionStore';
import { endSession, SessionEndStore } from './sessionEnd';
import { useCodeEditorGuard } from './useCodeEditorGuard';
import { usePluginWorkspaceGuard } from './usePluginWorkspaceGuard';

it('asks about unsaved code once, leads out at any time, and ends the session when the work is saved', () => {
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

it('lets people go on drawing, and leave without a question: the drawing is kept', () => {
  const { register, unregister } = usePluginWorkspaceGuard.getState();
  register('prj_1:sprite.sprite_editor', { isDirty: () => true });
  const end = vi.fn();
  endSession(end);
  expect([end.mock.calls.length, usePluginWorkspaceGuard.getState().promptOpen]).toEqual([0, false]);
  SessionEndStore.getState().leave?.();
  expect(end).toHaveBeenCalledOnce();
  unregister('prj_1:sprite.sprite_editor');
});
