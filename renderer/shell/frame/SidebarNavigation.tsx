import {
  Activity,
  FolderKanban,
  House,
  LibraryBig,
  LogIn,
  type LucideIcon,
  Megaphone,
  MessageCircle,
  Settings,
  Tag,
} from 'lucide-react';
import type { ReactNode } from 'react';

/** What the caller's control takes: the look, the name and the content of an entry. */
interface ControlProps {
  className: string;
  title?: string;
  'aria-label': string;
  'aria-current'?: 'page';
  children: ReactNode;
}

type RenderControl = (control: ControlProps) => ReactNode;

/** Where an entry leads, and whether the person is there. */
interface Destination {
  active: boolean;
  render: RenderControl;
}

interface SidebarItem {
  id: string;
  /** A Korean source text. */
  label: string;
  icon: LucideIcon;
}

const PRIMARY_NAV_ITEMS: readonly SidebarItem[] = [
  { id: 'home', label: '홈', icon: House },
  { id: 'library', label: '라이브러리', icon: LibraryBig },
];

const SIGNED_IN_NAV_ITEMS: readonly SidebarItem[] = [
  { id: 'projects', label: '프로젝트', icon: FolderKanban },
  { id: 'activity', label: '작업 현황', icon: Activity },
];

const SECONDARY_NAV_ITEMS: readonly SidebarItem[] = [
  { id: 'pricing', label: '가격', icon: Tag },
  { id: 'notice', label: '공지사항', icon: Megaphone },
  { id: 'contact', label: '고객 문의', icon: MessageCircle },
];

const SETTINGS_NAV_ITEM: SidebarItem = { id: 'settings', label: '설정', icon: Settings };

interface SidebarNavigationProps {
  brand: ReactNode;
  account: ReactNode;
  beforeSettings: ReactNode;
  collapsed: boolean;
  authenticated: boolean;
  /** Shows a Korean source text in the page's language. */
  translate(text: string): string;
  destination(itemId: string): Destination;
}

export function SidebarNavigation({
  brand,
  account,
  beforeSettings,
  collapsed,
  authenticated,
  translate,
  destination,
}: SidebarNavigationProps) {
  const draw = ({ id, label, icon: Icon }: SidebarItem) => {
    const { active, render } = destination(id);
    return (
      <NavItem
        key={id}
        label={translate(label)}
        icon={<Icon aria-hidden strokeWidth={1.7} />}
        active={active}
        collapsed={collapsed}
        renderControl={render}
      />
    );
  };
  return (
    <SidebarColumn
      label={translate('기본 탐색')}
      brand={brand}
      footer={
        <>
          <NavGroup label={translate('설정')}>
            {beforeSettings}
            {draw(SETTINGS_NAV_ITEM)}
          </NavGroup>
          {account}
        </>
      }
    >
      <NavGroup label={translate('작업 공간')}>
        {PRIMARY_NAV_ITEMS.map(draw)}
        {authenticated && SIGNED_IN_NAV_ITEMS.map(draw)}
      </NavGroup>
      <NavGroup label="QUORVEL">{SECONDARY_NAV_ITEMS.map(draw)}</NavGroup>
    </SidebarColumn>
  );
}

interface SidebarColumnProps {
  brand: ReactNode;
  children: ReactNode;
  footer: ReactNode;
  label: string;
}

function SidebarColumn({ brand, children, footer, label }: SidebarColumnProps) {
  return (
    <aside aria-label={label} className="flex h-full flex-col gap-3">
      {brand}
      <div className="min-h-0 flex-1 overflow-y-auto">{children}</div>
      <div className="flex flex-none flex-col gap-2">{footer}</div>
    </aside>
  );
}

function NavGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <nav aria-label={label} className="quorvel-shell__navigation">
      {children}
    </nav>
  );
}

interface NavItemProps {
  label: string;
  icon: ReactNode;
  active: boolean;
  collapsed: boolean;
  renderControl: RenderControl;
}

function NavItem({ label, icon, active, collapsed, renderControl }: NavItemProps) {
  return renderControl({
    className: 'quorvel-nav-item',
    title: collapsed ? label : undefined,
    'aria-label': label,
    'aria-current': active ? 'page' : undefined,
    children: (
      <>
        {icon}
        {!collapsed && <span className="truncate">{label}</span>}
      </>
    ),
  });
}

interface SignInItemProps {
  collapsed: boolean;
  label: string;
  renderControl: RenderControl;
}

export function SignInItem({ collapsed, label, renderControl }: SignInItemProps) {
  return renderControl({
    className: 'quorvel-sign-in quorvel-lit',
    'aria-label': label,
    title: collapsed ? label : undefined,
    children: collapsed ? <LogIn aria-hidden className="size-4" /> : label,
  });
}
