// Stock Chromium refuses to navigate to a scheme that it doesn't know. The shell serves `quorvel://<host>/` as
// `https://<host>.quorvel.internal/` and translates addresses both ways, so that nothing above it sees that host.
// The page's storage hangs on the name: never change it.
const SUFFIX = '.quorvel.internal';

/** What the browser's request interception matches. */
export const APP_REQUESTS = `https://*${SUFFIX}/*`;

export function toBrowserUrl(url: string): string {
  const parts = /^quorvel:\/\/([^/?#]*)(.*)$/is.exec(url);
  return parts ? `https://${parts[1]}${SUFFIX}${parts[2] || '/'}` : url;
}

export function toAppUrl(url: string): string {
  const parts = /^https:\/\/([^/?#]*)\.quorvel\.internal(.*)$/s.exec(url);
  return parts ? `quorvel://${parts[1]}${parts[2] || '/'}` : url;
}

export const isServedUrl = (url: string): boolean => toAppUrl(url) !== url;
