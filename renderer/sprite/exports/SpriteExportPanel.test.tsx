import '../testing/canvasInNode';
import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import type { ExportAnswer, ExportRequest } from './makeSpriteFiles';
import { SpriteExportPanel } from './SpriteExportPanel';
import { spriteFiles } from './spriteFiles';

/** Does the worker's work here. */
class WorkerInPage extends EventTarget {
  async postMessage({ kind, project, bitmaps }: ExportRequest) {
    const files = await spriteFiles[kind](project, (id) => bitmaps.get(id));
    this.dispatchEvent(new MessageEvent<ExportAnswer>('message', { data: { files } }));
  }
  terminate() {}
}

beforeEach(() => {
  vi.stubGlobal('Worker', WorkerInPage);
  resetSpriteEditor();
  SpriteEditorStore.getState().newBlankProject(8, 8);
});
afterEach(() => {
  vi.unstubAllGlobals();
  SpriteEditorHostOptions.downloadSink = null;
});

const settings = () => SpriteEditorStore.getState().project?.exportSettings;
const status = () => SpriteEditorStore.getState().statusMessage;

it('leaves a number as it is typed, and keeps what it means', async () => {
  const user = userEvent.setup();
  render(<SpriteExportPanel />);
  const padding = screen.getByLabelText('Padding between frames (px)');
  await user.clear(padding);
  expect([(padding as HTMLInputElement).value, settings()?.padding]).toEqual(['', 0]);
  await user.type(padding, '-12');
  expect([(padding as HTMLInputElement).value, settings()?.padding]).toEqual(['-12', 0]);
  await user.tab();
  expect(padding).toHaveProperty('value', '0');

  await user.click(screen.getByRole('button', { name: 'Row' }));
  expect(settings()?.sheetLayout).toBe('horizontal');
  expect(screen.queryByLabelText('Columns (0 = auto near-square)')).toBeNull();
});

it('says what was exported, once the host has every file', async () => {
  const user = userEvent.setup();
  const saved: string[] = [];
  let keep = () => {};
  SpriteEditorHostOptions.downloadSink = (files) =>
    new Promise<void>((resolve) => {
      saved.push(...files.map(({ name }) => name));
      keep = resolve;
    });
  render(<SpriteExportPanel />);
  await user.click(screen.getByRole('button', { name: 'Sprite sheet (.png + .json)' }));
  await vi.waitFor(() => expect(saved).toEqual(['Untitled sprite_sheet.png', 'Untitled sprite_sheet.json']));
  expect(screen.getByRole('button', { name: 'Composing…' })).toHaveProperty('disabled', true);
  expect(screen.getByRole('button', { name: 'Full package (.zip)' })).toHaveProperty('disabled', true);
  expect(status()).not.toContain('Exported');
  keep();
  await vi.waitFor(() => expect(status()).toBe('Exported sprite sheet.'));
  expect(await screen.findByRole('button', { name: 'Sprite sheet (.png + .json)' })).toHaveProperty('disabled', false);
});

it('saves what is exported where it was asked for, also when people leave the editor meanwhile', async () => {
  const save = vi.fn();
  SpriteEditorHostOptions.downloadSink = save;
  render(<SpriteExportPanel />);
  fireEvent.click(screen.getByRole('button', { name: 'Metadata only (.json)' }));
  SpriteEditorHostOptions.downloadSink = null;
  await vi.waitFor(() => expect(save).toHaveBeenCalledOnce());
});

it('says why nothing was saved', async () => {
  SpriteEditorHostOptions.downloadSink = () => Promise.reject(new Error('The disk is full'));
  render(<SpriteExportPanel />);
  await userEvent.click(screen.getByRole('button', { name: 'Full package (.zip)' }));
  await vi.waitFor(() => expect(status()).toBe('Export failed: The disk is full'));
});
