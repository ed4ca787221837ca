import type { ReactNode } from 'react';
import { classNames } from '../classNames';

/** Actions that belong together, as rows of one list. */
export function JoinedList({ label, children }: { label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: not a form's fieldset.
    <div role="group" aria-label={label} className="quorvel-joined">
      {children}
    </div>
  );
}

interface JoinedActionProps {
  icon?: ReactNode;
  disabled?: boolean;
  onClick(): void;
  /** Small fields that belong to the action, at the row's end. */
  trailing?: ReactNode;
  className?: string;
  children: ReactNode;
}

export function JoinedAction({ icon, disabled, onClick, trailing, className, children }: JoinedActionProps) {
  return (
    <div className={classNames('quorvel-joined__row', className)}>
      <button type="button" className="quorvel-joined__action" disabled={disabled} onClick={onClick}>
        {icon}
        <span>{children}</span>
      </button>
      {trailing}
    </div>
  );
}
