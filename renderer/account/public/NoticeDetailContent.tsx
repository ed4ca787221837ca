/*
 * Loads one notice by its id and shows it with banner, category, date and body. The states are
 * checked in order: loading, not found, failed without data, and then the notice itself. A notice
 * that was loaded before stays on the screen when a later fetch fails, with the failure above it.
 */
import { ApiError } from '../../core/api/apiError';
import { useScreenName } from '../../core/screenName';
import { Button, ContentState, Image } from '../../ui';
import { NoticeRichText } from './NoticeRichText';
import { CategoryBadge, Notice } from './notice';
import { noticeListPath } from './noticePages';
import { usePublicContext, usePublicText } from './publicContext';
import { PublicDate, PublicPageSkeleton } from './publicPieces';
import { PUBLIC_QUERY_KEYS, PublicLoadFailure, usePublicQuery } from './publicQueries';

/**
 * The status tells a notice that doesn't exist from a failure that may pass.
 */
const isNotFound = (error: unknown) => error instanceof ApiError && error.status === 404;

export function NoticeDetailContent({ id }: { id: string }) {
  const { navigate } = usePublicContext();
  const text = usePublicText();
  const query = usePublicQuery({
    key: PUBLIC_QUERY_KEYS.noticeDetail(id),
    path: `/notices/${id}`,
    schema: Notice,
    staleTime: 30_000,
    // The count is 0 at the first failure, so other errors get one more try, while a 404 is final
    // at once.
    retry: (failures, error) => failures < 1 && !isNotFound(error),
  });
  const { data: notice, error } = query;
  // Undefined until the notice is there. The hook has to stand above the early returns to run on
  // every render.
  useScreenName(notice?.title);

  if (query.isPending) return <PublicPageSkeleton label={text('불러오는 중...')} />;
  // Asks for missing data too: a 404 on a refetch leaves the earlier notice in place.
  if (!notice && isNotFound(error)) {
    return (
      <ContentState
        isPage
        state="empty"
        message={text('공지사항을 찾을 수 없습니다.')}
        action={<Button onClick={() => navigate(noticeListPath(1))}>{text('목록으로')}</Button>}
      />
    );
  }
  if (!notice) return <PublicLoadFailure query={query} />;
  return (
    <article className="quorvel-page-stack mx-auto w-full max-w-3xl">
      <PublicLoadFailure query={query} />
      <header className="flex flex-col gap-3">
        {notice.bannerImageUrl?.trim() && (
          <div className="relative mb-3 aspect-[4/1] overflow-hidden rounded-2xl bg-surface-muted">
            <Image fill src={notice.bannerImageUrl} alt="" className="object-cover" />
          </div>
        )}
        <div className="flex items-center gap-3 text-label text-subtle">
          <CategoryBadge type={notice.category} />
          <PublicDate value={notice.createdAt} />
        </div>
        <h1>{notice.title}</h1>
      </header>
      <NoticeRichText content={notice.content} />
    </article>
  );
}
