// Injected into the checked page with every call, so that a reload or a strict page takes nothing from them.
import type { QuorvelDesktopBridge } from '../../../shared/bridge';
import type { PageTools } from '../pageTools';
import { languageSession } from './languageSession';

declare global {
  interface Window {
    /** Absent in a page without rights. */
    quorvelDesktop?: QuorvelDesktopBridge;
  }
}

const PATIENCE_MS = 5_000;

/**
 * An `aria-label` wins even when it is empty, since `??` passes over null and undefined alone;
 * without one the whole text counts, trimmed at both ends.
 */
const labelOf = (element: Element) => (element.ariaLabel ?? element.textContent ?? '').trim();

/**
 * The first match in document order. A label has to be equal, not contained: `New` doesn't find a
 * button called `New Project`.
 */
const find = (selector: string, label?: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].find(
    (element) => label === undefined || labelOf(element) === label,
  );

/**
 * For steps that can't go on without the element; the error quotes the labels of up to 20 others,
 * so that a renamed button can be recognised.
 */
function get(selector: string, label?: string): HTMLElement {
  const element = find(selector, label);
  if (element) return element;
  const others = [...document.querySelectorAll(selector)].map((other) => `"${labelOf(other)}"`).slice(0, 20);
  const wanted = label === undefined ? selector : `${selector} called "${label}"`;
  throw new Error(`The page has no ${wanted}${others.length > 0 ? `, only ${others.join(', ')}` : ''}.`);
}

/** Answers when the condition holds, or the time is over. */
async function until(condition: () => boolean, limitMs: number): Promise<void> {
  // The condition is asked before the clock, so one that holds already costs no wait. Running out
  // of time throws nothing: the caller has to look again itself.
  for (const end = Date.now() + limitMs; !condition() && Date.now() < end; )
    await new Promise((resolve) => setTimeout(resolve, 50));
}

function bridge(): QuorvelDesktopBridge {
  if (!window.quorvelDesktop) throw new Error('The page has no bridge to the host.');
  return window.quorvelDesktop;
}

async function painted(): Promise<void> {
  // The first callback runs before its frame is drawn; the second comes a frame later, when
  // earlier changes have had their turn.
  for (let frames = 0; frames < 2; frames += 1) await new Promise((resolve) => requestAnimationFrame(resolve));
}

/**
 * An empty or missing `main` counts as unfinished, while a page without pictures passes, as
 * `every` holds for an empty list.
 */
const isComplete = () =>
  document.fonts.status === 'loaded' &&
  [...document.images].every((picture) => picture.complete) &&
  !!document.querySelector('main')?.textContent &&
  !document.querySelector('main [aria-busy=true]');

export const tools: PageTools = {
  snapshot: () => ({
    language: document.documentElement.lang,
    font: getComputedStyle(document.body).fontFamily,
    controls: document.querySelectorAll('button, input').length,
    bridge: window.quorvelDesktop?.isDesktopShell === true,
    rendered: ((document.querySelector('#root') ?? document.querySelector('main'))?.childElementCount ?? 0) > 0,
  }),
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text is none that a person reads
  read: (selector) => find(selector)?.innerText ?? '',
  has: (selector, label) => find(selector, label) !== undefined,
  click: async (selector, label) => {
    // `:enabled` never matches a link, so `a` stands beside it. After the wait `get` looks afresh,
    // and throws if there is still no such element.
    await until(() => find(selector, label)?.matches(':enabled, a') === true, PATIENCE_MS);
    get(selector, label).click();
  },
  fill: (selector, text) => {
    const field = get(selector);
    // React overrides `value` of the field itself, and would miss the change: the prototype's setter is called.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text);
    // React listens above the field, so the event has to bubble to be heard.
    field.dispatchEvent(new Event('input', { bubbles: true }));
  },
  valuesOf: (selector) => [...document.querySelectorAll<HTMLInputElement>(selector)].map(({ value }) => value),
  focus: (selector) => get(selector).focus(),
  hasFocus: (selector) => document.activeElement?.closest(selector) != null,
  // In CSS pixels from the corner of the viewport: a box at x 100 that is 40 wide gives 120.
  centreOf: (selector) => {
    const { x, y, width, height } = get(selector).getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  },
  linkOf: (selector) => (get(selector) as HTMLAnchorElement).href,
  painted,
  complete: async () => {
    await until(isComplete, PATIENCE_MS);
    await painted();
  },
  isLoaded: () => document.readyState === 'complete',
  cookies: () => document.cookie,
  keep: (key, text) => localStorage.setItem(key, text),
  capabilities: () => bridge().getCapabilities(),
  invoke: (channel, payload) => bridge().invoke(channel, payload),
  getJson: async (path) => (await fetch(path)).json(),
  post: async (path, body) => {
    const headers = { 'Content-Type': 'application/json' };
    return (await fetch(path, { method: 'POST', headers, credentials: 'include', body: JSON.stringify(body ?? {}) }))
      .ok;
  },
  countVisiblePixels: async (base64) => {
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
    const picture = await createImageBitmap(new Blob([bytes]));
    const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
    canvas.drawImage(picture, 0, 0);
    const { data } = canvas.getImageData(0, 0, picture.width, picture.height);
    // Four bytes make a pixel, the last being its alpha: of `[9, 9, 9, 0, 0, 0, 0, 5]` index 3
    // holds 0 and index 7 holds 5, which makes 1 visible pixel.
    return data.filter((value, index) => index % 4 === 3 && value > 0).length;
  },
  languageSession,
};
