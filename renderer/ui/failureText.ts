import { z } from 'zod';
import { ApiError } from '../core/api/apiError';
import { ExplainedError } from '../core/explainedError';
import { getCurrentLanguage, translateKey, translateUiText } from '../text';

/**
 * What went wrong, for people and in their language. Takes a failure, or the message that a record keeps of one. (Logs
 * and records take `errorMessage`.)
 */
export function failureText(failure: unknown, withoutWords = 'unknown error'): string {
  if (failure instanceof ExplainedError && failure.textKey) return translateKey(failure.textKey, getCurrentLanguage());
  const message = failure instanceof Error ? failure.message : failure;
  return typeof message === 'string' && message ? translated(plainWords(failure) ?? message) : withoutWords;
}

/** In place of the words of the network and of a validator, which are for the log. */
function plainWords(failure: unknown): string | null {
  if (failure instanceof z.ZodError) return 'The reply could not be read. Try again later.';
  if (!(failure instanceof ApiError)) return null;
  const { status, body, code } = failure;
  if (status >= 500 && !hasWords(body)) return 'The server could not answer. Try again later.';
  const isUnanswered = code === 'NETWORK_ERROR' || code === 'TIMEOUT';
  return isUnanswered ? 'Could not reach the server. Check your connection.' : null;
}

/** Whether the service says itself what went wrong, and in the person's language. */
function hasWords(body: unknown): boolean {
  const { message, detail } = Object(body) as { message?: unknown; detail?: unknown };
  return [message, detail].some((text) => typeof text === 'string' && text !== '');
}

function translated(message: string): string {
  // What the system refuses comes as a sentence with the place, and the system's code, which is for the log.
  const [, sentence = message, place = ''] = /^([^:]+?)(: .*|\.) \([A-Z_]+\)$/s.exec(message) ?? [];
  return translateUiText(sentence, getCurrentLanguage()) + place;
}
