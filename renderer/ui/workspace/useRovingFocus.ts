import type { FocusEvent, KeyboardEvent, RefObject } from 'react';
import { useLayoutEffect } from 'react';

const STOPS = 'button, a[href], [role="treeitem"], [role="option"], [role="tab"], [role="radio"]';
const stopsOf = (group: HTMLElement) =>
  [...group.querySelectorAll<HTMLElement>(STOPS)].filter(
    (stop) => !stop.matches(':disabled, [data-roving="off"], [data-roving="off"] *'),
  );

interface RovingFocus {
  onKeyDown(event: KeyboardEvent<HTMLElement>): void;
  onFocus(event: FocusEvent<HTMLElement>): void;
}

/**
 * Makes a group of buttons one Tab stop, in which the arrow keys move. The stop is the control that had the focus last,
 * before that the chosen one. Spread what it returns on the group's element.
 */
export function useRovingFocus(
  group: RefObject<HTMLElement | null>,
  { orientation = 'vertical' }: { orientation?: 'vertical' | 'horizontal' | 'both' } = {},
): RovingFocus {
  // After every render: controls come, go and are disabled.
  useLayoutEffect(() => {
    if (group.current) setStop(group.current);
  });

  return {
    onFocus: ({ currentTarget, target }) => setStop(currentTarget, target as HTMLElement),
    onKeyDown: (event) => {
      const stops = stopsOf(event.currentTarget);
      const at = stops.indexOf(event.target as HTMLElement);
      if (at < 0 || event.ctrlKey || event.metaKey || event.altKey) return;
      const back =
        orientation === 'horizontal'
          ? ['ArrowLeft']
          : orientation === 'vertical'
            ? ['ArrowUp']
            : ['ArrowUp', 'ArrowLeft'];
      const on =
        orientation === 'horizontal'
          ? ['ArrowRight']
          : orientation === 'vertical'
            ? ['ArrowDown']
            : ['ArrowDown', 'ArrowRight'];
      let next: HTMLElement | undefined;
      if (back.includes(event.key)) next = stops.at(at - 1);
      else if (on.includes(event.key)) next = stops[(at + 1) % stops.length];
      else if (event.key === 'Home') next = stops[0];
      else if (event.key === 'End') next = stops.at(-1);
      if (!next) return;
      event.preventDefault();
      next.focus();
    },
  };
}

const CHOSEN =
  '[aria-selected="true"], [aria-pressed="true"], [aria-checked="true"], [aria-current]:not([aria-current="false"])';

function setStop(group: HTMLElement, wanted?: HTMLElement): void {
  const stops = stopsOf(group);
  const stop =
    (wanted && stops.includes(wanted) ? wanted : undefined) ??
    stops.find((each) => each === document.activeElement) ??
    (stops.filter((each) => each.tabIndex === 0).length === 1
      ? stops.find((each) => each.tabIndex === 0)
      : undefined) ??
    stops.find((each) => each.matches(CHOSEN)) ??
    stops[0];
  for (const each of stops) each.tabIndex = each === stop ? 0 : -1;
}
