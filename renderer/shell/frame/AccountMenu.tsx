import { ArrowRight, ChevronRight, ChevronsUpDown, LogOut, UserRound } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { Avatar, classNames } from '../../ui';
import { accountMenuWidth, placeAccountMenu } from './placeAccountMenu';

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
  /** Runs the sign-out now, later or never: it closes every screen. */
  guardSignOut(signOut: () => void): void;
}

export function AccountMenu(props: AccountMenuProps) {
  const { name, avatar, collapsed, open, onOpenChange, labels, onSignOut, guardSignOut } = props;
  const trigger = useRef<HTMLButtonElement>(null);
  const popoverId = useId();
  // The browser closes the popover when its button is pressed, and the click that follows must not open it again.
  const openAtPress = useRef(false);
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
        onPointerDown={() => {
          openAtPress.current = open;
        }}
        onClick={({ detail }) => onOpenChange(!(detail > 0 ? openAtPress.current : open))}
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
  usePlacement(popover, trigger, collapsed);
  const close = useRef(() => {});
  close.current = () => onOpenChange(false);

  useEffect(() => {
    popover.current?.querySelector('button')?.focus();
    const isOutside = (target: EventTarget | null) =>
      target instanceof Node && !popover.current?.contains(target) && !trigger.current?.contains(target);
    const closeOutside = ({ target }: Event) => {
      if (isOutside(target)) close.current();
    };
    document.addEventListener('pointerdown', closeOutside, true);
    document.addEventListener('focusin', closeOutside);
    return () => {
      document.removeEventListener('pointerdown', closeOutside, true);
      document.removeEventListener('focusin', closeOutside);
    };
  }, [trigger]);

  const select = (action: () => void) => () => {
    onOpenChange(false);
    trigger.current?.focus();
    action();
  };
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    onOpenChange(false);
    trigger.current?.focus();
  };

  return (
    <div
      ref={popover}
      id={id}
      popover="auto"
      role="dialog"
      aria-label={labels.account}
      className="quorvel-account-menu quorvel-popover"
      onToggle={({ newState }) => newState === 'closed' && onOpenChange(false)}
      onKeyDown={closeOnEscape}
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
    </div>
  );
}

/** Shows the popover and keeps it at its button, whatever moves or changes size. */
function usePlacement(
  popover: RefObject<HTMLDivElement | null>,
  trigger: RefObject<HTMLButtonElement | null>,
  collapsed: boolean,
) {
  useLayoutEffect(() => {
    const menu = popover.current;
    const button = trigger.current;
    if (!menu || !button) return;
    if ('showPopover' in menu) {
      if (!menu.matches(':popover-open')) menu.showPopover();
    } else (menu as HTMLElement).removeAttribute('popover');

    const place = () => {
      const sidebarWidth = Number.parseFloat(getComputedStyle(button).getPropertyValue('--quorvel-sidebar-width'));
      const around = {
        trigger: button.getBoundingClientRect(),
        collapsed,
        sidebarWidth: sidebarWidth || 256,
        window: { width: window.innerWidth, height: window.innerHeight },
      };
      // The height follows from the width.
      menu.style.width = `${accountMenuWidth(around)}px`;
      const { left, top } = placeAccountMenu(around, menu.offsetHeight);
      menu.style.left = `${left}px`;
      menu.style.top = `${top}px`;
    };
    place();
    const sizes = new ResizeObserver(place);
    sizes.observe(menu);
    sizes.observe(button);
    window.addEventListener('resize', place);
    window.addEventListener('scroll', place, true);
    return () => {
      sizes.disconnect();
      window.removeEventListener('resize', place);
      window.removeEventListener('scroll', place, true);
    };
  }, [popover, trigger, collapsed]);
}
