// @vitest-environment node
import { STATUS_CODES } from 'node:http';
import { expect, it } from 'vitest';
import { z } from 'zod';
import { AccountChanged, ApiError } from './apiError';
import { parseResponse } from './http';
import { mayHaveArrived, outcomeOfRequest } from './requestOutcome';

const unanswered = (networkCode: string) => new ApiError('NETWORK_ERROR', 0, { networkCode }, 'NETWORK_ERROR');
const page = '<html><h1>503</h1></html>';

it.each<[string, number | Error, unknown, string]>([
  ['nobody listens', unanswered('ERR_CONNECTION_REFUSED'), null, 'unsent'],
  ['a file of the request can’t be read', new Error('Gone'), null, 'unsent'],
  ['the connection broke', unanswered('ERR_CONNECTION_RESET'), null, 'unknown'],
  ['there was no answer in time', new ApiError('TIMEOUT', 0, undefined, 'TIMEOUT'), null, 'unknown'],
  ['the credits don’t suffice', 402, { message: 'Not enough credits.' }, 'refused'],
  ['there are too many requests', 429, null, 'busy'],
  ['the service says that it is busy', 503, { message: 'Too many models are being made.' }, 'busy'],
  ['a proxy lost the service', 503, page, 'unknown'],
  ['a gateway lost the service', 503, { message: 'Service Unavailable' }, 'unknown'],
  ['a gateway found no service', 502, page, 'unknown'],
  ['a gateway gave up', 504, { message: 'Endpoint request timed out' }, 'unknown'],
  ['the service broke off', 500, null, 'failed'],
  ['a network filter answered', 200, page, 'unknown'],
  ['the reply can’t be read', 200, { id: 'x' }, 'taken'],
  ['another account is there', new AccountChanged(), null, 'taken'],
])('%s', (_what, answer, body, outcome) => {
  const failure = typeof answer === 'number' ? failureOf(answer, body) : answer;
  expect(outcomeOfRequest(failure)).toBe(outcome);
  expect(mayHaveArrived(failure)).toBe(outcome === 'unknown' || outcome === 'taken');
});

function failureOf(status: number, body: unknown): unknown {
  try {
    return parseResponse(status, STATUS_CODES[status] ?? '', body, z.object({ id: z.number() }));
  } catch (failure) {
    return failure;
  }
}
