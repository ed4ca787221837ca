import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { type SVGProps, useId } from 'react';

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

function BrandLogo(props: SVGProps<SVGSVGElement>) {
  const gradient = `${useId()}-brand`;
  return (
    <svg viewBox="0 0 44 48" aria-hidden {...props}>
      <defs>
        <linearGradient id={gradient}>
          <stop stopColor="#8b6dff" />
          <stop offset=".5" stopColor="#6c5cff" />
          <stop offset="1" stopColor="#46c2ff" />
        </linearGradient>
      </defs>
      <path
        fill={`url(#${gradient})`}
        fillRule="evenodd"
        d="M22 0 43 12v24L22 48 1 36V12L22 0Zm0 9L9 16.500v15L22 39l7-4-6-6 5-5 7 7V16.500L22 9Z"
      />
    </svg>
  );
}
