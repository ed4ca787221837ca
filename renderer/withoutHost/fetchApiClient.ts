import type { RequestOptions } from '../core/api/apiClient';
import { ApiError } from '../core/api/apiError';
import { abortErrorCode, normalizeApiPath, requestTimeoutFor, toFormData } from '../core/api/http';
import { createRequestScope, type RequestScope } from '../core/api/requestScope';
import { TransportClient, type TransportReply, type TransportRequest } from '../core/api/transportClient';
import { createLocaleCatalogClient, fetchLocaleLoader, type LocaleCatalogClient } from '../text';

/** Sends requests from the page itself. */
export class FetchApiClient extends TransportClient {
  protected readonly locales: LocaleCatalogClient;
  private readonly baseUrl: string;

  constructor(
    baseUrl: string,
    private readonly getAuthToken: () => Promise<string | null | undefined>,
  ) {
    super();
    this.baseUrl = baseUrl.replace(/\/$/, '');
    this.locales = createLocaleCatalogClient(fetchLocaleLoader(baseUrl));
  }

  protected async exchange(request: TransportRequest, options: RequestOptions): Promise<TransportReply> {
    const scope = createRequestScope(options, requestTimeoutFor(request.path, request.form !== undefined));
    try {
      return await this.fetchReply(request, options, scope);
    } catch (error) {
      // `fetch` reports every failure of the network as a TypeError.
      if (!scope.signal.aborted && !(error instanceof TypeError)) throw error;
      throw new ApiError('Request failed', 0, undefined, abortErrorCode(scope.signal));
    } finally {
      scope.dispose();
    }
  }

  private async fetchReply(
    { method, path, body, form }: TransportRequest,
    options: RequestOptions,
    { signal, requestId }: RequestScope,
  ): Promise<TransportReply> {
    const token = await this.getAuthToken();
    signal.throwIfAborted();
    const headers = await this.requestHeaders(path, options.language, signal, {
      Accept: 'application/json',
      'X-Request-ID': requestId,
    });
    if (token) headers.Authorization = `Bearer ${token}`;
    if (!form && body !== undefined) headers['Content-Type'] = 'application/json';
    const reply = await fetch(this.baseUrl + normalizeApiPath(path), {
      method,
      headers,
      credentials: 'include',
      signal,
      body: form ? toFormData(form) : JSON.stringify(body),
    });
    return { status: reply.status, statusText: reply.statusText, bodyText: await reply.text() };
  }
}
