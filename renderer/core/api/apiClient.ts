// Requests to the backend: their client, whose desktop form sends them through the host. `apiRoutes` has the paths,
// `authRetryApiClient` renews the session, and `requestOutcome` says what a failure means for paid work.
import type { ApiFormFile as BridgeFormFile } from '../../../shared/bridge';
import type { UiLanguage } from '../../text';

/** Validates a reply's body; every zod schema is one. */
export interface ResponseSchema<T> {
  parse(body: unknown): T;
}

export interface RequestOptions {
  signal?: AbortSignal;
  /** At most ten minutes; the default depends on the path. */
  timeoutMs?: number;
  requestId?: string;
  /** Replaces the current UI language for this request. */
  language?: UiLanguage;
}

export interface ApiFormFile extends BridgeFormFile {
  /** The content of a file of the page; read only when the request is sent. */
  blob?: Blob;
}

export interface ApiMultipartForm {
  /** A list repeats the field. */
  fields: Record<string, string | string[]>;
  files?: ApiFormFile[];
}

/** The one way to the backend. Paths are relative to the API's base; every failure of a request is an `ApiError`. */
export interface ApiClient {
  get<T>(path: string, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T>;
  post<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T>;
  put<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T>;
  patch<T>(path: string, body: unknown, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T>;
  postForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T>;
  putForm<T>(path: string, form: ApiMultipartForm, schema: ResponseSchema<T>, options?: RequestOptions): Promise<T>;
  delete(path: string, body?: unknown, options?: RequestOptions): Promise<void>;
}
