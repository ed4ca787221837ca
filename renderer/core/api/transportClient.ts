import type { ApiProxyResponse } from '../../../shared/bridge';
import type { LocaleCatalogClient } from '../../text';
import type { ApiClient, ApiMultipartForm, RequestOptions, ResponseSchema } from './apiClient';
import { assertOk, baseRequestHeaders, parseResponse, parseResponseBody } from './http';
import type { RequestDescriptor } from './requests';

export interface TransportRequest extends RequestDescriptor {
  /** Sent in place of the body. */
  form?: ApiMultipartForm;
}

export type TransportReply = Pick<ApiProxyResponse, 'status' | 'statusText' | 'bodyText'>;

/** The operations of an `ApiClient` over one `exchange`; a transport adds how a request travels. */
export abstract class TransportClient implements ApiClient {
  protected abstract readonly locales: LocaleCatalogClient;

  protected abstract exchange(request: TransportRequest, options: RequestOptions): Promise<TransportReply>;

  get<T>(path: string, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.send({ method: 'GET', path }, schema, options);
  }

  post<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.send({ method: 'POST', path, body }, schema, options);
  }

  put<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.send({ method: 'PUT', path, body }, schema, options);
  }

  patch<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.send({ method: 'PATCH', path, body }, schema, options);
  }

  postForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.send({ method: 'POST', path, form }, schema, options);
  }

  putForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T> {
    return this.send({ method: 'PUT', path, form }, schema, options);
  }

  async delete(path: string, body?: unknown, options: RequestOptions = {}): Promise<void> {
    const reply = await this.exchange({ method: 'DELETE', path, body }, options);
    assertOk(reply.status, reply.statusText, parseResponseBody(reply.bodyText));
  }

  private async send<T>(
    request: TransportRequest,
    schema: ResponseSchema<T>,
    options: RequestOptions = {},
  ): Promise<T> {
    const reply = await this.exchange(request, options);
    return parseResponse(reply.status, reply.statusText, parseResponseBody(reply.bodyText), schema);
  }

  /** Asks in the server's own code for the language; only the list of those codes is asked for in the plain language. */
  protected async requestHeaders(
    path: string,
    language: string | undefined,
    signal: AbortSignal,
    extra?: Record<string, string>,
  ): Promise<Record<string, string>> {
    const headers = baseRequestHeaders(extra);
    const wanted = language ?? headers['Accept-Language'];
    return { ...headers, 'Accept-Language': path === '/locales' ? wanted : await this.locales.resolve(wanted, signal) };
  }
}
