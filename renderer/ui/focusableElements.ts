const FOCUSABLE = 'button:enabled, input:enabled, select:enabled, textarea:enabled, a[href], [tabindex]';

/** What the Tab key stops at inside an element, in its order. */
export function focusableElements(container: Element): HTMLElement[] {
  const candidates = [...container.querySelectorAll<HTMLElement>(FOCUSABLE)];
  if (container instanceof HTMLElement && container.matches(FOCUSABLE)) candidates.unshift(container);
  return candidates.filter((element) => {
    if (element.tabIndex < 0 || element.closest('[hidden], [inert], [aria-hidden="true"]')) return false;
    const style = getComputedStyle(element);
    return style.display !== 'none' && style.visibility !== 'hidden';
  });
}
