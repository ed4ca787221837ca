import type { ReactNode } from 'react';
import { UnderlinedTabs } from '../../ui';

interface WorkspaceHeaderProps<Id extends string> {
  title: ReactNode;
  subtitle?: ReactNode;
  tabs?: readonly { id: Id; label: string }[];
  activeTab: Id;
  onTabChange(id: Id): void;
  actions?: ReactNode;
  /** Names the tabs. */
  navigationLabel: string;
  /** Below a bar that names the workspace already: tabs and actions alone. */
  compact?: boolean;
}

export function WorkspaceHeader<Id extends string>({
  title,
  subtitle,
  tabs = [],
  activeTab,
  onTabChange,
  actions,
  navigationLabel,
  compact = false,
}: WorkspaceHeaderProps<Id>) {
  if (compact && tabs.length === 0 && !actions) return null;
  return (
    <header className="flex flex-none items-center gap-4 border-b border-line-soft pr-4">
      {!compact && (
        <div className="min-w-0 py-3 pl-4">
          <h2 className="truncate text-h3">{title}</h2>
          {subtitle && <p className="truncate text-caption text-muted">{subtitle}</p>}
        </div>
      )}
      {!compact && actions && <div className="ml-auto flex flex-none gap-1">{actions}</div>}
      {tabs.length > 0 && (
        <UnderlinedTabs
          label={navigationLabel}
          tabs={tabs}
          value={activeTab}
          onSelect={onTabChange}
          className="border-b-0"
        />
      )}
      {compact && actions && <div className="ml-auto flex flex-none gap-1">{actions}</div>}
    </header>
  );
}
