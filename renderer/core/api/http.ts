// What every transport to the backend does in the same way: headers, time-outs, and reading a reply.
import type { TransportErrorCode } from '../../../shared/bridge';
import { getCurrentLanguage } from '../../text';
import type { ApiMultipartForm, ResponseSchema } from './apiClient';
import { ApiError, UnexplainedRefusal } from './apiError';

const GENERATING_SEGMENTS = new Set([
  'generate',
  'execute',
  'runs',
  'convert',
  'remesh',
  'auto-rig',
  'animation-retarget',
  'analyze',
]);

/** In milliseconds: generation may take ten minutes, an upload five, anything else one. */
export function requestTimeoutFor(path: string, multipart: boolean): number {
  const [pathname = ''] = path.split('?', 1);
  if (pathname.split('/').some((segment) => GENERATING_SEGMENTS.has(segment))) return 600_000;
  return multipart ? 300_000 : 60_000;
}

export function abortErrorCode(signal: AbortSignal): TransportErrorCode {
  if (!signal.aborted) return 'NETWORK_ERROR';
  return signal.reason?.name === 'TimeoutError' ? 'TIMEOUT' : 'CANCELLED';
}

export function baseRequestHeaders(extra: Record<string, string> = {}) {
  return { ...extra, 'Accept-Language': getCurrentLanguage() };
}

export function normalizeApiPath(path: string): string {
  return path.startsWith('/') ? path : `/${path}`;
}

export function parseResponseBody(text: string): unknown {
  if (text === '') return null;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** The reply's own message about a failure, if it has one. */
function reasonOf(body: unknown): string | undefined {
  const { message, detail } = Object(body) as Record<string, unknown>;
  return [message, detail].find((text) => typeof text === 'string' && text !== '') as string | undefined;
}

export function parseResponse<T>(status: number, statusText: string, body: unknown, schema: ResponseSchema<T>): T {
  assertOk(status, statusText, body);
  return schema.parse(body);
}

/** Captive portals and filters answer with one in the service's place, which may have got the request or not. */
const isWebPage = (body: unknown) => typeof body === 'string' && /^\s*<(!doctype|html|head|body|script)\b/i.test(body);

export function assertOk(status: number, statusText: string, body: unknown): void {
  if (status >= 200 && status <= 299) {
    if (isWebPage(body)) throw new ApiError('NETWORK_ERROR', 0, undefined, 'NETWORK_ERROR');
    return;
  }
  const reason = reasonOf(body);
  // Many services repeat the status's name there. That of a refusal still tells something: "Payment Required".
  const isExplained = reason && (status < 500 || reason.toLowerCase() !== statusText.toLowerCase());
  if (isExplained) throw new ApiError(reason, status, body);
  throw new UnexplainedRefusal(reason || statusText || `HTTP ${status}`, status, body);
}

/** The form as the page itself sends it. */
export function toFormData(form: ApiMultipartForm): FormData {
  const data = new FormData();
  for (const [name, values] of Object.entries(form.fields)) {
    for (const value of [values].flat()) data.append(name, value);
  }
  for (const { field, filename, mimeType, fileRef, blob, bytes } of form.files ?? []) {
    if (fileRef) throw new Error('Host file references need the desktop transport.');
    data.append(field, blob ?? new Blob(bytes ? [new Uint8Array(bytes)] : [], { type: mimeType }), filename);
  }
  return data;
}
