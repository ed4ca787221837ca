/*
 * Opens a menu at a given point and makes it usable from the keyboard. `ContextMenu` places a
 * popover, moves focus into it and passes key presses on to the roving focus, which shares the
 * `list` ref with it. The items are plain buttons that the caller passes as children.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { Popover } from './Popover';
import { placeAtPoint } from './popoverPlacement';
import { useRovingFocus } from './workspace/useRovingFocus';

interface ContextMenuProps {
  label: string;
  x: number;
  y: number;
  onClose(): void;
  children: ReactNode;
}

/** A menu where the pointer is. */
export function ContextMenu({ label, x, y, onClose, children }: ContextMenuProps) {
  const list = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(list);
  // Runs once after mounting, since arrow keys need focus inside the menu. Disabled items are
  // skipped, and `preventScroll` keeps the page from jumping.
  useEffect(() => list.current?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true }), []);

  const press = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.key === 'Tab') {
      // Tab closes the menu; without this the browser would also move the focus on to the next
      // element.
      event.preventDefault();
      onClose();
    } else roving.onKeyDown(event);
  };

  return (
    <Popover
      ref={list}
      place={(around) => placeAtPoint({ left: x, top: y }, around)}
      onClose={onClose}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      className="quorvel-menu"
      onFocus={roving.onFocus}
      onKeyDown={press}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </Popover>
  );
}

interface ContextMenuItemProps {
  onSelect(): void;
  disabled?: boolean;
  danger?: boolean;
  children: ReactNode;
}

/**
 * A press only calls `onSelect`. The item doesn't close the menu, so the caller does that in its
 * handler.
 */
export function ContextMenuItem({ onSelect, disabled, danger, children }: ContextMenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      disabled={disabled}
      data-danger={danger || undefined}
      className="quorvel-menu__item"
      onClick={onSelect}
    >
      {children}
    </button>
  );
}
