import { ZodError } from 'zod';
import type { ApiNetworkDiagnostic } from '../../../shared/bridge';
import { AccountChanged, ApiError, UnexplainedRefusal } from './apiError';

/**
 * What a failed request tells of the work that it asked for, and that may be paid for. One that stands in doubt is looked for,
 * and never simply sent again.
 */
export type RequestOutcome =
  /** It has never left, or found nobody. */
  | 'unsent'
  /** The service has taken nothing, and won't. */
  | 'refused'
  /** The service has taken nothing now, and may later. */
  | 'busy'
  /** The service broke off on the way. Its records may show a part. */
  | 'failed'
  /** No answer, or that of a gateway or proxy: the service behind it may have got the request, and go on. */
  | 'unknown'
  /** The service has taken it, but its reply is of no use. */
  | 'taken';

/** Any other 4xx is a refusal, and any other 5xx a gateway's. */
const BY_STATUS: Readonly<Record<number, RequestOutcome>> = {
  408: 'unknown',
  429: 'busy',
  500: 'failed',
  502: 'unknown',
  // Gateways also say it when their connection to the service broke after the request. With a reason it is 'busy'.
  503: 'unknown',
  504: 'unknown',
};

const FAILED_BEFORE =
  /^ERR_(CONNECTION_REFUSED|NAME_NOT_RESOLVED|ADDRESS_UNREACHABLE|INTERNET_DISCONNECTED|TUNNEL_CONNECTION_FAILED|CERT_\w+)$/;

export function outcomeOfRequest(failure: unknown): RequestOutcome {
  if (failure instanceof ZodError || failure instanceof AccountChanged) return 'taken';
  // The host answers for every request that has left.
  if (!(failure instanceof ApiError)) return 'unsent';
  const { status, body } = failure;
  if (status === 0) {
    const { networkCode } = Object(body) as Partial<ApiNetworkDiagnostic>;
    return FAILED_BEFORE.test(String(networkCode)) ? 'unsent' : 'unknown';
  }
  if (status === 503 && !(failure instanceof UnexplainedRefusal)) return 'busy';
  return BY_STATUS[status] ?? (status < 500 ? 'refused' : 'unknown');
}

/** Whether the service may have begun what a failed request asked for. */
export const mayHaveArrived = (failure: unknown): boolean => ['unknown', 'taken'].includes(outcomeOfRequest(failure));
