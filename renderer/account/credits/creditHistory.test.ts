import { describe, expect, it } from 'vitest';
import { createHttpServices } from '../../boot/testing/createHttpServices';
import { installAccountHost } from '../testing/accountHost';
import { historyDateRange } from './creditHistory';

describe('historyDateRange', () => {
  // February has no 31st, so the start falls back to its last day, the 29th in the leap year 2028.
  // Twelve months back from January crosses into the year before.
  it.each([
    [1, '2026-03-31T23:30:00Z', '2026-02-28', '2026-03-31'],
    [1, '2028-03-31T00:00:00Z', '2028-02-29', '2028-03-31'],
    [6, '2026-08-15T12:00:00Z', '2026-02-15', '2026-08-15'],
    [12, '2026-01-31T12:00:00Z', '2025-01-31', '2026-01-31'],
  ])('%i months before %s begin on %s', (months, now, startDate, endDate) => {
    expect(historyDateRange(months, new Date(now))).toEqual({ startDate, endDate });
  });

  it('refuses what is no period', () => {
    // 0 is below one month, and 1.5 is no whole number.
    for (const months of [0, 1.5]) {
      expect(() => historyDateRange(months, new Date())).toThrow(RangeError);
    }
    expect(() => historyDateRange(1, new Date('never'))).toThrow('Invalid history date.');
  });
});

describe('credit usage', () => {
  const use = (usageDate: string) => ({
    pluginName: 'Artwork',
    pluginCategory: '2D',
    creditAmount: -10,
    creditType: 'USE',
    usageDate,
  });

  /** A service with one page of two uses for each of the cursors, in their order. */
  function setUp(...nextCursors: (number | null)[]) {
    const pages = [...nextCursors];
    const host = installAccountHost({
      'GET /credits/history': () => ({ items: [use('2026-07-02'), use('2026-07-01')], nextCursor: pages.shift() }),
    });
    return { host, auth: createHttpServices().auth };
  }

  it('is read page by page', async () => {
    const { host, auth } = setUp(20, null);
    const page = await auth.listCreditUsagePage?.(1, null);
    expect(page?.nextCursor).toBe(20);
    // The amount -10 is reported as 10 used, and the id is made of the page's cursor, "first" for
    // null, and the position in the page.
    expect(page?.entries[1]).toEqual({
      id: 'first:1',
      pluginName: 'Artwork',
      category: '2D',
      creditsUsed: 10,
      usedAt: '2026-07-01',
    });
    expect((await auth.listCreditUsagePage?.(1, 20))?.entries.map(({ id }) => id)).toEqual(['20:0', '20:1']);
    expect(host.requests()[1]).toMatch(/^GET \/credits\/history\?startDate=[\d-]{10}&endDate=[\d-]{10}&cursor=20$/);
  });

  it('is read as a whole, or not at all', async () => {
    const entries = await setUp(3, null).auth.listCreditUsage();
    // Positions run on across both pages, which keeps the ids apart although each date occurs
    // twice.
    expect(entries.map(({ id }) => id)).toEqual(['2026-07-02_0', '2026-07-01_1', '2026-07-02_2', '2026-07-01_3']);
    // The third page names cursor 3 again, so reading stops after three requests and the entries
    // gathered so far are not returned.
    const { host, auth } = setUp(3, 7, 3, null);
    await expect(auth.listCreditUsage(3)).rejects.toThrow('Invalid credit history pagination.');
    expect(host.requests()).toHaveLength(3);
  });
});
