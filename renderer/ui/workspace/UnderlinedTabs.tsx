import { type ReactNode, useRef } from 'react';
import { classNames } from '../classNames';
import { useRovingFocus } from './useRovingFocus';

interface TabItem<Id extends string = string> {
  id: Id;
  label: ReactNode;
}

interface UnderlinedTabsProps<Id extends string> {
  label: string;
  tabs: readonly TabItem<Id>[];
  value: Id;
  onSelect(id: Id): void;
  controls?: string;
  className?: string;
}

/** The views of a workspace, the current one underlined. */
export function UnderlinedTabs<Id extends string>({
  label,
  tabs,
  value,
  onSelect,
  controls,
  className,
}: UnderlinedTabsProps<Id>) {
  const list = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(list, { orientation: 'horizontal' });
  return (
    <div
      ref={list}
      role="tablist"
      aria-label={label}
      className={classNames('quorvel-underlined', className)}
      {...roving}
    >
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          className="quorvel-underlined__tab"
          role="tab"
          aria-selected={tab.id === value}
          aria-controls={tab.id === value ? controls : undefined}
          onClick={() => onSelect(tab.id)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
