import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from '../../text';
import { useRovingFocus } from '../../ui';

interface ExplorerMenuProps {
  x: number;
  y: number;
  onClose(): void;
  children: ReactNode;
}

/** A menu where the pointer is, above everything else. */
export function ExplorerMenu({ x, y, onClose, children }: ExplorerMenuProps) {
  const { t } = useTranslation();
  const list = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(list);
  const [place, setPlace] = useState({ left: x, top: y });
  const close = useRef(onClose);
  close.current = onClose;

  useLayoutEffect(() => {
    const { width = 0, height = 0 } = list.current?.getBoundingClientRect() ?? {};
    setPlace({
      left: Math.max(8, Math.min(x, window.innerWidth - width - 8)),
      top: Math.max(8, Math.min(y, window.innerHeight - height - 8)),
    });
  }, [x, y]);
  useEffect(() => {
    list.current?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true });
    const closeBeside = (event: MouseEvent) => {
      if (!list.current?.contains(event.target as Node)) close.current();
    };
    window.addEventListener('mousedown', closeBeside, true);
    return () => window.removeEventListener('mousedown', closeBeside, true);
  }, []);

  const press = (event: KeyboardEvent<HTMLElement>) => {
    // Those with Ctrl still mean the same, such as saving.
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
    if (event.key === 'Escape' || event.key === 'Tab') {
      event.preventDefault();
      onClose();
    } else roving.onKeyDown(event);
  };

  return createPortal(
    <div
      ref={list}
      role="menu"
      aria-label={t('code.explorer')}
      tabIndex={-1}
      className="explorer-menu quorvel-popover"
      style={place}
      onFocus={roving.onFocus}
      onKeyDown={press}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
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
