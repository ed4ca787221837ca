import { toWhole } from '../commands/canvasTransforms';
import { contextOf, createCanvas, type FrameCanvas, type FrameContext } from '../document/canvas';
import type { LoadedSprite } from '../document/loadedSprite';
import { createSpriteFrame, DEFAULT_EXPORT_SETTINGS, newSpriteId } from '../document/spriteProject';

const SIDE = 64;
const FRAMES = 12;
const GROUND = 52;

/** One pose of a slime that stands on the ground and breathes. */
function drawDemoSpriteFrame(context: FrameContext, phase: number, shift: number): void {
  const squash = Math.abs(Math.sin(phase * 2 * Math.PI));
  const [width, height] = [30 + 10 * squash, 26 - 8 * squash];
  const x = SIDE / 2 + shift;
  const ellipse = (color: string, cx: number, cy: number, rx: number, ry: number, turn = 0) => {
    context.fillStyle = color;
    context.beginPath();
    context.ellipse(cx, cy, rx, ry, turn, 0, Math.PI * 2);
    context.fill();
  };
  ellipse('#4fd1a5', x, GROUND - height / 2, width / 2, height / 2);
  ellipse('#8ff0cd', x - 0.18 * width, GROUND - 0.65 * height, 0.14 * width, 0.16 * height, -0.5);
  context.fillStyle = '#10241d';
  for (const eye of [x - 7, x + 4]) {
    context.fillRect(toWhole(eye), toWhole(GROUND - 0.55 * height), 3, 4 - toWhole(2 * squash));
  }
}

/** Frames 5 and 10 stand aside, 8 repeats 7, and 7 has specks: something for the checks to find. */
export function createDemoProject(): LoadedSprite {
  const bitmaps = new Map<string, FrameCanvas>();
  const shifts: Readonly<Record<number, number>> = { 5: 3, 10: -4 };
  const frames = Array.from({ length: FRAMES }, (_, index) => {
    const frame = createSpriteFrame(90);
    const bitmap = createCanvas(SIDE, SIDE);
    const context = contextOf(bitmap);
    const pose = index === 7 ? 6 : index;
    drawDemoSpriteFrame(context, pose / FRAMES, shifts[index + 1] ?? 0);
    if (index === 6) {
      context.fillStyle = 'rgba(90, 90, 110, 0.9)';
      context.fillRect(4, 6, 2, 2);
      context.fillRect(57, 10, 1, 2);
    }
    bitmaps.set(frame.id, bitmap);
    return frame;
  });
  return {
    bitmaps,
    project: {
      schemaVersion: 1,
      id: newSpriteId('prj'),
      name: 'demo-slime-bounce',
      canvasWidth: SIDE,
      canvasHeight: SIDE,
      mode: 'pixel',
      frames,
      source: {
        fileName: null,
        kind: 'generated',
        importedAt: Date.now(),
        originalFrameCount: FRAMES,
        originalLoopCount: 0,
      },
      exportSettings: { ...DEFAULT_EXPORT_SETTINGS },
      revision: 0,
    },
  };
}
