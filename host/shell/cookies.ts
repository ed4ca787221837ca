// The rules by which a cookie belongs to an address. Chromium's jar keeps the cookies; requests of the host choose
// from it and add to it here.

/** As the browser's jar answers it. A domain without a leading dot belongs to that host alone. */
export interface JarCookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  partitionKey?: unknown;
}

/** As the browser's jar takes it. */
export interface NewCookie {
  name: string;
  value: string;
  url: string;
  path: string;
  domain?: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite?: 'Strict' | 'Lax' | 'None';
  /** Seconds since 1970. */
  expires: number;
}

export const EXPIRED = 1;
/**
 * Session cookies would end with the browser, and people would have to sign in at every start. They get the longest
 * lifetime that browsers allow.
 */
const LASTING_SECONDS = 400 * 24 * 60 * 60;

const isLoopback = (host: string) => /^(localhost|.*\.localhost|127(\.\d+){3}|\[::1\])$/.test(host);

export function belongsTo({ domain, path, secure }: Pick<JarCookie, 'domain' | 'path' | 'secure'>, url: URL): boolean {
  const host = url.hostname;
  const sameHost = domain.startsWith('.') ? host === domain.slice(1) || host.endsWith(domain) : host === domain;
  const below = url.pathname === path || url.pathname.startsWith(path.endsWith('/') ? path : `${path}/`);
  return sameHost && below && (!secure || url.protocol === 'https:' || isLoopback(host));
}

/** The `Cookie` header of a request, longest paths first; empty when no cookie belongs to it. */
export function cookieHeader(jar: readonly JarCookie[], url: URL): string {
  return jar
    .filter((cookie) => !cookie.partitionKey && belongsTo(cookie, url))
    .sort((one, other) => other.path.length - one.path.length)
    .map(({ name, value }) => (name ? `${name}=${value}` : value))
    .join('; ');
}

/**
 * Reads one `Set-Cookie` header of a reply from `url`; null when it sets nothing. `sentAt` is the time of the reply by
 * the service's clock: where the computer's own is wrong, a cookie of minutes would expire before it arrives.
 */
export function parseSetCookie(header: string, url: URL, now = Date.now(), sentAt = now): NewCookie | null {
  const [pair = '', ...attributes] = header.split(';');
  const [name, value] = splitAt(pair, '=');
  if (!name && !value) return null;
  const cookie: NewCookie = {
    name: value === undefined ? '' : name,
    value: value ?? name,
    url: url.href,
    path: url.pathname.slice(0, Math.max(1, url.pathname.lastIndexOf('/'))),
    secure: false,
    httpOnly: false,
    expires: now / 1000 + LASTING_SECONDS,
  };
  let maxAge: number | undefined;
  for (const attribute of attributes) {
    const [key, text = ''] = splitAt(attribute, '=');
    switch (key.toLowerCase()) {
      case 'secure':
        cookie.secure = true;
        break;
      case 'httponly':
        cookie.httpOnly = true;
        break;
      case 'path':
        if (text.startsWith('/')) cookie.path = text;
        break;
      case 'domain': {
        const domain = text.replace(/^\./, '').toLowerCase();
        if (domain && domain !== url.hostname && !url.hostname.endsWith(`.${domain}`)) return null;
        // An IP address has no subdomains.
        if (domain && !/^[\d.]+$|:/.test(domain)) cookie.domain = `.${domain}`;
        break;
      }
      case 'samesite': {
        const mode = (['Strict', 'Lax', 'None'] as const).find((one) => one.toLowerCase() === text.toLowerCase());
        if (mode) cookie.sameSite = mode;
        break;
      }
      case 'expires': {
        const time = Date.parse(text);
        if (!Number.isNaN(time)) cookie.expires = Math.max(EXPIRED, (time - sentAt + now) / 1000);
        break;
      }
      case 'max-age':
        if (/^-?\d+$/.test(text)) maxAge = Number(text);
        break;
    }
  }
  if (maxAge !== undefined) cookie.expires = maxAge > 0 ? now / 1000 + maxAge : EXPIRED;
  return cookie;
}

function splitAt(text: string, separator: string): [before: string, after?: string] {
  const at = text.indexOf(separator);
  return at < 0 ? [text.trim()] : [text.slice(0, at).trim(), text.slice(at + 1).trim()];
}
