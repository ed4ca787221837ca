import { type ReactNode, useRef } from 'react';
import { classNames } from '../classNames';
import { useRovingFocus } from './useRovingFocus';

export interface RailItem<Id extends string = string> {
  id: Id;
  label: string;
  icon: ReactNode;
  disabled?: boolean;
  /** Shown in place of the name: why it can't be chosen. */
  hint?: string;
  /** As menus write it. */
  shortcut?: string;
}

interface RailProps<Id extends string> {
  label: string;
  items: readonly RailItem<Id>[];
  value: Id;
  onSelect(id: Id): void;
  /** Shows each name below its icon. */
  named?: boolean;
  /** The id of the panel that the chosen tab shows. */
  controls?: string;
  className?: string;
}

/** The tabs of a workspace as a column of icons: one Tab stop, in which the arrow keys move. */
export function Rail<Id extends string>({ label, items, value, onSelect, named, controls, className }: RailProps<Id>) {
  const rail = useRef<HTMLDivElement>(null);
  // In narrow windows it may lie below its panel.
  const roving = useRovingFocus(rail, { orientation: 'both' });
  return (
    <div
      ref={rail}
      role="tablist"
      aria-label={label}
      aria-orientation="vertical"
      className={classNames('quorvel-rail', className)}
      data-named={named || undefined}
      {...roving}
    >
      {items.map((item) => (
        <button
          key={item.id}
          type="button"
          className="quorvel-rail__tab"
          role="tab"
          aria-selected={item.id === value}
          aria-controls={item.id === value ? controls : undefined}
          aria-label={named ? undefined : item.label}
          title={
            named ? undefined : item.hint ? item.hint : item.shortcut ? `${item.label} (${item.shortcut})` : item.label
          }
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
