import type { KeyboardEvent, MouseEventHandler, PointerEventHandler, ReactNode } from 'react';
import { classNames } from './classNames';
import { CARD_INTERACTIVE, CARD_SURFACE } from './looks';

interface CardProps {
  children?: ReactNode;
  /** The whole card is a button. */
  interactive?: boolean;
  onClick?: () => void;
  onPointerEnter?: PointerEventHandler<HTMLDivElement>;
  className?: string;
  ariaLabel?: string;
}

export function Card({ children, interactive = false, onClick, onPointerEnter, className, ariaLabel }: CardProps) {
  if (!interactive) {
    return (
      <div data-ui="card" className={classNames(CARD_SURFACE, className)} onPointerEnter={onPointerEnter}>
        {children}
      </div>
    );
  }

  // Clicks in dialogs and menus that the card opens bubble to it through React's portals: they aren't its own.
  const handleClick: MouseEventHandler<HTMLDivElement> = (event) => {
    if (event.currentTarget.contains(event.target as Node)) onClick?.();
  };
  // Keys pressed on a control inside the card belong to that control.
  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    onClick?.();
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a card holds headings and controls of its own, which a button can't.
    <div
      data-ui="card"
      role="button"
      tabIndex={0}
      aria-label={ariaLabel}
      className={classNames(CARD_SURFACE, CARD_INTERACTIVE, className)}
      onClick={handleClick}
      onKeyDown={handleKeyDown}
      onPointerEnter={onPointerEnter}
    >
      {children}
    </div>
  );
}

export function CardBody({ children, className }: { children?: ReactNode; className?: string }) {
  return <div className={classNames('p-5', className)}>{children}</div>;
}
