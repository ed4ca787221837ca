import { type ComponentPropsWithRef, createElement, type MouseEvent } from 'react';
import { navigateTo } from './navigateTo';

interface InAppLinkProps extends ComponentPropsWithRef<'a'> {
  href: string;
}

/** A link whose plain click changes the screen without loading a page. */
export function InAppLink({ href, onClick, ...anchor }: InAppLinkProps) {
  const follow = (event: MouseEvent<HTMLAnchorElement>) => {
    onClick?.(event);
    const isPlainClick = event.button === 0 && !(event.metaKey || event.ctrlKey || event.shiftKey || event.altKey);
    if (event.defaultPrevented || !isPlainClick) return;
    event.preventDefault();
    navigateTo(href);
  };
  return createElement('a', { ...anchor, href, onClick: follow });
}
