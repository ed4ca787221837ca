import { errorMessage } from '../../../shared/errorMessage';
import { ApiError } from './apiError';

/** What people are told of a failure, in English. Where no answer came, the failure's own message is for the log. */
export function failureMessage(failure: unknown): string {
  const unanswered = failure instanceof ApiError && (failure.code === 'NETWORK_ERROR' || failure.code === 'TIMEOUT');
  return unanswered ? 'Could not reach the server. Check your connection.' : errorMessage(failure);
}
