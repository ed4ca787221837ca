/*
 * Shows the plugins of one category, six at a time, with buttons to turn the pages. The whole
 * category is loaded at once, and turning a page only takes another slice of the list. Data from
 * an earlier load stays visible when a refetch fails, with the failure above it.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { BaseButton } from '../../ui';
import { PluginGrid, PluginGridSkeleton } from './PluginGrid';
import { PublicPluginCard } from './PublicPluginCard';
import { PublicText, usePublicText } from './publicContext';
import { PublicPluginList } from './publicPlugin';
import { PUBLIC_QUERY_KEYS, PublicLoadFailure, usePublicQuery } from './publicQueries';

const PLUGINS_A_PAGE = 6;

/** The plugins of one category. The title is a source text. */
export function PluginCategoryPage({ category, title }: { category: string; title: string }) {
  // The key makes a new carousel for each category; otherwise the page chosen in one would carry
  // over to the next.
  return (
    <section className="quorvel-page-stack">
      <h1>
        <PublicText value={title} />
      </h1>
      <PluginCarousel key={category} category={category} description="새롭게 추가된 신규 플러그인을 만나보세요." />
      <p className="text-right text-muted">
        <PublicText value="강력하고 효율적인 플러그인으로 당신의 프로젝트를 강화하세요." />
      </p>
      <hr className="border-line-soft" />
    </section>
  );
}

function PluginCarousel({ category, description }: { category: string; description: string }) {
  const text = usePublicText();
  const [chosenPage, setPage] = useState(1);
  const query = usePublicQuery({
    key: PUBLIC_QUERY_KEYS.pluginList(category),
    path: `/plugins?${new URLSearchParams({ category })}`,
    schema: PublicPluginList,
  });
  if (query.isPending) return <PluginGridSkeleton label={text('불러오는 중...')} />;
  // Reached when the first load failed. With data at hand, the failure is shown above the plugins
  // instead.
  if (!query.data) return <PublicLoadFailure query={query} />;

  const { plugins } = query.data;
  // 13 plugins make 3 pages. An empty category still counts as 1, so that the page below doesn't
  // become 0.
  const pageCount = Math.max(1, Math.ceil(plugins.length / PLUGINS_A_PAGE));
  // A refetch may bring fewer plugins than before: with page 3 chosen and 7 plugins left, page 2
  // is shown.
  const page = Math.min(chosenPage, pageCount);
  // Counted from the page on the screen, not from the chosen one, so a click moves by one even
  // after the list has shrunk. At either end the target falls outside 1 to `pageCount`, which
  // disables its button.
  const steps = [
    { label: text('이전 항목 보기'), to: page - 1, Icon: ChevronLeft },
    { label: text('다음 항목 보기'), to: page + 1, Icon: ChevronRight },
  ];

  // Page 3 of 13 plugins takes `slice(12, 18)`, which is just the last one.
  return (
    <>
      <PublicLoadFailure query={query} />
      <div className="flex items-center justify-between gap-4">
        <p className="text-muted">{text(description)}</p>
        <div className="flex gap-2">
          {steps.map(({ label, to, Icon }) => (
            <BaseButton
              key={label}
              size="sm"
              className="px-2"
              aria-label={label}
              disabled={to < 1 || to > pageCount}
              onClick={() => setPage(to)}
            >
              <Icon aria-hidden />
            </BaseButton>
          ))}
        </div>
      </div>
      {plugins.length === 0 ? (
        <p>{text('플러그인이 없습니다.')}</p>
      ) : (
        <PluginGrid>
          {plugins.slice((page - 1) * PLUGINS_A_PAGE, page * PLUGINS_A_PAGE).map((plugin) => (
            <PublicPluginCard key={plugin.id} plugin={plugin} />
          ))}
        </PluginGrid>
      )}
    </>
  );
}
