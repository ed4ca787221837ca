/*
 * Reads an account's credit usage for a span of months, either one page at a time or as a whole. A
 * date range is worked out first and stays the same for each page, while the cursor from one reply
 * selects the next page until it is null. Both ways share the request and the conversion of items,
 * but number their entries differently: by page and position, or by date and position in the whole
 * list.
 */
import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { creditHistoryPath } from '../../core/api/apiRoutes';

const CreditHistoryItem = z.object({
  pluginName: z.string(),
  pluginCategory: z.string(),
  creditAmount: z.number(),
  creditType: z.string(),
  usageDate: z.string(),
});
type CreditHistoryItem = z.infer<typeof CreditHistoryItem>;

const creditHistorySchema = z.object({
  items: z.array(CreditHistoryItem),
  nextCursor: z.number().nullable(),
});

export interface CreditUsageEntry {
  id: string;
  pluginName: string;
  category: string;
  /** Never negative. */
  creditsUsed: number;
  /** As the service writes it. */
  usedAt: string;
}

export interface PagedCreditUsage {
  entries: CreditUsageEntry[];
  nextCursor: number | null;
}

const toDay = (date: Date) => date.toISOString().slice(0, 10);

/** The days, in UTC, from the same day some months ago to today. A month too short for it begins on its last day. */
export function historyDateRange(months: number, now: Date): { startDate: string; endDate: string } {
  if (!Number.isInteger(months) || months < 1) throw new RangeError('History months must be a positive integer.');
  if (Number.isNaN(now.getTime())) throw new RangeError('Invalid history date.');
  // Day 0 of a month is the last day of the month before, hence the + 1. Date.UTC carries negative
  // months into earlier years: January 2026 less 12 gives month -11, February 2025, whose day 0 is
  // 31 January 2025.
  const lastDay = new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - months + 1, 0));
  const start = new Date(lastDay);
  // From 31 March, one month back, this takes min(31, 28) = 28; setting 31 would run over into
  // March again.
  start.setUTCDate(Math.min(now.getUTCDate(), lastDay.getUTCDate()));
  return { startDate: toDay(start), endDate: toDay(now) };
}

/**
 * Several uses can share a date, so the index is what makes the id unique within one list.
 */
function toCreditUsageEntry(item: CreditHistoryItem, index: number): CreditUsageEntry {
  return {
    id: `${item.usageDate}_${index}`,
    pluginName: item.pluginName,
    category: item.pluginCategory,
    creditsUsed: Math.abs(item.creditAmount),
    usedAt: item.usageDate,
  };
}

type DateRange = ReturnType<typeof historyDateRange>;

function readPage(api: ApiClient, { startDate, endDate }: DateRange, cursor: number | null) {
  const path = creditHistoryPath(startDate, endDate);
  // The cursor is appended with "&", which relies on the path already carrying the dates as its
  // query.
  return api.get(cursor === null ? path : `${path}&cursor=${cursor}`, creditHistorySchema);
}

export async function readCreditUsagePage(
  api: ApiClient,
  range: DateRange,
  cursor: number | null,
): Promise<PagedCreditUsage> {
  const { items, nextCursor } = await readPage(api, range, cursor);
  // Positions start at 0 again on each page, so the cursor replaces the date in the id to keep
  // entries of different pages apart.
  return {
    entries: items.map((item, index) => ({ ...toCreditUsageEntry(item, index), id: `${cursor ?? 'first'}:${index}` })),
    nextCursor,
  };
}

/** `assertCurrent` throws after a page when it belongs to an account that is no longer signed in. */
export async function readAllCreditUsage(
  api: ApiClient,
  range: DateRange,
  assertCurrent: () => void,
): Promise<CreditUsageEntry[]> {
  const items: CreditHistoryItem[] = [];
  const seen = new Set<number>();
  let cursor: number | null = null;
  do {
    const page: z.infer<typeof creditHistorySchema> = await readPage(api, range, cursor);
    // Checked after each wait and before the items are kept, as the account can change while a
    // request is under way.
    assertCurrent();
    items.push(...page.items);
    cursor = page.nextCursor;
    // A cursor that comes back would lead through the same pages without end.
    if (cursor !== null && seen.has(cursor)) throw new Error('Invalid credit history pagination.');
    if (cursor !== null) seen.add(cursor);
  } while (cursor !== null);
  // Converted only once all pages are in, so that the index counts through the whole list.
  return items.map(toCreditUsageEntry);
}
