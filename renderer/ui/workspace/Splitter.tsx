import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { classNames } from '../classNames';

interface SplitterProps {
  label: string;
  /** The size in pixels of the panel that it sizes. */
  value: number;
  min: number;
  max: number;
  onChange(size: number): void;
  /** Where the panel lies as seen from the line. */
  panel: 'before' | 'after';
  /** `column` stands between columns and moves sideways. */
  between?: 'columns' | 'rows';
  className?: string;
}

const KEY_STEP = 16;

/** The line between two panels: drag it, or move it with the arrow keys. */
export function Splitter({ label, value, min, max, onChange, panel, between = 'columns', className }: SplitterProps) {
  const drag = useRef<{ from: number; size: number } | null>(null);
  const columns = between === 'columns';
  const direction = panel === 'before' ? 1 : -1;
  const resizing = columns ? 'is-col-resizing' : 'is-row-resizing';
  const most = Math.max(min, max);
  const set = (size: number) => {
    const next = Math.round(Math.min(most, Math.max(min, size)));
    if (next !== value) onChange(next);
  };
  const place = (event: PointerEvent) => (columns ? event.clientX : event.clientY);

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    document.body.classList.add(resizing);
    drag.current = { from: place(event), size: value };
  };
  const move = (event: PointerEvent) => {
    if (drag.current) set(drag.current.size + direction * (place(event) - drag.current.from));
  };
  const release = () => {
    document.body.classList.remove(resizing);
    drag.current = null;
  };
  const moveByKey = (event: KeyboardEvent) => {
    const [less, more] = columns ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    const target = {
      [less]: value - direction * KEY_STEP,
      [more]: value + direction * KEY_STEP,
      Home: min,
      End: most,
    }[event.key];
    if (target === undefined) return;
    event.preventDefault();
    set(target);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a line that can be moved isn't a thematic break.
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={columns ? 'vertical' : 'horizontal'}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={most}
      data-between={between}
      className={classNames('quorvel-splitter', className)}
      // Dragging takes no focus from where people type.
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onLostPointerCapture={release}
      onKeyDown={moveByKey}
    />
  );
}
