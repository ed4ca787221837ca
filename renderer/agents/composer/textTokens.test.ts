// @vitest-environment node
import { expect, it } from 'vitest';
import { findHttpsUrls, findTextTokens, insertAtRange, liftUrlsFromText } from './textTokens';

it('finds secure links between words, without the punctuation after them', () => {
  const text = 'https://a.kr/x?q=1. http://b.kr (https://c.kr) ftp://d https:// at https://e.kr/).\nhttps://f.kr';
  expect(findHttpsUrls(text).map(({ raw }) => raw)).toEqual(['https://a.kr/x?q=1', 'https://e.kr/', 'https://f.kr']);
});

it('leaves out the particles that Korean writes right behind a name', () => {
  const text =
    'https://a.kr/index.html을 보고 https://b.kr/wiki/고양이 https://c.kr/C언어 https://d.kr/v2에서는 고쳐 줘';
  expect(findHttpsUrls(text).map(({ raw }) => raw)).toEqual([
    'https://a.kr/index.html',
    'https://b.kr/wiki/고양이',
    'https://c.kr/C언어',
    'https://d.kr/v2',
  ]);
  const files = '@scripts/player.gd에서 @hero.gd:3-4로 @하늘/섬.gd까지, @고양이';
  expect(findTextTokens(files, '@').map(({ raw }) => raw)).toEqual([
    '@scripts/player.gd',
    '@hero.gd:3-4',
    '@하늘/섬.gd',
    '@고양이',
  ]);
});

it('lifts links out once whitespace follows them, and keeps the cursor at its place', () => {
  const typing = 'see https://a.kr/hero.png';
  expect(liftUrlsFromText(typing, typing.length)).toEqual({ text: typing, cursor: typing.length, urls: [] });

  const typed = `${typing} `;
  expect(liftUrlsFromText(typed, typed.length)).toEqual({
    text: 'see  ',
    cursor: 5,
    urls: ['https://a.kr/hero.png'],
  });

  const several = 'a https://b.kr c https://d.kr e';
  const lift = (cursor: number) => liftUrlsFromText(several, cursor);
  expect(lift(several.length)).toEqual({ text: 'a  c  e', cursor: 7, urls: ['https://b.kr', 'https://d.kr'] });
  expect(lift(several.indexOf('c')).cursor).toBe(3);
  // Inside the first link, and before both.
  expect(lift(5).cursor).toBe(2);
  expect(lift(1).cursor).toBe(1);
});

it('replaces the selection with what is inserted', () => {
  expect(insertAtRange('a hero!', 2, 6, 'tower')).toEqual({ text: 'a tower!', cursor: 7 });
});
