import { useState } from 'react';
import { classNames } from '../../ui';

interface ExpandableNameProps {
  name: string;
  className?: string;
}

/** A name on one line, which shows all of itself after a click. */
export function ExpandableName({ name, className }: ExpandableNameProps) {
  const [expanded, setExpanded] = useState(false);
  return (
    <button
      type="button"
      title={name}
      aria-expanded={expanded}
      onClick={() => setExpanded(!expanded)}
      className={classNames(
        'quorvel-hover-surface min-w-0 max-w-full rounded-sm text-left hover:text-ink',
        expanded ? 'break-words whitespace-normal' : 'truncate',
        className,
      )}
    >
      {name}
    </button>
  );
}
