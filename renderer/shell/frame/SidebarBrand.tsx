import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { BrandLogo } from './BrandLogo';

interface SidebarBrandProps {
  collapsed: boolean;
  onToggle(): void;
  onHome(): void;
  homeLabel: string;
  toggleLabel: string;
}

export function SidebarBrand({ collapsed, onToggle, onHome, homeLabel, toggleLabel }: SidebarBrandProps) {
  const ToggleIcon = collapsed ? PanelLeftOpen : PanelLeftClose;
  return (
    <div className="quorvel-shell__head">
      <button
        type="button"
        className="quorvel-shell__brand"
        aria-label={homeLabel}
        title={collapsed ? homeLabel : undefined}
        onClick={onHome}
      >
        <BrandLogo className="size-7" />
        {!collapsed && <span>QUORVEL</span>}
      </button>
      <button
        type="button"
        className="quorvel-sidebar-toggle"
        aria-label={toggleLabel}
        aria-expanded={!collapsed}
        title={toggleLabel}
        onClick={onToggle}
      >
        <ToggleIcon aria-hidden />
      </button>
    </div>
  );
}
