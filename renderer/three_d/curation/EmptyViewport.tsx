import { Box } from 'lucide-react';
import { useTranslation } from '../../text';
import { EmptyState } from '../../ui';

// The floor as the 3D view has it, seen from a corner, without starting an engine for it.
const HORIZON = 440;
const EYE_HEIGHT = 3;
const FOCAL_LENGTH = 900;
const TURN = 0.62;
const DISTANCE = 9;
const HALF_SIZE = 24;
const NEAREST = 2;

/** A line of the floor, along an axis and at an offset from it, as it looks in a square of 1000. */
function floorLine(axis: 'x' | 'z', offset: number): string {
  const ends = [-HALF_SIZE, HALF_SIZE].map((along) => {
    const [x, z] = axis === 'x' ? [along, offset] : [offset, along];
    return {
      across: x * Math.cos(TURN) - z * Math.sin(TURN),
      depth: x * Math.sin(TURN) + z * Math.cos(TURN) + DISTANCE,
    };
  });
  // Both axes lead away from the eye. What lies behind it is cut off.
  const [near, far] = ends as [(typeof ends)[0], (typeof ends)[0]];
  const cut = Math.max(0, (NEAREST - near.depth) / (far.depth - near.depth));
  const start = {
    across: near.across + cut * (far.across - near.across),
    depth: near.depth + cut * (far.depth - near.depth),
  };
  const points = [start, far].map(({ across, depth }) => [
    Math.round(500 + (FOCAL_LENGTH * across) / depth),
    Math.round(HORIZON + (FOCAL_LENGTH * EYE_HEIGHT) / depth),
  ]);
  return `M${points.join('L')}`;
}

const OFFSETS = Array.from({ length: HALF_SIZE + 1 }, (_, index) => 2 * index - HALF_SIZE).filter(Boolean);
const GRID = OFFSETS.map((offset) => floorLine('x', offset) + floorLine('z', offset)).join('');

/** The room that a model will stand in. */
export function EmptyViewport() {
  const { t } = useTranslation();
  return (
    <div className="curation-room">
      <svg aria-hidden viewBox="0 0 1000 1000" preserveAspectRatio="xMidYMid slice">
        <path d={GRID} stroke="var(--color-line)" />
        <path d={floorLine('x', 0)} stroke="var(--color-danger)" />
        <path d={floorLine('z', 0)} stroke="var(--color-info)" />
      </svg>
      <EmptyState layout="stage" icon={<Box />} description={t('production.emptyThreeDViewport')} />
    </div>
  );
}
