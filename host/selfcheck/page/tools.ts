// Carried into the checked page with every call, so that a reload or a strict page takes nothing from them.
import type { QuorvelDesktopBridge } from '../../../shared/bridge';
import type { PageTools } from '../pageTools';
import { languageSession } from './languageSession';

declare global {
  interface Window {
    /** Absent in a page without rights. */
    quorvelDesktop?: QuorvelDesktopBridge;
  }
}

const labelOf = (element: Element) => (element.ariaLabel ?? element.textContent ?? '').trim();

const find = (selector: string, label?: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].find(
    (element) => label === undefined || labelOf(element) === label,
  );

function get(selector: string, label?: string): HTMLElement {
  const element = find(selector, label);
  if (!element) throw new Error(`The page has no ${selector}${label === undefined ? '' : ` called "${label}"`}.`);
  return element;
}

function bridge(): QuorvelDesktopBridge {
  if (!window.quorvelDesktop) throw new Error('The page has no bridge to the host.');
  return window.quorvelDesktop;
}

const nextFrame = () => new Promise<unknown>((resolve) => requestAnimationFrame(resolve));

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
  click: (selector, label) => get(selector, label).click(),
  fill: (selector, text) => {
    const field = get(selector);
    // The screens watch the field's own property: only the setter below it is heard.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  },
  valuesOf: (selector) => [...document.querySelectorAll<HTMLInputElement>(selector)].map(({ value }) => value),
  focus: (selector) => get(selector).focus(),
  hasFocus: (selector) => document.activeElement?.closest(selector) != null,
  centreOf: (selector) => {
    const { x, y, width, height } = get(selector).getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  },
  linkOf: (selector) => (get(selector) as HTMLAnchorElement).href,
  painted: async () => {
    await nextFrame();
    await nextFrame();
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
    return data.filter((value, index) => index % 4 === 3 && value > 0).length;
  },
  languageSession,
};
