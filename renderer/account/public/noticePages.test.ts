// @vitest-environment node
import { expect, it } from 'vitest';
import { clampNoticePage, noticeListPath, parsePageParam, shownNoticePages } from './noticePages';

it('reads a page number, or 1', () => {
  expect([parsePageParam('3'), parsePageParam('007'), parsePageParam(2)]).toEqual([3, 7, 2]);
  // The twenty nines consist of digits only but exceed the safe integers, so they count as no page
  // number.
  for (const other of ['0', '-1', '+2', '2.5', 'abc', '', null, undefined, ['2', '3'], 2.5, '9'.repeat(20)]) {
    expect(parsePageParam(other)).toBe(1);
  }
});

it('keeps to the pages that there are', () => {
  // 23 notices at ten a page make 3 pages, so page 5 becomes 3. An empty list still has page 1.
  expect([clampNoticePage(5, 23), clampNoticePage('2', 23), clampNoticePage(1, 0)]).toEqual([3, 2, 1]);
});

it('names only what differs from the first page of all notices', () => {
  expect(noticeListPath(1)).toBe('/notice');
  expect(noticeListPath(1, '')).toBe('/notice');
  expect(noticeListPath(2, 'EVENT')).toBe('/notice?category=EVENT&page=2');
});

// Neighbours outside the range and doubles fall away: page 1 of 10 starts from 1, 0, 1, 2, 10.
it.each([
  [5, 10, [1, 4, 5, 6, 10]],
  [1, 10, [1, 2, 10]],
  [2, 2, [1, 2]],
])('links page %i of %i to %j', (current, pageCount, pages) => {
  expect(shownNoticePages(current, pageCount)).toEqual(pages);
});
