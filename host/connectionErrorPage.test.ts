// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';

const page = readFileSync('resources/connection-error.html', 'utf8');

/** The page as it stands once its script has read the address. */
function show(parameters: Record<string, string>) {
  const parsed = new DOMParser().parseFromString(page, 'text/html');
  const script = parsed.querySelector('script')?.textContent ?? '';
  document.replaceChild(parsed.documentElement, document.documentElement);
  history.replaceState(null, '', `/?${new URLSearchParams(parameters)}`);
  new Function(script)();
  const text = (id: string) => document.getElementById(id)?.textContent;
  return {
    language: document.documentElement.lang,
    title: document.title,
    texts: [text('heading'), text('detail'), text('retry')],
    target: document.getElementById('retry')?.getAttribute('href'),
  };
}

const korean = { title: '연결 <b>없음</b>', detail: '', retry: '다시 연결' };
const ENGLISH_DETAIL =
  'Check your internet connection and try again. Your local files are still stored on this device.';

it('speaks the language that it is told, and English where a text is missing', () => {
  expect(show({ locale: 'ko', ...korean })).toMatchObject({
    language: 'ko',
    title: '연결 <b>없음</b> — QUORVEL',
    texts: ['연결 <b>없음</b>', ENGLISH_DETAIL, '다시 연결'],
  });
  expect(show({ locale: 'ja', ...korean })).toMatchObject({
    language: 'en',
    title: 'QUORVEL',
    texts: ['Unable to connect to the service', ENGLISH_DETAIL, 'Try again'],
  });
});

it.each([
  ['quorvel://app/', 'quorvel://app/'],
  ['https://web.example', 'https://web.example/'],
  ['http://localhost:5173/', 'http://localhost:5173/'],
  ['http://web.example/', null],
  ['quorvel://elsewhere/', null],
  ['quorvel://user@app/', null],
  ['file:///etc/passwd', null],
  ['javascript:alert(1)', null],
  ['', null],
])('leads from %j to %j', (target, destination) => {
  expect(show({ target }).target).toBe(destination);
});
