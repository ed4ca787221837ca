import { expect, it } from 'vitest';
import { cookieHeader, EXPIRED, type JarCookie, parseSetCookie } from './cookies';

const url = new URL('https://api.quorvel.test/external-api/auth/login?x=1');
const now = Date.UTC(2030, 0, 1);

it.each([
  [
    'token=a=b%20c; Path=/; HttpOnly; Secure; SameSite=lax',
    { value: 'a=b%20c', path: '/', httpOnly: true, secure: true, sameSite: 'Lax' },
  ],
  ['token=a', { path: '/external-api/auth', expires: now / 1000 + 400 * 86_400 }],
  ['token=a; Path=relative', { path: '/external-api/auth' }],
  ['token=a; Domain=quorvel.test', { domain: '.quorvel.test' }],
  ['token=a; Domain=.API.quorvel.test', { domain: '.api.quorvel.test' }],
  ['token=a; Max-Age=60; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { expires: now / 1000 + 60 }],
  ['token=a; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { expires: EXPIRED }],
  ['token=; Max-Age=0', { value: '', expires: EXPIRED }],
])('reads %s', (header, expected) => {
  expect(parseSetCookie(header, url, now)).toMatchObject({ name: 'token', url: url.href, ...expected });
});

it('reads the end of a cookie by the clock of who has set it', () => {
  const header = 'token=a; Expires=Tue, 01 Jan 2030 00:15:00 GMT';
  const anHourAhead = now + 3_600_000;
  expect(parseSetCookie(header, url, anHourAhead, now)?.expires).toBe(anHourAhead / 1000 + 900);
});

it.each(['token=a; Domain=elsewhere.test', 'token=a; Domain=el.test', '=', ''])('refuses "%s"', (header) => {
  expect(parseSetCookie(header, url)).toBeNull();
});

it('sends the cookies that belong to an address, and no others', () => {
  const cookie = (name: string, rest: Partial<JarCookie>): JarCookie => ({
    name,
    value: '1',
    domain: 'api.quorvel.test',
    path: '/',
    secure: false,
    httpOnly: true,
    ...rest,
  });
  const jar = [
    cookie('root', {}),
    cookie('deep', { path: '/external-api' }),
    cookie('parent', { domain: '.quorvel.test', secure: true }),
    cookie('parentAlone', { domain: 'quorvel.test' }),
    cookie('sibling', { domain: '.st.quorvel.test' }),
    cookie('otherPath', { path: '/external' }),
    cookie('embedded', { partitionKey: { topLevelSite: 'https://x.test' } }),
  ];
  expect(cookieHeader(jar, url)).toBe('deep=1; root=1; parent=1');
  expect(cookieHeader(jar, new URL('http://api.quorvel.test/external-api'))).toBe('deep=1; root=1');
  expect(cookieHeader([cookie('local', { domain: '127.0.0.1', secure: true })], new URL('http://127.0.0.1:8/'))).toBe(
    'local=1',
  );
});
