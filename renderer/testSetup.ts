import { webcrypto } from 'node:crypto';
import { cleanup, configure } from '@testing-library/react';
import { afterAll, afterEach } from 'vitest';
import { rememberPage } from './rememberPage';
import { UI_LANGUAGES } from './text/language';
import { type TextRoom, textRooms } from './text/rooms';
import { loadLanguage, loadTexts } from './text/texts';

afterAll(rememberPage());
// Without vitest's globals the testing library doesn't register its own clean-up.
afterEach(cleanup);
// A busy machine needs longer than the default second.
configure({ asyncUtilTimeout: 20_000 });

// jsdom lays nothing out, so it has no observers: nothing ever comes into view or changes its size.
class IdleObserver {
  observe() {}
  unobserve() {}
  disconnect() {}
  takeRecords() {
    return [];
  }
}
globalThis.IntersectionObserver ??= IdleObserver as unknown as typeof IntersectionObserver;
globalThis.ResizeObserver ??= IdleObserver as unknown as typeof ResizeObserver;
// Nor has it a layer above the page: what would be there is shown in its place.
HTMLElement.prototype.showPopover ??= function () {
  this.removeAttribute('popover');
};
// Nor does it encrypt.
if (!crypto.subtle) Object.defineProperty(crypto, 'subtle', { value: webcrypto.subtle });
// Nor is it ever idle.
globalThis.requestIdleCallback ??= () => 0;
globalThis.cancelIdleCallback ??= () => {};

// Tests open any room in any language.
await loadTexts(...(Object.keys(textRooms) as TextRoom[]));
await Promise.all(UI_LANGUAGES.map(loadLanguage));
