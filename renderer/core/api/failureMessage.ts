import { z } from 'zod';
import { errorMessage } from '../../../shared/errorMessage';
import { ApiError } from './apiError';

/** What people are told of a failure, in English. The words of the network and of a validator are for the log. */
export function failureMessage(failure: unknown): string {
  if (failure instanceof z.ZodError) return 'The reply could not be read. Try again later.';
  const unanswered = failure instanceof ApiError && (failure.code === 'NETWORK_ERROR' || failure.code === 'TIMEOUT');
  return unanswered ? 'Could not reach the server. Check your connection.' : errorMessage(failure);
}
