import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { useTranslation } from '../../text';
import { Popover, placeAtPoint, useRovingFocus } from '../../ui';

interface ExplorerMenuProps {
  x: number;
  y: number;
  onClose(): void;
  children: ReactNode;
}

/** A menu where the pointer is. */
export function ExplorerMenu({ x, y, onClose, children }: ExplorerMenuProps) {
  const { t } = useTranslation();
  const list = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(list);
  useEffect(() => list.current?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true }), []);

  const press = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.key === 'Tab') {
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
      aria-label={t('code.explorer')}
      tabIndex={-1}
      className="explorer-menu"
      onFocus={roving.onFocus}
      onKeyDown={press}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </Popover>
  );
}

interface ExplorerMenuItemProps {
  onSelect(): void;
  disabled?: boolean;
  danger?: boolean;
  children: ReactNode;
}

export function ExplorerMenuItem({ onSelect, disabled, danger, children }: ExplorerMenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      disabled={disabled}
      data-danger={danger || undefined}
      className="explorer-menu__item"
      onClick={onSelect}
    >
      {children}
    </button>
  );
}
