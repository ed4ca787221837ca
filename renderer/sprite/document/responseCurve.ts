import type { Point } from './spriteProject';

/** Input level to output level, both from 0 to 1. */
export type ResponseCurve = Point[];

const curve = (...points: [number, number][]): ResponseCurve => points.map(([x, y]) => ({ x, y }));

/** In the order in which the curve editor offers them. Take a copy, never the list itself. */
export const curvePresets = [
  { id: 'linear', label: 'Linear', points: curve([0, 0], [1, 1]) },
  { id: 'hard', label: 'Hard', points: curve([0, 0], [0.45, 0.03], [0.55, 0.97], [1, 1]) },
  { id: 'soft', label: 'Soft', points: curve([0, 0], [0.5, 0.3], [1, 1]) },
  { id: 'full', label: 'Full', points: curve([0, 1], [1, 1]) },
] as const;

type CurvePresetId = (typeof curvePresets)[number]['id'];

export const copyCurve = (points: readonly Point[]): ResponseCurve => points.map((point) => ({ ...point }));

export function presetCurve(id: CurvePresetId): ResponseCurve {
  return copyCurve(curvePresets.find((preset) => preset.id === id)?.points ?? []);
}

/** Where the de-alias and colour-key stages begin. */
export const defaultDeAliasCurve = (): ResponseCurve => curve([0, 1], [0.55, 1], [1, 0.4]);
export const defaultColorKeyCurve = (): ResponseCurve => curve([0, 0], [0.2, 0.85], [1, 1]);
