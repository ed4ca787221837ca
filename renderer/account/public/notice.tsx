/*
 * Describes what the service sends about notices, as one schema for the list and one for a single
 * notice, and holds the categories with their titles and badge tones. A category's query is the
 * service's own name for it, so the badge finds title and tone by that name.
 */
import { z } from 'zod';
import { optionalField } from '../../core/api/optionalField';
import { Badge, type BadgeTone } from '../../ui';
import { PublicText } from './publicContext';

export const NoticeListResponse = z.object({
  items: z.array(z.object({ id: z.number(), title: z.string(), category: z.string(), createdAt: z.string() })),
  totalCount: z.number(),
});
export type NoticeSummary = z.infer<typeof NoticeListResponse>['items'][number];

export const Notice = z.object({
  title: z.string(),
  category: z.string(),
  createdAt: z.string(),
  /** The text of a rich-text document, markup or plain text. */
  content: z.unknown(),
  bannerImageUrl: optionalField(z.string()),
});

interface NoticeCategory {
  title: string;
  /** The service's name; empty for all notices. */
  query: string;
  tone?: BadgeTone;
}

export const NOTICE_CATEGORIES: readonly NoticeCategory[] = [
  { title: '전체 게시물', query: '' },
  { title: '이벤트', query: 'EVENT', tone: 'warning' },
  { title: '패치노트', query: 'PATCH_NOTES', tone: 'success' },
  { title: '공지사항', query: 'ANNOUNCEMENTS', tone: 'info' },
];

export function CategoryBadge({ type }: { type: string }) {
  // A type that is not in the list still gives a badge, without a tone and without a title, so a
  // new category does not break the page.
  const category = NOTICE_CATEGORIES.find(({ query }) => query === type);
  return (
    <Badge tone={category?.tone}>
      <PublicText value={category?.title ?? ''} />
    </Badge>
  );
}
