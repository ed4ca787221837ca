// Every request of the page to the backend goes through here: it leaves from the profile that holds the session
// cookies, to one pinned destination, and the page gets back the status and the text of the reply.
import { randomUUID } from 'node:crypto';
import { STATUS_CODES } from 'node:http';
import type { BodyInit } from 'undici';
import type { ApiProxyOps, ApiProxyResponse, TransportErrorCode } from '../../shared/bridge';
import type { ScopeTest } from '../fs/pathScope';
import { isRecord, type OpHandlers, recordArg, textArg, type UntrustedArgs } from '../ops';
import type { PageSender } from '../shell/shell';
import { ApiDestination } from './apiDestination';
import { ApiSession, type Profile } from './apiSession';
import type { EventStreamSource } from './eventStream';
import { multipartForm, type OpenUpload } from './multipartForm';
import { PendingUploads } from './pendingUploads';
import { replyText } from './replyText';

const METHODS: ReadonlySet<string> = new Set(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']);
const BLOCKED_HEADERS: ReadonlySet<string> = new Set(['cookie', 'host', 'authorization', 'origin', 'content-length']);
const DEFAULT_TIMEOUT_MS = 60_000;
const FORM_TIMEOUT_MS = 300_000;
const LONGEST_TIMEOUT_MS = 600_000;
const SLOW_REQUEST_MS = 3_000;

/** Never holds headers, queries, bodies or cookies. */
export interface ApiLogRecord {
  requestId: string;
  method: string;
  path: string;
  /** 0 when no reply came. */
  status: number;
  durationMs: number;
  reason: 'completed' | 'invalid-request' | TransportErrorCode;
  networkCode?: string;
}

interface ApiProxyOptions {
  session: Profile;
  assertUploadPath: ScopeTest;
  /** A packaged application logs only what failed or was slow. */
  packaged: boolean;
  log: (tag: string, record: ApiLogRecord) => void;
}

interface ProxiedRequest {
  owner: number;
  controller: AbortController;
  /** The checks have passed: a later failure is the network's. */
  sent: boolean;
  usedUploads: unknown[];
  record: ApiLogRecord;
}

type RequestArgs = UntrustedArgs<ApiProxyOps['request']['args']>;

class RequestTimeout extends Error {
  constructor() {
    super('Request timed out');
  }
}

export class ApiProxyManager {
  private readonly session: ApiSession;
  private readonly packaged: boolean;
  private readonly log: ApiProxyOptions['log'];
  private readonly uploads: PendingUploads;
  private readonly requests = new Map<string, ProxiedRequest>();
  private readonly watched = new WeakSet<PageSender>();
  private destination: ApiDestination | null = null;

  constructor({ session, assertUploadPath, packaged, log }: ApiProxyOptions) {
    this.session = new ApiSession(session);
    this.packaged = packaged;
    this.log = log;
    this.uploads = new PendingUploads(assertUploadPath);
  }

  /** Pins the destination for the life of the process. */
  initialize(productUrl: string, apiBaseUrl = new URL('/external-api', productUrl).href): void {
    const destination = new ApiDestination(productUrl, apiBaseUrl);
    if (this.destination && this.destination.baseUrl !== destination.baseUrl) {
      throw new Error('API destination already initialized');
    }
    this.destination = destination;
  }

  /** The event streams go the same way as the page's requests. */
  readonly streamSource: EventStreamSource = {
    getBaseUrl: () => this.destination?.baseUrl ?? null,
    session: { fetch: async (url, options) => this.session.fetchRenewed(url, options, this.pinned()) },
  };

  readonly ops: OpHandlers<ApiProxyOps> = {
    configure: (_args, page) => ({ baseUrl: this.admit(page).baseUrl }),
    request: (args, page) => this.request(this.admit(page), args, page.id),
    cancel: ({ requestId }, page) => {
      this.admit(page);
      const request = this.requests.get(textArg(requestId));
      if (request?.owner === page.id) request.controller.abort();
    },
    releaseRequests: (_args, page) => {
      this.admit(page);
      this.release(page.id);
    },
    clearSession: async (_args, page) => {
      const { baseUrl } = this.admit(page);
      this.release(page.id);
      await this.session.delete(new URL(baseUrl).hostname);
    },
    registerUpload: async ({ path }, page) => {
      this.admit(page);
      return { fileRef: await this.uploads.register(textArg(path), page.id) };
    },
    releaseUploads: ({ fileRefs }, page) => {
      this.admit(page);
      if (Array.isArray(fileRefs)) for (const fileRef of fileRefs) this.uploads.release(fileRef, page.id);
    },
  };

  private pinned(): ApiDestination {
    if (!this.destination) throw new Error('API destination is not initialized');
    return this.destination;
  }

  /** A page's requests are aborted when its document goes. */
  private admit(page: PageSender): ApiDestination {
    const destination = this.pinned();
    if (!this.watched.has(page)) {
      this.watched.add(page);
      const { id } = page;
      page.onDestroyed(() => this.release(id));
      page.onTopNavigation(() => this.release(id));
    }
    return destination;
  }

  private release(owner: number): void {
    for (const [requestId, request] of this.requests) {
      if (request.owner !== owner) continue;
      request.controller.abort();
      this.requests.delete(requestId);
    }
    this.uploads.releaseAll(owner);
  }

  private async request(destination: ApiDestination, args: RequestArgs, owner: number): Promise<ApiProxyResponse> {
    const method = textArg(args.method).toUpperCase();
    if (!METHODS.has(method)) throw new Error('Unsupported API method');
    const target = destination.resolve(textArg(args.path));
    const requestId = typeof args.requestId === 'string' ? args.requestId : randomUUID();
    if (this.requests.has(requestId)) throw new Error('Duplicate request ID');
    const defaultTimeoutMs = isRecord(args.form) ? FORM_TIMEOUT_MS : DEFAULT_TIMEOUT_MS;
    const timeoutMs = typeof args.timeoutMs === 'number' ? args.timeoutMs : defaultTimeoutMs;
    if (!(timeoutMs > 0 && timeoutMs <= LONGEST_TIMEOUT_MS)) throw new Error('Invalid timeout');

    const request: ProxiedRequest = {
      owner,
      controller: new AbortController(),
      sent: false,
      usedUploads: [],
      record: { requestId, method, path: target.pathname, status: 0, durationMs: 0, reason: 'completed' },
    };
    this.requests.set(requestId, request);
    const timer = setTimeout(() => request.controller.abort(new RequestTimeout()), timeoutMs);
    const startedAt = performance.now();
    try {
      return await this.send(request, destination, target, args);
    } catch (error) {
      return transportFailure(request, error);
    } finally {
      clearTimeout(timer);
      if (this.requests.get(requestId) === request) this.requests.delete(requestId);
      for (const fileRef of request.usedUploads) this.uploads.release(fileRef, owner);
      request.record.durationMs = Math.round(performance.now() - startedAt);
      this.report(request.record);
    }
  }

  private async send(
    request: ProxiedRequest,
    destination: ApiDestination,
    target: URL,
    args: RequestArgs,
  ): Promise<ApiProxyResponse> {
    const { owner, usedUploads, record } = request;
    const { signal } = request.controller;
    const headers = requestHeaders(args.headers);
    headers.set('origin', destination.productOrigin);
    headers.set('x-request-id', record.requestId);
    const body = await requestBody(args, headers, (fileRef, type) => {
      usedUploads.push(fileRef);
      return this.uploads.open(fileRef, owner, type);
    });
    signal.throwIfAborted();
    request.sent = true;
    const { method } = record;
    const options = { method, headers, body, redirect: 'error', signal } as const;
    const response = await this.session.fetch(target.href, options, destination);
    const { status } = response;
    // Many servers send no status text.
    const statusText = response.statusText || (STATUS_CODES[status] ?? '');
    record.status = status;
    const date = response.headers.get('date');
    return { status, statusText, bodyText: await replyText(response), ...(date && { date }) };
  }

  private report(record: ApiLogRecord): void {
    const { status, durationMs } = record;
    if (!this.packaged || status === 0 || status >= 400 || durationMs >= SLOW_REQUEST_MS) this.log('[api]', record);
  }
}

async function requestBody(
  { form, body }: RequestArgs,
  headers: Headers,
  openUpload: OpenUpload,
): Promise<BodyInit | undefined> {
  if (isRecord(form)) {
    headers.delete('content-type'); // the form brings its own, with the boundary
    return multipartForm(form, openUpload);
  }
  if (body === undefined) return undefined;
  headers.set('content-type', 'application/json');
  return JSON.stringify(body);
}

function requestHeaders(given: unknown): Headers {
  const headers = new Headers({ accept: 'application/json', 'accept-language': 'en' });
  for (const [name, value] of Object.entries(recordArg(given))) {
    if (typeof value === 'string' && !BLOCKED_HEADERS.has(name.toLowerCase())) headers.set(name, value);
  }
  return headers;
}

/** The reply for a request that got none. A request that failed its checks is the caller's mistake and throws. */
function transportFailure({ controller: { signal }, sent, record }: ProxiedRequest, error: unknown): ApiProxyResponse {
  if (!sent && !signal.aborted) {
    record.reason = 'invalid-request';
    throw error;
  }
  const errorCode = transportErrorCode(signal);
  record.reason = errorCode;
  const failure = { status: 0, statusText: errorCode, bodyText: '', errorCode };
  if (errorCode !== 'NETWORK_ERROR') return failure;
  // Only the code is logged: the message can hold the address with its query.
  const networkCode = error instanceof Error && error.message.match(/\bERR_[A-Z0-9_]+\b/)?.[0];
  if (networkCode) record.networkCode = networkCode;
  const { requestId, method, path } = record;
  return { ...failure, diagnostic: { requestId, method, path, ...(networkCode && { networkCode }) } };
}

function transportErrorCode(signal: AbortSignal): TransportErrorCode {
  if (!signal.aborted) return 'NETWORK_ERROR';
  return signal.reason instanceof RequestTimeout ? 'TIMEOUT' : 'CANCELLED';
}
