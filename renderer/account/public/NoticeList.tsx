/*
 * Lists the notices of one page and category, both read from the address, so that filter and page
 * links work by changing the address alone. The query key follows these two values, and a new
 * address therefore brings its own list. When the total shows that the requested page lies past
 * the end, an effect navigates to the last page and the skeleton stands in until the address has
 * changed. The filter, the rows and the page links are drawn by the components below.
 */
import { ChevronLeft, ChevronRight, Megaphone } from 'lucide-react';
import { Fragment, type ReactNode, useEffect } from 'react';
import { Badge, ContentState, PageHeading, ScrollStrip, SkeletonList } from '../../ui';
import { CategoryBadge, NOTICE_CATEGORIES, NoticeListResponse, type NoticeSummary } from './notice';
import { clampNoticePage, noticeListPath, noticePageCount, parsePageParam, shownNoticePages } from './noticePages';
import { PublicLink, PublicText, usePublicContext, usePublicSearchParams, usePublicText } from './publicContext';
import { CategoryLink, PublicDate } from './publicPieces';
import { PUBLIC_QUERY_KEYS, PublicLoadFailure, usePublicQuery } from './publicQueries';

const NEW_FOR_MS = 7 * 24 * 60 * 60 * 1000;

export function NoticeList() {
  const { navigate } = usePublicContext();
  const text = usePublicText();
  const params = usePublicSearchParams();
  const category = params.get('category') ?? '';
  // All values are collected so that a repeated parameter can be told from a single one.
  // `page=2&page=3` is passed on as an array and ends up as page 1, like `page=abc`.
  const pages = params.getAll('page');
  const page = parsePageParam(pages.length === 1 ? pages[0] : pages);

  // The cursor counts from 0 and is left out for the first page. Page 5 of EVENT asks for
  // `/notices?cursor=4&category=EVENT`, and page 1 without a category for `/notices?`.
  const query = usePublicQuery({
    key: PUBLIC_QUERY_KEYS.noticeList({ category, page }),
    path: `/notices?${new URLSearchParams({ ...(page > 1 && { cursor: String(page - 1) }), ...(category && { category }) })}`,
    schema: NoticeListResponse,
    staleTime: 30_000,
  });
  const { data, isError } = query;
  // Without data, or after a failed fetch, the requested page stands, so nothing redirects on a
  // total that may be out of date. With 12 notices, a request for page 3 gives 2 here.
  const shownPage = data && !isError ? clampNoticePage(page, data.totalCount) : page;
  const isBeyondEnd = shownPage !== page;

  // Navigating belongs in an effect, not in the render. Once the address holds the clamped page,
  // the two numbers agree and this stops.
  useEffect(() => {
    if (isBeyondEnd) navigate(noticeListPath(shownPage, category), true);
  }, [isBeyondEnd, shownPage, category, navigate]);

  // A page past the end gets the skeleton in place of its empty list; otherwise 'no notices' would
  // flash up before the redirect.
  return (
    <section className="quorvel-page-stack">
      <PageHeading icon={<Megaphone />} title={text('공지사항')} description={text('Quorvel에서 알립니다.')} />
      {(data || !isError) && <CategoryFilter />}
      <PublicLoadFailure query={query} />
      {(query.isPending || isBeyondEnd) && <SkeletonList count={10} label={text('불러오는 중...')} />}
      {data && !isBeyondEnd && (
        <>
          {data.items.length > 0 ? (
            <ul className="quorvel-panel divide-y divide-line-soft p-0">
              {data.items.map((notice) => (
                <li key={notice.id}>
                  <NoticeRow {...notice} />
                </li>
              ))}
            </ul>
          ) : (
            <ContentState state="empty" message={text('공지사항이 없습니다.')} />
          )}
          <NoticePagination currentPage={page} totalCount={data.totalCount} category={category} />
        </>
      )}
    </section>
  );
}

function CategoryFilter() {
  const { pathname } = usePublicContext();
  const text = usePublicText();
  const current = usePublicSearchParams().get('category') ?? '';
  // Each link carries the category alone. Dropping the page is needed, as page 5 of one category
  // may not exist in another.
  return (
    <ScrollStrip
      className="quorvel-category-filter"
      activeKey={current}
      previousLabel={text('이전 항목 보기')}
      nextLabel={text('다음 항목 보기')}
    >
      {NOTICE_CATEGORIES.map(({ title, query }) => (
        <CategoryLink
          key={query}
          href={`${pathname}?${new URLSearchParams({ category: query })}`}
          selected={query === current}
        >
          {text(title)}
        </CategoryLink>
      ))}
    </ScrollStrip>
  );
}

function NoticeRow({ id, title, category, createdAt }: NoticeSummary) {
  // A notice exactly seven days old is no longer new. A date that can't be parsed gives NaN, which
  // compares as false, so no badge appears.
  const isNew = Date.now() - Date.parse(createdAt) < NEW_FOR_MS;
  return (
    <PublicLink href={`/notice/${id}`} className="flex items-center gap-3 px-5 py-3.5 hover:bg-ink/3 max-md:flex-wrap">
      <span className="flex flex-none md:w-28">
        <CategoryBadge type={category} />
      </span>
      <span className="min-w-0 truncate font-semibold max-md:order-first max-md:w-full">{title}</span>
      {isNew && (
        <Badge tone="accent">
          <PublicText value="새 글" />
        </Badge>
      )}
      <span className="ml-auto flex-none text-label text-subtle tabular-nums">
        <PublicDate value={createdAt} />
      </span>
    </PublicLink>
  );
}

interface NoticePaginationProps {
  currentPage: number;
  totalCount: number;
  category: string;
}

function NoticePagination({ currentPage, totalCount, category }: NoticePaginationProps) {
  const text = usePublicText();
  const pageCount = noticePageCount(totalCount);
  if (pageCount <= 1) return null;
  // Clamped again because the list leaves the page as requested when its last fetch failed, though
  // older data is still shown.
  const current = clampNoticePage(currentPage, totalCount);
  // The numbers may have gaps: for page 5 of 10 they are 1, 4, 5, 6 and 10.
  const shown = shownNoticePages(current, pageCount);

  // Shared by the numbers and the two arrows. An arrow's target is never the current page, so
  // `aria-current` can only land on a number.
  const link = (page: number, children: ReactNode, more?: { 'aria-label': string; rel: string }) => (
    <PublicLink
      {...more}
      href={noticeListPath(page, category)}
      aria-current={page === current ? 'page' : undefined}
      className="grid h-control-sm min-w-8 place-items-center rounded-lg px-2 text-label font-semibold text-muted tabular-nums hover:bg-ink/6 hover:text-ink aria-[current]:bg-accent-soft aria-[current]:text-accent-strong"
    >
      {children}
    </PublicLink>
  );

  // An ellipsis goes wherever a number is more than one above its predecessor: 4 after 1 gets one,
  // 5 after 4 doesn't. The first number has no predecessor and is compared with itself, which
  // gives 0. The arrows are missing at the ends, not disabled.
  return (
    <nav aria-label={text('공지 페이지')} className="flex items-center justify-center gap-1">
      {current > 1 &&
        link(current - 1, <ChevronLeft aria-hidden size={18} />, { 'aria-label': text('이전 페이지'), rel: 'prev' })}
      {shown.map((page, index) => (
        <Fragment key={page}>
          {page - (shown[index - 1] ?? page) > 1 && (
            <span aria-hidden className="px-1 text-subtle">
              …
            </span>
          )}
          {link(page, page)}
        </Fragment>
      ))}
      {current < pageCount &&
        link(current + 1, <ChevronRight aria-hidden size={18} />, { 'aria-label': text('다음 페이지'), rel: 'next' })}
    </nav>
  );
}
