// The browser drops the focus of a control that is disabled or taken away, and whoever uses the keyboard has lost their
// place. Here it comes back: to the control as soon as it can be used again, else to what stands beside it.
import { focusableElements } from './focusableElements';
import { topModal } from './modalStack';
import { usesMouse } from './usesMouse';
import { isTextField } from './workspace/shortcuts';

interface LostFocus {
  control: HTMLElement;
  /** What stood around the control, the nearest first. */
  neighbours: readonly Neighbour[];
  disabled: boolean;
  /** The control's own action was running. */
  busy: boolean;
}

interface Neighbour {
  element: Element;
  side: 'before' | 'after';
}

/** Nobody has asked to go there: what people look at stays in view. */
const IN_PLACE = { preventScroll: true };

/** Looks after the focus of the page until the result is called. `home` takes it where nothing else is left. */
export function keepFocus(page: Document, home: () => HTMLElement | null): () => void {
  let lost: LostFocus | null = null;
  let check = 0;

  const giveBack = () => {
    if (!lost) return;
    const { control, neighbours, disabled, busy } = lost;
    const focused = page.activeElement;
    if (focused && focused !== page.body) return forget();
    if (control.isConnected && control.matches(':disabled')) {
      lost.disabled = true;
      lost.busy = control.ariaBusy === 'true';
      // Its action has ended and left nothing more to do for it.
      if (!busy || lost.busy) return;
    } else if (control.isConnected && !control.closest('[hidden]')) {
      // One that could have kept the focus was left on purpose.
      if (disabled) control.focus(IN_PLACE);
      return forget();
    }
    forget();
    const stop = nearestStop(neighbours, topModal(page));
    // After a click nobody expects to write with the next key.
    const next = usesMouse() && isTextField(stop ?? null) ? null : stop;
    (next ?? topModal(page) ?? home())?.focus(IN_PLACE);
  };
  // After the page has settled: what a screen or a closing dialog does about the focus itself comes first.
  const checkSoon = () => {
    cancelAnimationFrame(check);
    check = requestAnimationFrame(() => setTimeout(giveBack));
  };
  const changes = new MutationObserver(checkSoon);
  const forget = () => {
    lost = null;
    changes.disconnect();
  };

  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget || !(target instanceof HTMLElement)) return;
    lost = { control: target, neighbours: neighboursOf(target, home()), disabled: false, busy: false };
    changes.observe(page.body, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ['disabled', 'aria-busy'],
    });
    checkSoon();
  };
  page.addEventListener('focusout', onFocusOut);
  return () => {
    forget();
    page.removeEventListener('focusout', onFocusOut);
  };
}

export function neighboursOf(control: Element, home: HTMLElement | null): Neighbour[] {
  const neighbours: Neighbour[] = [];
  for (let element: Element | null = control; element && element !== home; element = element.parentElement) {
    const { nextElementSibling: after, previousElementSibling: before } = element;
    if (after) neighbours.push({ element: after, side: 'after' });
    if (before) neighbours.push({ element: before, side: 'before' });
  }
  return neighbours;
}

/** The first that is still there, within the dialog on top. */
export function nearestStop(
  neighbours: readonly Neighbour[],
  dialog: HTMLElement | undefined,
): HTMLElement | undefined {
  for (const { element, side } of neighbours) {
    if (!element.isConnected || (dialog && !dialog.contains(element))) continue;
    const stop = focusableElements(element).at(side === 'after' ? 0 : -1);
    if (stop) return stop;
  }
  return undefined;
}
