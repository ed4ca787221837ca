// A client that keeps its cookies, as the application does.
import { randomUUID } from 'node:crypto';
import { DEMO_EMAIL, DEMO_PASSWORD } from './seed';

export class TestClient {
  readonly cookies = new Map<string, string>();

  constructor(private readonly origin: string) {}

  /**
   * Caller headers are spread last, so they replace the defaults, for example another
   * accept-language. With redirect set to error, fetch rejects on a redirect instead of following
   * it.
   */
  async request(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Response> {
    const cookie = [...this.cookies].map((pair) => pair.join('=')).join('; ');
    const reply = await fetch(`${this.origin}/external-api${path}`, {
      method,
      headers: {
        cookie,
        accept: /\/(events|stream)(\?|$)/.test(path) ? 'text/event-stream' : 'application/json',
        'accept-language': 'en-US',
        origin: this.origin,
        'x-request-id': randomUUID(),
        ...(body !== undefined && !(body instanceof FormData) && { 'content-type': 'application/json' }),
        ...headers,
      },
      body: body instanceof FormData ? body : body === undefined ? null : JSON.stringify(body),
      redirect: 'error',
    });
    // Each Set-Cookie header arrives as its own entry, and the attributes after the first
    // semicolon are dropped. "a=1; Path=/" stores a as 1, while "a=; Max-Age=0" has an empty value
    // and removes a, so later requests no longer send it.
    for (const set of reply.headers.getSetCookie()) {
      const [, name, value] = /^([^=]+)=([^;]*)/.exec(set)!;
      if (value) this.cookies.set(name!, value);
      else this.cookies.delete(name!);
    }
    return reply;
  }

  async json<T = unknown>(method: string, path: string, body?: unknown, headers?: Record<string, string>): Promise<T> {
    // The status is not checked: an error answer is parsed and returned like any other.
    return (await this.request(method, path, body, headers)).json() as Promise<T>;
  }

  signIn(email = DEMO_EMAIL): Promise<Response> {
    return this.request('POST', '/auth/login', { email, password: DEMO_PASSWORD });
  }
}
