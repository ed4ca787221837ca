import { type ReactNode, useRef } from 'react';
import { useRovingFocus } from './useRovingFocus';

interface RailItem<Id extends string> {
  id: Id;
  label: string;
  icon: ReactNode;
  disabled?: boolean;
  /** Shown in place of the name: why it can't be chosen. */
  hint?: string;
}

interface RailProps<Id extends string> {
  label: string;
  items: readonly RailItem<Id>[];
  value: Id;
  onSelect(id: Id): void;
  /** Shows each name below its icon. */
  named?: boolean;
}

/** The tools of a workspace as a column of icons: one Tab stop, in which the arrow keys move. */
export function Rail<Id extends string>({ label, items, value, onSelect, named }: RailProps<Id>) {
  const rail = useRef<HTMLDivElement>(null);
  // In narrow windows it may lie below its panel.
  const roving = useRovingFocus(rail, { orientation: 'both' });
  return (
    <div
      ref={rail}
      role="toolbar"
      aria-label={label}
      aria-orientation="vertical"
      className="quorvel-rail"
      data-named={named || undefined}
      {...roving}
    >
      {items.map((item) => (
        <button
          key={item.id}
          type="button"
          className="quorvel-rail__tool"
          aria-pressed={item.id === value}
          aria-label={named ? undefined : item.label}
          title={named ? undefined : (item.hint ?? item.label)}
          disabled={item.disabled}
          onClick={() => onSelect(item.id)}
        >
          {item.icon}
          {named && <span>{item.label}</span>}
        </button>
      ))}
    </div>
  );
}
