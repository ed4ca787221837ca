import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../../../ui';

interface SidePanelProps {
  header: ReactNode;
  children: ReactNode;
  onClose(): void;
  closeLabel: string;
}

/** Everything about one thing, beside the others. */
export function SidePanel({ header, children, onClose, closeLabel }: SidePanelProps) {
  return (
    <aside className="quorvel-side-panel">
      <header>
        {header}
        <IconButton label={closeLabel} icon={<X aria-hidden />} onClick={onClose} />
      </header>
      {children}
    </aside>
  );
}
