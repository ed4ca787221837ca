import type { CSSProperties } from 'react';
import { useTranslation } from '../../text';
import type { AxisId, OrientationAxis } from './viewportOptions';

interface OrientationGizmoProps {
  axes: readonly OrientationAxis[];
  onSnap(axis: AxisId, sign: 1 | -1): void;
  onReset(): void;
}

const CENTRE = 39;
const REACH = 27;

/** The axes as they lie in the view: a click looks along one of them. */
export function OrientationGizmo({ axes, onSnap, onReset }: OrientationGizmoProps) {
  const { t } = useTranslation();
  return (
    // biome-ignore lint/a11y/useSemanticElements: not a form's fieldset.
    <div role="group" aria-label={t('viewport.orientationAria')} className="viewport-gizmo">
      <button
        type="button"
        aria-label={t('viewport.resetView')}
        title={t('viewport.resetView')}
        className="viewport-gizmo__centre"
        onClick={onReset}
      />
      {[...axes]
        .sort((one, other) => one.depth - other.depth)
        .map(({ id, sign, label, x, y, depth }) => {
          const name = `${sign > 0 ? '+' : '-'}${label}`;
          const style: CSSProperties = {
            left: CENTRE + x * REACH,
            top: CENTRE + y * REACH,
            scale: (0.82 + (0.18 * (depth + 1)) / 2).toFixed(3),
            zIndex: Math.round((depth + 1) * 50),
          };
          return (
            <button
              key={name}
              type="button"
              aria-label={`View ${name}`}
              title={name}
              data-axis={id}
              data-end={sign > 0 ? 'positive' : 'negative'}
              className="viewport-gizmo__axis"
              style={style}
              onClick={() => onSnap(id, sign)}
            >
              {sign > 0 && label}
            </button>
          );
        })}
    </div>
  );
}
