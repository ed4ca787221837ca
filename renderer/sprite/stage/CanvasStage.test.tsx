import '../testing/canvasInNode';
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { alphaBoundingBox } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { CanvasStage } from './CanvasStage';

const editor = () => SpriteEditorStore.getState();

beforeEach(() => {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  resetSpriteEditor();
  editor().newBlankProject(64, 64);
  // The canvas lies from -32 to 32 in a page without a layout.
  editor().setView({ zoom: 1, pan: { x: 0, y: 0 } });
  render(<CanvasStage empty={null} />);
});

it('lets one pointer draw at a time: a palm on the screen has no part in the stroke', () => {
  const stage = screen.getByLabelText('Untitled sprite');
  stage.setPointerCapture = () => {};
  const at = (pointerId: number, clientX: number, clientY: number) => ({
    pointerId,
    clientX,
    clientY,
    button: 0,
    buttons: 1,
  });
  fireEvent.pointerDown(stage, at(1, -10, -10));
  fireEvent.pointerDown(stage, at(2, 20, 20));
  fireEvent.pointerMove(stage, at(2, 25, 20));
  fireEvent.pointerUp(stage, at(2, 25, 20));
  fireEvent.pointerMove(stage, at(1, -5, -10));
  fireEvent.pointerUp(stage, at(1, -5, -10));
  const frame = editor().project?.frames[0]?.id ?? '';
  expect(alphaBoundingBox(FrameBitmapStore.ensure(frame, 64, 64))).toEqual({ x: 21, y: 21, w: 7, h: 2 });
});

it('zooms as far as fingers move, and not with a sideways swipe', () => {
  const stage = screen.getByLabelText('Untitled sprite');
  fireEvent.wheel(stage, { deltaX: 40, deltaY: 0 });
  expect(editor().view.zoom).toBe(1);
  for (let count = 0; count < 10; count += 1) fireEvent.wheel(stage, { deltaY: -10 });
  expect(editor().view.zoom).toBeCloseTo(1.2, 9);
});
