import { ArrowRight, ChevronRight, ChevronsUpDown, LogOut, UserRound } from 'lucide-react';
import { type RefObject, useEffect, useId, useRef, useState } from 'react';
import { Avatar, classNames, Popover } from '../../ui';
import { placeAccountMenu } from './placeAccountMenu';

interface AccountMenuProps {
  name: string;
  avatar?: string;
  collapsed: boolean;
  open: boolean;
  onOpenChange(open: boolean): void;
  plan: string;
  credits: string;
  labels: Record<'account' | 'plan' | 'credits' | 'pricing' | 'signOut' | 'error', string>;
  onAccount(): void;
  onPricing(): void;
  onSignOut(): Promise<void>;
  /** Calls the sign-out once unsaved work is saved or discarded; never when people cancel. */
  guardSignOut(signOut: () => void): void;
}

export function AccountMenu(props: AccountMenuProps) {
  const { name, avatar, collapsed, open, onOpenChange, labels, onSignOut, guardSignOut } = props;
  const trigger = useRef<HTMLButtonElement>(null);
  const popoverId = useId();
  const { signingOut, failed, signOut } = useSignOut(onSignOut);

  return (
    <>
      <button
        ref={trigger}
        type="button"
        className={classNames('quorvel-account-trigger', collapsed && 'size-10 justify-center self-center p-0')}
        aria-label={collapsed ? labels.account : `${name} ${labels.account}`}
        title={collapsed ? labels.account : undefined}
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? popoverId : undefined}
        onClick={() => onOpenChange(!open)}
      >
        <Avatar src={avatar} name={name} />
        {!collapsed && (
          <>
            <span className="min-w-0 flex-1">
              <span className="block truncate text-label font-semibold">{name}</span>
              <span className="block text-caption text-subtle">{labels.account}</span>
            </span>
            <ChevronsUpDown aria-hidden className="size-4 flex-none text-muted" />
          </>
        )}
      </button>
      {open && (
        <AccountPopover
          {...props}
          id={popoverId}
          trigger={trigger}
          signingOut={signingOut}
          failed={failed}
          onSignOutClick={() => guardSignOut(() => void signOut())}
        />
      )}
    </>
  );
}

/** One sign-out at a time; a failed one can be repeated. */
function useSignOut(onSignOut: () => Promise<void>) {
  const running = useRef(false);
  const [signingOut, setSigningOut] = useState(false);
  const [failed, setFailed] = useState(false);
  const signOut = async () => {
    if (running.current) return;
    running.current = true;
    setSigningOut(true);
    setFailed(false);
    try {
      await onSignOut();
    } catch {
      setFailed(true);
    } finally {
      running.current = false;
      setSigningOut(false);
    }
  };
  return { signingOut, failed, signOut };
}

interface AccountPopoverProps extends AccountMenuProps {
  id: string;
  trigger: RefObject<HTMLButtonElement | null>;
  signingOut: boolean;
  failed: boolean;
  onSignOutClick(): void;
}

function AccountPopover({
  id,
  trigger,
  collapsed,
  onOpenChange,
  plan,
  credits,
  labels,
  onAccount,
  onPricing,
  signingOut,
  failed,
  onSignOutClick,
}: AccountPopoverProps) {
  const popover = useRef<HTMLDivElement>(null);
  useEffect(() => popover.current?.querySelector('button')?.focus(), []);

  const select = (action: () => void) => () => {
    onOpenChange(false);
    action();
  };

  return (
    <Popover
      ref={popover}
      id={id}
      trigger={trigger}
      place={(around) => placeAccountMenu(around, { collapsed, sidebarWidth: sidebarWidthAt(trigger.current) })}
      onClose={() => onOpenChange(false)}
      role="dialog"
      aria-label={labels.account}
      className="quorvel-account-menu"
    >
      <div className="quorvel-account-menu__summary">
        <div className="flex items-end justify-between gap-3">
          <div className="min-w-0">
            <p className="text-caption whitespace-nowrap text-subtle">{labels.plan}</p>
            <p className="truncate font-semibold">{plan}</p>
          </div>
          <button type="button" className="quorvel-account-menu__link" onClick={select(onPricing)}>
            {labels.pricing}
            <ArrowRight aria-hidden className="size-3.5" />
          </button>
        </div>
        <div className="flex items-center justify-between gap-3 text-label">
          <span className="text-muted">{labels.credits}</span>
          <b className="tabular-nums">{credits}</b>
        </div>
      </div>
      <button type="button" className="quorvel-option" onClick={select(onAccount)}>
        <UserRound aria-hidden />
        <span className="flex-1">{labels.account}</span>
        <ChevronRight aria-hidden />
      </button>
      <hr className="my-1.5 border-line" />
      <button type="button" className="quorvel-option" disabled={signingOut} onClick={onSignOutClick}>
        <LogOut aria-hidden />
        {labels.signOut}
      </button>
      {failed && (
        <p role="alert" className="px-2.5 py-1.5 text-caption text-danger">
          {labels.error}
        </p>
      )}
    </Popover>
  );
}

function sidebarWidthAt(trigger: HTMLElement | null): number {
  const width = trigger && getComputedStyle(trigger).getPropertyValue('--quorvel-sidebar-width');
  return Number.parseFloat(width ?? '') || 256;
}
