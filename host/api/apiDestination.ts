import { hasCredentials } from '../urlPolicy';

/** The one place that requests for the backend may go to. */
export class ApiDestination {
  /** Without a trailing slash. */
  readonly baseUrl: string;
  /** What requests present as the page that they come from. */
  readonly productOrigin: string;
  private readonly base: URL;

  constructor(productUrl: string, apiBaseUrl: string) {
    const url = new URL(apiBaseUrl);
    if (!/^https?:$/.test(url.protocol) || hasCredentials(url) || /[?#]/.test(url.href)) {
      throw new Error('Invalid API destination');
    }
    this.baseUrl = url.href.replace(/\/+$/, '');
    this.productOrigin = new URL(productUrl).origin;
    this.base = new URL(this.baseUrl);
  }

  /** The address of a path below the base; its dot segments are resolved before it is judged. */
  resolve(path: string): URL {
    const target = new URL(`${this.baseUrl}/${path.replace(/^\//, '')}`);
    const below = `${this.base.pathname.replace(/\/$/, '')}/`;
    if (
      !path ||
      target.origin !== this.base.origin ||
      !target.pathname.startsWith(below) ||
      target.href.includes('#')
    ) {
      throw new Error('Invalid API path');
    }
    return target;
  }
}
