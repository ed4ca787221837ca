import type { TransportErrorCode } from '../../../shared/bridge';

/** The failure of every backend call. */
export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    message: string,
    /** The reply's HTTP status; 0 when no reply came. */
    readonly status: number,
    /** The parsed reply: a JSON value, raw text or null. */
    readonly body?: unknown,
    /** Only for failures of the transport. */
    readonly code?: TransportErrorCode,
  ) {
    super(message);
  }
}

/** A refusal of which the service says nothing but its status. */
export class UnexplainedRefusal extends ApiError {}

/** In place of a reply that came for an account that has gone. */
export class AccountChanged extends ApiError {
  constructor() {
    super('Account changed while this request was running.', 409, null);
  }
}

/** Takes a 404 for null, and throws any other failure again. */
export function unlessNotFound(failure: unknown): null {
  if (failure instanceof ApiError && failure.status === 404) return null;
  throw failure;
}
