import { errorCode } from '../../shared/errorCode';

/** Node's names for what went wrong, and the network codes that the application's logs and screens use. */
const CODES: Record<string, string> = {
  ECONNREFUSED: 'ERR_CONNECTION_REFUSED',
  ECONNRESET: 'ERR_CONNECTION_RESET',
  EPIPE: 'ERR_CONNECTION_RESET',
  UND_ERR_SOCKET: 'ERR_CONNECTION_CLOSED',
  ETIMEDOUT: 'ERR_CONNECTION_TIMED_OUT',
  ENOTFOUND: 'ERR_NAME_NOT_RESOLVED',
  EAI_AGAIN: 'ERR_NAME_NOT_RESOLVED',
  EHOSTUNREACH: 'ERR_ADDRESS_UNREACHABLE',
  ENETUNREACH: 'ERR_INTERNET_DISCONNECTED',
  ENETDOWN: 'ERR_INTERNET_DISCONNECTED',
  CERT_HAS_EXPIRED: 'ERR_CERT_DATE_INVALID',
  CERT_NOT_YET_VALID: 'ERR_CERT_DATE_INVALID',
  CERT_REVOKED: 'ERR_CERT_REVOKED',
  CERT_UNTRUSTED: 'ERR_CERT_AUTHORITY_INVALID',
  ERR_TLS_CERT_ALTNAME_INVALID: 'ERR_CERT_COMMON_NAME_INVALID',
  DEPTH_ZERO_SELF_SIGNED_CERT: 'ERR_CERT_AUTHORITY_INVALID',
  SELF_SIGNED_CERT_IN_CHAIN: 'ERR_CERT_AUTHORITY_INVALID',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'ERR_CERT_AUTHORITY_INVALID',
  UNABLE_TO_GET_ISSUER_CERT: 'ERR_CERT_AUTHORITY_INVALID',
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: 'ERR_CERT_AUTHORITY_INVALID',
};

/** A proxy's refusals, which undici tells only by the message. */
const REFUSED_BY_PROXY = /^Proxy (response \(\d+\)|Authentication Required|Connection failed)/;

/** A failed request as an error whose message holds a network code; a request that was never valid stays as it is. */
export function networkError(error: unknown): unknown {
  for (let cause = error; cause instanceof Error; cause = firstCause(cause)) {
    if (cause.message === 'unexpected redirect') return new Error('net::ERR_UNEXPECTED_REDIRECT', { cause: error });
    if (REFUSED_BY_PROXY.test(cause.message)) return new Error('net::ERR_TUNNEL_CONNECTION_FAILED', { cause: error });
    const code = errorCode(cause);
    // A connection lost during a request can carry the code of one that was never made. `syscall` tells them apart: the
    // request may have arrived.
    const { syscall } = cause as NodeJS.ErrnoException;
    const isCutOff = syscall === 'read' || syscall === 'write';
    if (code && code in CODES) {
      return new Error(`net::${isCutOff ? 'ERR_CONNECTION_RESET' : CODES[code]}`, { cause: error });
    }
    if (code?.startsWith('UND_ERR_') || code?.startsWith('HPE_'))
      return new Error('net::ERR_INVALID_HTTP_RESPONSE', { cause: error });
  }
  return error instanceof TypeError && error.message === 'fetch failed'
    ? new Error('net::ERR_FAILED', { cause: error })
    : error;
}

/** A host with several addresses fails with one error for each. */
const firstCause = (error: Error): unknown =>
  error instanceof AggregateError && !('code' in error) ? error.errors[0] : error.cause;
