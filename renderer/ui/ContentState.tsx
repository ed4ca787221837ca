import { CircleAlert, Inbox } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from './classNames';

interface ContentStateProps {
  state: 'loading' | 'error' | 'empty';
  message: ReactNode;
  action?: ReactNode;
  children?: ReactNode;
  /** `inline` where earlier data is still on the screen, `block` where there is nothing else. */
  layout?: 'block' | 'inline';
  /** There is nothing else on the page, so the message is its heading. */
  isPage?: boolean;
}

const ICONS = {
  loading: <span className="size-5 animate-spin rounded-full border-2 border-line-strong border-t-accent" />,
  error: <CircleAlert />,
  empty: <Inbox />,
};

export function ContentState({ state, message, action, children, layout = 'block', isPage }: ContentStateProps) {
  return (
    <div
      role={state === 'error' ? 'alert' : 'status'}
      aria-busy={state === 'loading'}
      data-state={state}
      className={classNames('quorvel-content-state', layout === 'inline' && 'quorvel-content-state--inline')}
    >
      <span aria-hidden className="quorvel-icon-tile quorvel-content-state__icon">
        {ICONS[state]}
      </span>
      {isPage ? <h1 className="text-body font-normal tracking-normal">{message}</h1> : <p>{message}</p>}
      {children}
      {action}
    </div>
  );
}
