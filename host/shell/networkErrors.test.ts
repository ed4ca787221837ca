import { expect, it } from 'vitest';
import { networkError } from './networkErrors';

it.each([
  ['connect', 'ERR_INTERNET_DISCONNECTED'],
  ['read', 'ERR_CONNECTION_RESET'],
  ['write', 'ERR_CONNECTION_RESET'],
])('tells a request that was never sent from one that may have arrived: %s', (syscall, code) => {
  const cause = Object.assign(new Error(`${syscall} ENETDOWN`), { code: 'ENETDOWN', syscall });
  expect(networkError(new TypeError('fetch failed', { cause }))).toMatchObject({ message: `net::${code}` });
});
