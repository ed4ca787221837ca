import type { ApiClient, ApiMultipartForm, RequestOptions, ResponseSchema } from './apiClient';
import { AccountChanged, ApiError } from './apiError';
import { ApiRoutes } from './apiRoutes';
import { normalizeApiPath } from './http';
import { registeredAnew } from './toUploadFilePart';

/** A single refusal may be a race with another request, which has just renewed the session. */
const REFUSALS_AT_THE_END = 2;

export interface AuthRetryOptions {
  /** Ends the session in the page; called at most once in a session epoch. */
  onAuthFailure(): void;
  /** Called for each request that finds the session expired. Unsaved work may delay `end`, which ends it in the page. */
  letGo?(end: () => void): void;
  /** Requests that belong to no session: signing in, out and up. */
  skipPaths: ReadonlySet<string>;
  getSessionEpoch?(): number;
  /**
   * Asks who is signed in, past this client; the service renews the session with its answer. Without it, the first refusal
   * ends the session.
   */
  refresh?(): Promise<unknown>;
}

const isRefusal = (error: unknown) => error instanceof ApiError && error.status === 401;

/**
 * The rules of accounts over any transport: no reply reaches another account, a refused request renews the session and goes
 * once more, and a session that can't be renewed has ended.
 */
export class AuthRetryApiClient implements ApiClient {
  private renewal: Promise<boolean> | null = null;
  private expiredEpoch: number | null = null;

  constructor(
    private readonly inner: ApiClient,
    private readonly options: AuthRetryOptions,
  ) {}

  get<T>(path: string, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    const asksForMember = normalizeApiPath(path) === ApiRoutes.members.root;
    return this.withAuthRetry(path, () => this.inner.get(path, schema, options), { asksForMember });
  }

  post<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withAuthRetry(path, () => this.inner.post(path, body, schema, options));
  }

  put<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withAuthRetry(path, () => this.inner.put(path, body, schema, options));
  }

  patch<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withAuthRetry(path, () => this.inner.patch(path, body, schema, options));
  }

  postForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withForm(path, form, (sent) => this.inner.postForm(path, sent, schema, options));
  }

  putForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withForm(path, form, (sent) => this.inner.putForm(path, sent, schema, options));
  }

  delete(path: string, body?: unknown, options?: RequestOptions): Promise<void> {
    return this.withAuthRetry(path, () => this.inner.delete(path, body, options));
  }

  private withForm<T>(path: string, form: ApiMultipartForm, call: (form: ApiMultipartForm) => Promise<T>): Promise<T> {
    const callAgain = async () => call(await registeredAnew(form));
    return this.withAuthRetry(path, () => call(form), { callAgain });
  }

  private async withAuthRetry<T>(
    path: string,
    call: () => Promise<T>,
    /** `asksForMember`: its refusal is the first answer to the question that renews the session. */
    { callAgain = call, asksForMember = false } = {},
  ): Promise<T> {
    if (this.options.skipPaths.has(normalizeApiPath(path))) return call();
    const epoch = this.currentEpoch();
    const attempt = async (send: () => Promise<T>) => {
      const result = await send();
      if (this.currentEpoch() === epoch) return result;
      throw new AccountChanged();
    };

    try {
      return await attempt(call);
    } catch (error) {
      if (!isRefusal(error) || this.isOver(epoch)) throw error;
      const isRenewed = await this.renew(asksForMember ? 1 : 0).catch((failure: unknown) => {
        // The renewal got no answer, so the session may go on. The request itself was refused.
        throw asksForMember ? failure : error;
      });
      if (!isRenewed) this.expire(epoch);
      if (!isRenewed || this.currentEpoch() !== epoch) throw error;
    }
    // A refusal now is about the request itself, such as a mistyped password.
    return attempt(callAgain);
  }

  private currentEpoch(): number {
    return this.options.getSessionEpoch?.() ?? 0;
  }

  private isOver(epoch: number): boolean {
    return this.expiredEpoch === epoch || this.currentEpoch() !== epoch;
  }

  /** Whether there is still a session; one renewal serves every request that was refused meanwhile. */
  private renew(refusals: number): Promise<boolean> {
    this.renewal ??= this.ask(refusals).finally(() => {
      this.renewal = null;
    });
    return this.renewal;
  }

  private async ask(refusals: number): Promise<boolean> {
    if (!this.options.refresh || refusals === REFUSALS_AT_THE_END) return false;
    try {
      await this.options.refresh();
      return true;
    } catch (error) {
      if (!isRefusal(error)) throw error;
      return this.ask(refusals + 1);
    }
  }

  private expire(epoch: number): void {
    const { onAuthFailure, letGo = (end) => end() } = this.options;
    if (this.isOver(epoch)) return;
    letGo(() => {
      if (this.isOver(epoch)) return;
      this.expiredEpoch = epoch;
      onAuthFailure();
    });
  }
}
