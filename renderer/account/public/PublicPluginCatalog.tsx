/*
 * Shows the plugin catalogue with a tab for each category, and keeps the chosen category in the
 * address rather than in component state. The address's query gives the selected tab, and each tab
 * is a link to the same page with another category. The list is fetched through the context's get
 * and checked against a schema before its cards are drawn.
 */
import { PageTabsFrame } from '../../ui';
import { PluginCataloguePage } from './PluginCataloguePage';
import { PublicPluginCard } from './PublicPluginCard';
import { usePublicContext, usePublicSearchParams, usePublicText } from './publicContext';
import { CategoryLink } from './publicPieces';
import { PublicPluginList } from './publicPlugin';
import { PUBLIC_QUERY_KEYS, withLocaleKey } from './publicQueries';

const PUBLIC_PLUGIN_CATEGORIES = [
  { title: '전체', query: '' },
  { title: '게임 기획', query: 'GAME_DESIGN' },
  { title: '2D', query: 'IMAGE_GENERATION' },
  { title: '3D', query: 'THREE_DIMENSION_GENERATION' },
  { title: '바이브 코딩', query: 'VIBE_CODING_AGENT' },
  { title: '사운드', query: 'SOUND_GENERATION' },
];

export function PublicPluginCatalog() {
  const { get, language } = usePublicContext();
  const text = usePublicText();
  const params = usePublicSearchParams();

  const addressOf = (category: string) => {
    // A copy, so that params still gives the selected tab below and other parameters stay in the
    // link: from ?projectId=7 the 2D tab leads to /plugin?projectId=7&category=IMAGE_GENERATION.
    const query = new URLSearchParams(params);
    query.set('category', category);
    return `/plugin?${query}`;
  };

  // Neither the query key nor the request names the selected category; only the language sets two
  // lists apart.
  return (
    <PageTabsFrame title={text('플러그인')}>
      <PluginCataloguePage
        queryKey={withLocaleKey(PUBLIC_QUERY_KEYS.pluginList(''), language)}
        load={async () => PublicPluginList.parse(await get('/plugins'))}
        categories={PUBLIC_PLUGIN_CATEGORIES.map(({ title, query }) => ({ value: query, label: text(title) }))}
        selectedCategory={params.get('category') ?? ''}
        renderCategory={({ value, label }, selected) => (
          <CategoryLink href={addressOf(value)} selected={selected}>
            {label}
          </CategoryLink>
        )}
        labels={{
          loading: text('불러오는 중...'),
          previous: text('이전 항목 보기'),
          next: text('다음 항목 보기'),
          search: text('플러그인 검색'),
          empty: text('플러그인이 없습니다.'),
          error: text('요청에 실패했습니다.'),
          retry: text('다시 시도'),
        }}
        renderCard={(plugin) => <PublicPluginCard plugin={plugin} />}
      />
    </PageTabsFrame>
  );
}
