// The two address rules that every trust decision rests on.

const APP_SCHEME = 'quorvel:';
const LOOPBACK_HOSTS: readonly string[] = ['localhost', '127.0.0.1'];

export const hasCredentials = (url: URL): boolean => url.username !== '' || url.password !== '';

/** Whether the document at `url` is the application's own page. */
export function isTrustedDocument(url: string, appUrl: string): boolean {
  if (!URL.canParse(url) || !URL.canParse(appUrl)) return false;
  const document = new URL(url);
  const app = new URL(appUrl);
  if (hasCredentials(document)) return false;
  if (app.protocol === APP_SCHEME) {
    return document.protocol === APP_SCHEME && document.host === 'app' && app.host === 'app';
  }
  return /^https?:$/.test(document.protocol) && document.origin === app.origin;
}

/** A configured address in its normalised form; anything but HTTPS fails, except loopback HTTP while developing. */
export function resolveProductUrl(value: string, packaged: boolean): string {
  const url = new URL(value);
  const developmentHttp = !packaged && url.protocol === 'http:' && LOOPBACK_HOSTS.includes(url.hostname);
  if (hasCredentials(url) || (url.protocol !== 'https:' && !developmentHttp)) {
    throw new Error('The product URL must use HTTPS (loopback HTTP is development-only).');
  }
  return url.href;
}
