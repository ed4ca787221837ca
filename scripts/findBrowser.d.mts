/** The path of the computer's Chromium-family browser, or null. */
export function findBrowser(): string | null;
