import type { ApiClient, ApiMultipartForm, RequestOptions, ResponseSchema } from './apiClient';
import { ApiError } from './apiError';
import { normalizeApiPath } from './http';

export interface AuthRetryOptions {
  /** Ends the session in the page; called at most once in a session epoch. */
  onAuthFailure(): void;
  /** Requests that belong to no session: signing in, out and up. */
  skipPaths: ReadonlySet<string>;
  getSessionEpoch?(): number;
  /** Renews the session, after which a refused request is sent once more. */
  refresh?(): Promise<void>;
  /** Ending the session closes every screen, so it passes the guards of unsaved work like any navigation. */
  hasUnsavedWork?(): boolean;
  guardedNavigate?(action: () => void): void;
}

/** The rules of accounts over any transport: no reply reaches another account, and a refused session ends. */
export class AuthRetryApiClient implements ApiClient {
  private refreshing: Promise<boolean> | null = null;
  private askedEpoch: number | null = null;
  private expiredEpoch: number | null = null;

  constructor(
    private readonly inner: ApiClient,
    private readonly options: AuthRetryOptions,
  ) {}

  get<T>(path: string, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withAuthRetry(path, () => this.inner.get(path, schema, options));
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
    return this.withAuthRetry(path, () => this.inner.postForm(path, form, schema, options));
  }

  putForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.withAuthRetry(path, () => this.inner.putForm(path, form, schema, options));
  }

  delete(path: string, body?: unknown, options?: RequestOptions): Promise<void> {
    return this.withAuthRetry(path, () => this.inner.delete(path, body, options));
  }

  private async withAuthRetry<T>(path: string, call: () => Promise<T>): Promise<T> {
    if (this.options.skipPaths.has(normalizeApiPath(path))) return call();
    const epoch = this.currentEpoch();
    const attempt = async () => {
      const result = await call();
      if (this.currentEpoch() === epoch) return result;
      throw new ApiError('Account changed while this request was running.', 409, null);
    };
    const refused = (error: unknown) =>
      error instanceof ApiError && error.status === 401 && this.currentEpoch() === epoch;

    try {
      return await attempt();
    } catch (error) {
      if (!refused(error)) throw error;
      const renewed = await this.refreshOnce();
      if (!renewed) this.expire(epoch);
      if (!renewed || this.currentEpoch() !== epoch) throw error;
    }
    try {
      return await attempt();
    } catch (error) {
      if (refused(error)) this.expire(epoch);
      throw error;
    }
  }

  private currentEpoch(): number {
    return this.options.getSessionEpoch?.() ?? 0;
  }

  /** Whether the session was renewed; one renewal serves every request that was refused meanwhile. */
  private async refreshOnce(): Promise<boolean> {
    const { refresh } = this.options;
    if (!refresh) return false;
    this.refreshing ??= refresh()
      .then(
        () => true,
        () => false,
      )
      .finally(() => {
        this.refreshing = null;
      });
    return this.refreshing;
  }

  private expire(epoch: number): void {
    const { onAuthFailure, hasUnsavedWork, guardedNavigate = (action) => action() } = this.options;
    const isOver = () => this.expiredEpoch === epoch || this.currentEpoch() !== epoch;
    // People are asked once. Whoever goes on editing is left alone until the work is saved.
    if (isOver() || (this.askedEpoch === epoch && hasUnsavedWork?.())) return;
    this.askedEpoch = epoch;
    guardedNavigate(() => {
      if (isOver()) return;
      this.expiredEpoch = epoch;
      onAuthFailure();
    });
  }
}
