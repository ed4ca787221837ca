import { describe, expect, it } from 'vitest';
import { isTrustedDocument, resolveProductUrl } from './urlPolicy';

describe('isTrustedDocument', () => {
  it.each([
    ['quorvel://app/projects/1?tab=2#x', true],
    ['quorvel://other/', false],
    ['quorvel://app.evil/', false],
    ['quorvel://user@app/', false],
    ['https://app/', false],
    ['file:///app/resources/connection-error.html', false],
    ['not an address', false],
  ])('judges %s against the app scheme', (url, trusted) => {
    expect(isTrustedDocument(url, 'quorvel://app/')).toBe(trusted);
  });

  it.each([
    ['http://localhost:5173/any/path', true],
    ['http://localhost:5174/', false],
    ['https://localhost:5173/', false],
    ['http://localhost:5173.evil.example/', false],
    ['http://user:pw@localhost:5173/', false],
    ['quorvel://app/', false],
  ])('judges %s against a development server', (url, trusted) => {
    expect(isTrustedDocument(url, 'http://localhost:5173/')).toBe(trusted);
  });
});

describe('resolveProductUrl', () => {
  it('normalises HTTPS everywhere and loopback HTTP while developing', () => {
    expect(resolveProductUrl('https://www.quorvel.example', true)).toBe('https://www.quorvel.example/');
    expect(resolveProductUrl('http://127.0.0.1:4000', false)).toBe('http://127.0.0.1:4000/');
  });

  it.each([
    ['http://127.0.0.1:4000', true],
    ['http://user@localhost:4000', false],
    ['https://user:pw@www.quorvel.example', true],
    ['http://quorvel.example', false],
    ['file:///etc/passwd', false],
  ])('refuses %s (packaged: %s)', (url, packaged) => {
    expect(() => resolveProductUrl(url, packaged)).toThrow('The product URL must use HTTPS');
  });
});
