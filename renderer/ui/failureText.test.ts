import { afterEach, expect, it } from 'vitest';
import { z } from 'zod';
import { ApiError } from '../core/api/apiError';
import { assertOk } from '../core/api/http';
import { setCurrentLanguage } from '../text';
import { failureText } from './failureText';

afterEach(() => setCurrentLanguage('en'));

it('tells people that the server was out of reach, and not what the transport wrote about it', () => {
  const offline = new ApiError('NETWORK_ERROR [PUT /members; ERR_CONNECTION_REFUSED]', 0, null, 'NETWORK_ERROR');
  expect(failureText(offline)).toBe('Could not reach the server. Check your connection.');
  setCurrentLanguage('ko');
  expect(failureText(offline)).toBe('서버에 연결하지 못했습니다. 연결을 확인하세요.');
});

it.each([
  ['NETWORK_ERROR [GET /external-api/plugins/a; ERR_CONNECTION_RESET; request=1]', 'Could not reach the server'],
  [
    'NETWORK_ERROR [POST /external-api/plugins/a; ERR_TUNNEL_CONNECTION_FAILED; request=1]',
    'The proxy of this network',
  ],
  ['TIMEOUT', 'Could not reach the server'],
  ['NETWORK_ERROR [POST /a; ERR_TIMED_OUT; request=1] — {"method":"POST"}', 'Could not reach the server'],
  ['net::ERR_CERT_DATE_INVALID', 'certificate'],
  ['Bad Gateway', 'The server could not answer'],
  ['NETWORK_ERROR is what my game prints', 'NETWORK_ERROR is what my game prints'],
])('has the same words for what a record keeps: %s', (message, words) => {
  expect([failureText(message), failureText(new Error(message))]).toEqual(
    Array(2).fill(expect.stringContaining(words)),
  );
});

it.each([
  ['ERR_CERT_AUTHORITY_INVALID', 'certificate'],
  ['ERR_TUNNEL_CONNECTION_FAILED', 'proxy'],
])('says of %s what is no fault of the connection', (networkCode, culprit) => {
  const diagnostic = { requestId: '1', method: 'GET', path: '/members', networkCode };
  expect(failureText(new ApiError('NETWORK_ERROR', 0, diagnostic, 'NETWORK_ERROR'))).toContain(culprit);
});

it('says in their language that the server failed, unless it says more itself', () => {
  setCurrentLanguage('fr-FR');
  const told = (status: number, statusText: string, body: unknown, withoutWords?: string) => {
    try {
      return assertOk(status, statusText, body);
    } catch (error) {
      return failureText(error, withoutWords);
    }
  };
  expect(told(502, 'Bad Gateway', '<html>')).toBe('Le serveur n’a pas pu répondre. Réessayez plus tard.');
  const bare = { statusCode: 500, message: 'Internal server error' };
  expect(told(500, 'Internal Server Error', bare)).toBe('Le serveur n’a pas pu répondre. Réessayez plus tard.');
  const message = 'Maintenance jusqu’à 4 h.';
  expect(told(503, 'Service Unavailable', { message })).toBe(message);
  expect(told(429, 'Too Many Requests', { message: 'Too Many Requests' })).toBe('Too Many Requests');
  expect(told(422, 'Unprocessable Entity', null)).toBe('Le serveur a refusé cela sans donner de raison.');
  expect(told(422, 'Unprocessable Entity', null, 'Rien n’a été enregistré.')).toBe('Rien n’a été enregistré.');
  expect(told(401, 'Unauthorized', null)).toBe('Connexion requise.');
});

it('tells in their language what the system refuses, and where, also when only the message is left', () => {
  setCurrentLanguage('fr-FR');
  const told = (message: string) => [failureText(new Error(message)), failureText(message)];
  expect(told("ENOSPC: no space left on device, write 'C:\\Sky\\a (2).png'")).toEqual(
    Array(2).fill('Le disque est plein: C:\\Sky\\a (2).png'),
  );
  expect(told('Time: 5')).toEqual(Array(2).fill('Time: 5'));
});

it('speaks of a reply of another shape as people do', () => {
  const { error } = z.object({ planType: z.string() }).safeParse({});
  expect(failureText(error)).toBe('The reply could not be read. Try again later.');
});

it('shows what any other failure says, and the given text for one without words', () => {
  expect(failureText(new ApiError('This name is taken.', 409), 'Could not save.')).toBe('This name is taken.');
  expect(failureText(new Error(''), 'Could not save.')).toBe('Could not save.');
  expect(failureText(undefined, 'Could not save.')).toBe('Could not save.');
});
