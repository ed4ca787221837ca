// The browser drops the focus of a control that is disabled or taken away, and whoever uses the keyboard has lost their
// place. Here it comes back: to the control as soon as it can be used again, else to what stands beside it.
import { focusableElements } from './focusableElements';
import { topModal } from './modalStack';
import { usesMouse } from './usesMouse';
import { isTextField } from './workspace/shortcuts';

interface LostFocus {
  control: HTMLElement;
  place: readonly Surrounding[];
  disabled: boolean;
  /** The control's own action was running. */
  busy: boolean;
}

/** The control, or something around it, among what stood beside it. */
interface Surrounding {
  element: Element;
  parent: Element;
  siblings: readonly Element[];
}

/** Nobody has asked to go there: what people look at stays in view. */
const IN_PLACE = { preventScroll: true };

/** Looks after the focus of the page until the result is called. `home` takes it where nothing else is left. */
export function keepFocus(page: Document, home: () => HTMLElement | null): () => void {
  let lost: LostFocus | null = null;
  let check = 0;

  const giveBack = () => {
    if (!lost) return;
    const { control, place, disabled, busy } = lost;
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
    if (isAwaited(place)) return;
    forget();
    const stop = nearestStop(place, topModal(page));
    // After a click the next key must not write into a text field.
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
    lost = { control: target, place: placeOf(target, home()), disabled: false, busy: false };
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

/** Where a control stands: all that is around it, the nearest first. */
export function placeOf(control: Element, home: HTMLElement | null): Surrounding[] {
  const place: Surrounding[] = [];
  for (let element = control; element !== home && element.parentElement; element = element.parentElement) {
    place.push({ element, parent: element.parentElement, siblings: [...element.parentElement.children] });
  }
  return place;
}

/** The largest part that has gone with a control, and what has been opened in its place. */
function changeOf(place: readonly Surrounding[]): { parent?: Element; opened?: Element } {
  const gone = place.findLast(({ element }) => !element.isConnected);
  if (!gone) return {};
  const { element, parent, siblings } = gone;
  const before = siblings.slice(0, siblings.indexOf(element)).findLast((sibling) => sibling.parentElement === parent);
  const opened = before ? before.nextElementSibling : parent.firstElementChild;
  return { parent, opened: opened && !siblings.includes(opened) ? opened : undefined };
}

const BUSY = '[aria-busy="true"]';

/** Whether more is to come where the control was, and until then there is nothing to go to. */
function isAwaited(place: readonly Surrounding[]): boolean {
  const { parent, opened } = changeOf(place);
  const busy = opened?.querySelector(BUSY) ? opened : (opened ?? parent)?.closest(BUSY);
  return !!busy && focusableElements(busy).length === 0;
}

/** What can only be read takes the focus as well: from there the keyboard goes on. */
function readable(element: Element): HTMLElement | undefined {
  if (!(element instanceof HTMLElement) || !element.textContent) return undefined;
  element.tabIndex = -1;
  return element;
}

/** What has been opened in the control's place, else the first stop beside it that is left; within the dialog on top. */
export function nearestStop(place: readonly Surrounding[], dialog: HTMLElement | undefined): HTMLElement | undefined {
  // A dialog that has closed lay in the body, beside the whole page: the page's last control is no neighbour.
  const isReached = (element?: Element): element is Element =>
    element?.isConnected === true && element.parentElement !== document.body && (!dialog || dialog.contains(element));
  const { opened } = changeOf(place);
  // Another screen begins at its beginning.
  if (opened?.querySelector('h1')) return undefined;
  const first = isReached(opened) ? (focusableElements(opened)[0] ?? readable(opened)) : undefined;
  if (first) return first;
  for (const { element, siblings } of place) {
    const index = siblings.indexOf(element);
    for (let distance = 1; distance < siblings.length; distance++) {
      const [after, before] = [siblings[index + distance], siblings[index - distance]];
      const stop =
        (isReached(after) ? focusableElements(after)[0] : undefined) ??
        (isReached(before) ? focusableElements(before).at(-1) : undefined);
      if (stop) return stop;
    }
  }
  return undefined;
}
