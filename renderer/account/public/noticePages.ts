// The pages of the notice list, and their addresses.

const NOTICES_A_PAGE = 10;

/** An address parameter as a page number; 1 for everything that isn't one. */
export function parsePageParam(value: unknown): number {
  const page = typeof value === 'string' && /^[0-9]+$/.test(value) ? Number(value) : value;
  return Number.isSafeInteger(page) && Number(page) > 0 ? Number(page) : 1;
}

export const noticePageCount = (totalCount: number) => Math.ceil(totalCount / NOTICES_A_PAGE);

export function clampNoticePage(page: unknown, totalCount: number): number {
  return Math.min(parsePageParam(page), Math.max(1, noticePageCount(totalCount)));
}

export function noticeListPath(page: number, category?: string): string {
  const query = new URLSearchParams();
  if (category) query.set('category', category);
  if (parsePageParam(page) > 1) query.set('page', String(page));
  return query.size > 0 ? `/notice?${query}` : '/notice';
}

/** The pages that have a link of their own: the first, the last and those around the current one. */
export function shownNoticePages(current: number, pageCount: number): number[] {
  const pages = [1, current - 1, current, current + 1, pageCount].filter((page) => page >= 1 && page <= pageCount);
  return [...new Set(pages)].sort((a, b) => a - b);
}
