import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { guardedNavigate } from '../../core/guards/guardedNavigate';
import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import { usePluginWorkspaceGuard } from '../../core/guards/usePluginWorkspaceGuard';
import { UnsavedChangesDialog } from '../../ui';
import { CodeUnsavedChangesPrompt } from './CodeUnsavedChangesPrompt';
import { SpriteDiscardDialog } from './SpriteDiscardDialog';

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

beforeEach(() => {
  useCodeEditorGuard.setState(useCodeEditorGuard.getInitialState());
  usePluginWorkspaceGuard.setState(usePluginWorkspaceGuard.getInitialState());
});

it('asks about code files, shows why a save failed and lets the user cancel while saving', async () => {
  let fail = (_: Error) => {};
  useCodeEditorGuard.getState().register('prj_1:code.godot', {
    getDirtyNames: () => ['main.gd'],
    saveAll: () => new Promise((_, reject) => (fail = reject)),
    discardAll: () => {},
  });
  const leave = vi.fn();
  render(<CodeUnsavedChangesPrompt />);
  expect(screen.queryByRole('dialog')).toBeNull();
  act(() => guardedNavigate(leave));
  expect(screen.getByRole('dialog', { name: 'Save changes?' }).textContent).toContain('Your changes to "main.gd"');

  await userEvent.click(button('Save'));
  expect([button('Cancel'), button("Don't Save"), button('Saving…')].map(({ disabled }) => disabled)).toEqual([
    true,
    true,
    true,
  ]);
  await act(async () => fail(new Error('The disk is full.')));
  expect(screen.getByRole('alert').textContent).toBe('The disk is full.');
  expect(document.activeElement).toBe(button('Save'));

  await userEvent.keyboard('{Enter}');
  expect(screen.queryByRole('alert')).toBeNull();
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(leave).not.toHaveBeenCalled();

  act(() => guardedNavigate(leave));
  await userEvent.click(button("Don't Save"));
  expect(leave).toHaveBeenCalledOnce();
});

it('speaks of a patch where one needs the files', async () => {
  const answers = { onSave: vi.fn(), onDiscard: vi.fn(), onCancel: vi.fn() };
  render(<UnsavedChangesDialog open mode="applyPatch" fileName={null} fileCount={3} {...answers} />);
  expect(screen.getByRole('dialog', { name: 'Resolve unsaved changes' }).textContent).toContain('3 open files');
  await userEvent.click(button('Save & Apply'));
  await userEvent.click(button('Discard & Apply'));
  await userEvent.click(button('Cancel Patch'));
  expect(Object.values(answers).map((answer) => answer.mock.calls.length)).toEqual([1, 1, 1]);
});

it('leaves the sprite editor only when the user says so', async () => {
  usePluginWorkspaceGuard.getState().register('prj_1:sprite.sprite_editor', { isDirty: () => true });
  const leave = vi.fn();
  render(<SpriteDiscardDialog />);
  act(() => guardedNavigate(leave));
  await userEvent.click(button('Cancel'));
  expect(screen.queryByRole('dialog')).toBeNull();

  act(() => guardedNavigate(leave));
  expect(leave).not.toHaveBeenCalled();
  await userEvent.click(button('Leave without saving'));
  expect(leave).toHaveBeenCalledOnce();
  expect(screen.queryByRole('dialog')).toBeNull();
});
