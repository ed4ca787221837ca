import { newSpriteId, type Point, type SpriteProject } from '../document/spriteProject';
import type { SpriteQaIssue } from '../state/spriteEditorStore';
import { type InspectedFrame, inspectFrames } from './inspectFrames';

export const qaSeverityOrder: Record<SpriteQaIssue['severity'], number> = { error: 0, warning: 1, info: 2 };

/** What would look wrong in a game. */
export function runSpriteQa(project: SpriteProject): SpriteQaIssue[] {
  const check = checkSprite(project);
  for (;;) {
    const { done, value } = check.next();
    if (done) return value;
  }
}

/** The same with a pause after each frame. */
export function* checkSprite(project: SpriteProject): Generator<undefined, SpriteQaIssue[]> {
  const frames = yield* inspectFrames(project);
  return checks
    .flatMap((check) => [...check(frames, project)])
    .map((issue) => ({ id: newSpriteId('qa'), ...issue, dismissed: false }));
}

type Issue = Omit<SpriteQaIssue, 'id' | 'dismissed'>;
type Check = (frames: readonly InspectedFrame[], project: SpriteProject) => Iterable<Issue>;

/** In this order they are listed. */
const checks: readonly Check[] = [
  function* sizeMismatch(frames, { canvasWidth, canvasHeight }) {
    for (const [frameIndex, { size }] of frames.entries()) {
      if (!size || (size.width === canvasWidth && size.height === canvasHeight)) continue;
      const sizes = `${size.width}×${size.height}, project canvas is ${canvasWidth}×${canvasHeight}`;
      const message = `Frame ${frameIndex + 1} bitmap is ${sizes}.`;
      yield { severity: 'error', code: 'size-mismatch', frameIndex, message };
    }
  },

  function* strayPixels(frames) {
    for (const [frameIndex, { strayPixels: count }] of frames.entries()) {
      if (count === 0) continue;
      const message = `Frame ${frameIndex + 1} has ${count} opaque pixel(s) far from the sprite body — likely residual background.`;
      yield { severity: 'warning', code: 'stray-pixels', frameIndex, message };
    }
  },

  function* positionShift(frames, project) {
    for (const [frameIndex, step] of stepsOf(frames)) {
      if (step <= largestStep(project)) continue;
      const message = `Content jumps ${step.toFixed(1)}px between ${neighbours(frameIndex)}.`;
      yield { severity: 'warning', code: 'position-shift', frameIndex, message };
    }
  },

  function* jitter(frames, project) {
    const steps = [...stepsOf(frames).values()];
    const small = steps.filter((step) => step > 1.5 && step < largestStep(project));
    if (steps.length < 3 || small.length < Math.ceil(steps.length / 2)) return;
    const message = 'Frequent small position shifts detected across the animation — consider Auto-align to stabilize.';
    yield { severity: 'info', code: 'jitter', frameIndex: null, message };
  },

  function* scaleJump(frames) {
    for (const [frameIndex, { box }] of frames.entries()) {
      const before = frames[frameIndex - 1]?.box;
      if (!before || !box) continue;
      const ratio = (box.w * box.h) / Math.max(1, before.w * before.h);
      if (ratio <= 1.6 && ratio >= 0.62) continue;
      const change = `×${ratio.toFixed(2)} between ${neighbours(frameIndex)}`;
      const message = `Content area changes ${change} — possible scale inconsistency.`;
      yield { severity: 'warning', code: 'scale-jump', frameIndex, message };
    }
  },

  function* duplicateFrame(frames) {
    for (const [frameIndex, { isRepeated }] of frames.entries()) {
      if (!isRepeated) continue;
      const message = `Frames ${frameIndex} and ${frameIndex + 1} are visually identical — merge durations to save memory?`;
      yield { severity: 'info', code: 'duplicate-frame', frameIndex, message };
    }
  },

  function* loopBreak(frames, project) {
    const seam = frames.length > 2 ? distance(frames.at(-1)?.centre, frames[0]?.centre) : null;
    const steps = [...stepsOf(frames).values()];
    const mean = steps.reduce((sum, step) => sum + step, 0) / Math.max(1, steps.length);
    if (seam === null || seam <= Math.max(largestStep(project), 2.5 * mean)) return;
    const message = `Loop seam: content jumps ${seam.toFixed(1)}px from the last frame back to the first.`;
    yield { severity: 'warning', code: 'loop-break', frameIndex: frames.length - 1, message };
  },
];

const neighbours = (frameIndex: number) => `frames ${frameIndex} and ${frameIndex + 1}`;

/** What moves further from one frame to the next jumps. */
const largestStep = ({ canvasWidth }: SpriteProject) => Math.max(6, canvasWidth * 0.12);

const distance = (from?: Point | null, to?: Point | null) =>
  from && to ? Math.hypot(to.x - from.x, to.y - from.y) : null;

/** How far the content moves into each frame, by the frame's index. */
function stepsOf(frames: readonly InspectedFrame[]): Map<number, number> {
  const steps = new Map<number, number>();
  for (const [index, { centre }] of frames.entries()) {
    const step = distance(frames[index - 1]?.centre, centre);
    if (step !== null) steps.set(index, step);
  }
  return steps;
}
