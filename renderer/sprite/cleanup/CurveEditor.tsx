import { type PointerEvent, useRef, useState } from 'react';
import { useUiText } from '../../text';
import { copyCurve, curvePresets, type ResponseCurve } from '../document/responseCurve';
import { clamp01, type Point } from '../document/spriteProject';
import { buildCurveLut, normalizeCurve } from './curveLut';

interface CurveEditorProps {
  /** What the curve shapes, for those who can't see it. */
  label: string;
  curve: ResponseCurve;
  xLabel: string;
  yLabel: string;
  onChange(curve: ResponseCurve): void;
}

const HIT_DISTANCE = 0.07;
const LEAST_GAP = 0.01;
const KEY_STEP = 0.02;
const SAMPLES = 48;
const KEY_MOVES: Readonly<Record<string, readonly [dx: number, dy: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
};

/** Draws how strongly a stage acts at each level. Points are dragged, added by a click and removed by a right click. */
export function CurveEditor({ label, curve, xLabel, yLabel, onChange }: CurveEditorProps) {
  const text = useUiText();
  const [dragged, setDragged] = useState<number | null>(null);
  const drawing = useRef<SVGSVGElement>(null);
  const points = normalizeCurve(curve);
  const lut = buildCurveLut(curve);
  const line = Array.from({ length: SAMPLES + 1 }, (_, index) => {
    const t = index / SAMPLES;
    return `${(t * 100).toFixed(2)},${((1 - (lut[Math.round(t * 255)] ?? 0)) * 100).toFixed(2)}`;
  }).join(' ');

  const placeOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { left, bottom, width, height } = drawing.current?.getBoundingClientRect() ?? new DOMRect(0, 0, 1, 1);
    return { x: clamp01((clientX - left) / width), y: clamp01((bottom - clientY) / height) };
  };
  const pointAt = (place: Point): number | null => {
    const distances = points.map((point) => Math.hypot(point.x - place.x, point.y - place.y));
    const nearest = Math.min(...distances);
    return nearest < HIT_DISTANCE ? distances.indexOf(nearest) : null;
  };
  const move = (index: number, { x, y }: Point) => {
    const [before, after] = [points[index - 1], points[index + 1]];
    let kept = Math.min(Math.max(x, (before?.x ?? 0) + LEAST_GAP), (after?.x ?? 1) - LEAST_GAP);
    if (!before) kept = 0;
    else if (!after) kept = 1;
    onChange(points.with(index, { x: kept, y: clamp01(y) }));
  };
  const remove = (index: number | null) => {
    if (index === null || index === 0 || index === points.length - 1) return;
    onChange(normalizeCurve(points.toSpliced(index, 1)));
  };

  const press = (event: PointerEvent<SVGSVGElement>) => {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const place = placeOf(event);
    const hit = pointAt(place);
    if (hit !== null) {
      setDragged(hit);
      return;
    }
    const next = normalizeCurve([...points, place]);
    const added = next.findIndex(({ x, y }) => Math.abs(x - place.x) < 0.005 && Math.abs(y - place.y) < 0.005);
    setDragged(added < 0 ? null : added);
    onChange(next);
  };

  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex gap-2.5">
        {/* biome-ignore lint/a11y/useSemanticElements: a drawing is no form. */}
        <svg
          ref={drawing}
          viewBox="0 0 100 100"
          className="size-28 flex-none touch-none overflow-visible rounded-sm border border-line bg-background stroke-none"
          role="group"
          aria-label={`${label}: ${xLabel} → ${yLabel}`}
          onPointerDown={press}
          onPointerMove={(event) => {
            if (dragged !== null) move(dragged, placeOf(event));
          }}
          onPointerUp={() => setDragged(null)}
          onPointerCancel={() => setDragged(null)}
          onContextMenu={(event) => {
            event.preventDefault();
            remove(pointAt(placeOf(event)));
          }}
          onDoubleClick={(event) => remove(pointAt(placeOf(event)))}
        >
          <path
            d="M25 0V100M50 0V100M75 0V100M0 25H100M0 50H100M0 75H100"
            className="stroke-line-soft"
            strokeWidth="1"
          />
          <polyline points={line} fill="none" className="stroke-accent-strong" strokeWidth="2" />
          {points.map((point, index) => (
            <circle
              // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place in the row.
              key={index}
              cx={point.x * 100}
              cy={(1 - point.y) * 100}
              r="3"
              data-active={index === dragged || undefined}
              className="fill-accent stroke-white data-active:fill-white"
              strokeWidth="1.5"
              role="slider"
              tabIndex={0}
              aria-label={`${xLabel} ${Math.round(point.x * 100)}%`}
              aria-valuemin={0}
              aria-valuemax={100}
              aria-valuenow={Math.round(point.y * 100)}
              onKeyDown={(event) => {
                const [dx, dy] = KEY_MOVES[event.key] ?? [0, 0];
                if (event.key === 'Delete' || event.key === 'Backspace') remove(index);
                else if (dx || dy) move(index, { x: point.x + dx * KEY_STEP, y: point.y + dy * KEY_STEP });
                else return;
                event.preventDefault();
                event.stopPropagation();
              }}
            />
          ))}
        </svg>
        <div className="flex min-w-0 flex-1 flex-col justify-between gap-2">
          <p className="text-caption leading-4 text-subtle">
            → {xLabel}
            <br />↑ {yLabel}
          </p>
          <div className="grid grid-cols-2 gap-1">
            {curvePresets.map((preset) => (
              <button
                key={preset.id}
                type="button"
                className="h-6 rounded-md border border-line bg-surface-muted text-caption font-semibold hover:border-line-strong"
                onClick={() => onChange(copyCurve(preset.points))}
              >
                {preset.label}
              </button>
            ))}
          </div>
        </div>
      </div>
      <p className="text-caption text-subtle">{text('Drag points · click to add · right-click to remove')}</p>
    </div>
  );
}
