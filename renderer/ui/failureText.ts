import { z } from 'zod';
import type { ApiNetworkDiagnostic } from '../../shared/bridge';
import { plainRefusal } from '../../shared/systemRefusal';
import { ApiError, UnexplainedRefusal } from '../core/api/apiError';
import { ExplainedError } from '../core/explainedError';
import { getCurrentLanguage, translateKey, translateUiText } from '../text';

/**
 * What went wrong, for people and in their language. Takes a failure, or the message that a record keeps of one. (Logs
 * and records take `errorMessage`.)
 */
export function failureText(failure: unknown, withoutWords?: string): string {
  if (failure instanceof ExplainedError && failure.textKey) return translateKey(failure.textKey, getCurrentLanguage());
  const message = failure instanceof Error ? failure.message : failure;
  const words = plainWords(failure, withoutWords) ?? message;
  if (typeof words !== 'string' || !words) return withoutWords ?? 'unknown error';
  return plainRefusal(words, (sentence) => translateUiText(sentence, getCurrentLanguage()));
}

const NO_ANSWER = 'The server could not answer. Try again later.';
const SERVER_FAILED = /^(HTTP 5\d\d|Internal Server Error|Bad Gateway|Service Unavailable|Gateway Time-?out)$/i;

/** In place of the words of the network and of a validator, which are for the log. */
function plainWords(failure: unknown, withoutWords: string | undefined): string | null {
  if (failure instanceof z.ZodError) return 'The reply could not be read. Try again later.';
  if (!(failure instanceof ApiError)) return recordedWords(failure instanceof Error ? failure.message : failure);
  const { status, body, code } = failure;
  if (failure instanceof UnexplainedRefusal) {
    if (status >= 500) return NO_ANSWER;
    return status === 401 ? 'Sign in required.' : (withoutWords ?? 'The server has refused this without a reason.');
  }
  const { networkCode = '' } = Object(body) as Partial<ApiNetworkDiagnostic>;
  return networkWords(code, networkCode);
}

/** Downloads fail with the message alone, and a record keeps no more of a failure. */
function recordedWords(message: unknown): string | null {
  if (typeof message !== 'string') return null;
  if (SERVER_FAILED.test(message)) return NO_ANSWER;
  if (message.startsWith('net::')) return networkWords('NETWORK_ERROR', message.slice(5));
  const [, code, details = ''] = /^(NETWORK_ERROR|TIMEOUT)(?: \[(.*?)\])?(?: — .*)?$/s.exec(message) ?? [];
  return networkWords(code, /\bERR_\w+/.exec(details)?.[0] ?? '');
}

function networkWords(code: string | undefined, networkCode: string): string | null {
  if (networkCode.startsWith('ERR_CERT_')) {
    return "The server's certificate is not trusted. Check the computer's clock, virus scanner and network.";
  }
  if (networkCode === 'ERR_TUNNEL_CONNECTION_FAILED') {
    return 'The proxy of this network does not let the connection through. Check its settings.';
  }
  const isUnanswered = code === 'NETWORK_ERROR' || code === 'TIMEOUT';
  return isUnanswered ? 'Could not reach the server. Check your connection.' : null;
}
