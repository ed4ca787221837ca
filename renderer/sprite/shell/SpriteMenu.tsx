import { Check } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { Popover, useRovingFocus } from '../../ui';

interface SpriteMenuProps {
  label: string;
  children: ReactNode;
}

/** A menu of the top bar. Any click in its list closes it. */
export function SpriteMenu({ label, children }: SpriteMenuProps) {
  const [open, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(list);

  useEffect(() => {
    // Opened by keyboard, the menu takes the focus.
    if (open && trigger.current?.matches(':focus-visible')) {
      list.current?.querySelector<HTMLElement>('.menu__item:enabled')?.focus();
    }
  }, [open]);

  const openByArrow = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' || open) return;
    event.preventDefault();
    setOpen(true);
  };

  return (
    <>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="menu"
        aria-expanded={open}
        className="menu__trigger sprite-text-tool"
        onClick={() => setOpen(!open)}
        onKeyDown={openByArrow}
      >
        {label}
      </button>
      {open && (
        <Popover
          ref={list}
          trigger={trigger}
          onClose={() => setOpen(false)}
          role="menu"
          aria-label={label}
          tabIndex={-1}
          className="menu__list quorvel-menu"
          // A press of the mouse leaves the focus on the trigger.
          onMouseDown={(event) => event.preventDefault()}
          onClick={({ detail }) => {
            setOpen(false);
            // After a click nothing keeps the focus, so that the arrows move the sprite.
            if (detail > 0) trigger.current?.blur();
          }}
          {...roving}
        >
          {children}
        </Popover>
      )}
    </>
  );
}

interface SpriteMenuItemProps {
  onClick(): void;
  disabled?: boolean;
  /** For entries that are on or off. */
  checked?: boolean;
  shortcut?: string;
  children: ReactNode;
}

export function SpriteMenuItem({ onClick, disabled, checked, shortcut, children }: SpriteMenuItemProps) {
  const state = checked === undefined ? { role: 'menuitem' } : { role: 'menuitemcheckbox', 'aria-checked': checked };
  return (
    <button type="button" {...state} disabled={disabled} className="menu__item quorvel-menu__item" onClick={onClick}>
      {checked !== undefined && (
        <span className="w-5 flex-none">{checked && <Check aria-hidden className="size-3.5" />}</span>
      )}
      {children}
      {shortcut && <kbd>{shortcut}</kbd>}
    </button>
  );
}
