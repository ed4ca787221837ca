import { z } from 'zod';
import { errorMessage } from '../../../shared/errorMessage';
import { ApiError } from './apiError';

/** Whether the service says itself what went wrong, and in the person's language. */
const hasWords = (body: unknown): boolean => {
  const { message, detail } = Object(body) as { message?: unknown; detail?: unknown };
  return [message, detail].some((text) => typeof text === 'string' && text !== '');
};

/** What people are told of a failure, in English. The words of the network and of a validator are for the log. */
export function failureMessage(failure: unknown): string {
  if (failure instanceof z.ZodError) return 'The reply could not be read. Try again later.';
  if (failure instanceof ApiError && failure.status >= 500 && !hasWords(failure.body)) {
    return 'The server could not answer. Try again later.';
  }
  const unanswered = failure instanceof ApiError && (failure.code === 'NETWORK_ERROR' || failure.code === 'TIMEOUT');
  return unanswered ? 'Could not reach the server. Check your connection.' : errorMessage(failure);
}
