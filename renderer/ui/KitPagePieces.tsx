// The part of the kit page that shows what pages are made of.
import { Image as ImageIcon } from 'lucide-react';
import { useState } from 'react';
import {
  Avatar,
  CATEGORY_GLYPHS,
  CategoryGlyph,
  EmptyState,
  type GlyphCategory,
  Image,
  MessageListSkeleton,
  PageTabsFrame,
  PluginIcon,
  pluginThumbnailPath,
  ScrollStrip,
  SkeletonList,
  sharedAssetPaths,
  ToggleSwitch,
  WorkspaceSkeleton,
} from '.';
import { KitGroup } from './KitGroup';
import { thumbnails } from './sharedAssets';

const TEXTS = {
  tabs: ['Plugins', '플러그인'],
  previous: ['Previous categories', '이전 카테고리'],
  next: ['Next categories', '다음 카테고리'],
  categories: [
    'All,Game design,Artwork,Sprites,Interface,Characters,Props,Environments,Music,Sound effects,Voice,Code',
    '전체,게임 기획,아트워크,스프라이트,인터페이스,캐릭터,소품,환경,배경 음악,효과음,음성,코드',
  ],
  account: ['My page', '마이페이지'],
  accountTabs: ['Account,Credits,Subscription', '계정 설정,크레딧 내역,구독'],
  news: ['Email newsletter', '이메일 뉴스레터'],
  loading: ['Loading…', '불러오는 중…'],
  result: ['Result', '결과'],
  noResult: ['What you generate appears here.', '생성한 결과가 여기에 표시됩니다.'],
} satisfies Record<string, readonly [english: string, korean: string]>;

export function KitPagePieces({ korean }: { korean: boolean }) {
  const [category, setCategory] = useState('0');
  const [news, setNews] = useState(true);
  const column = korean ? 1 : 0;
  const text = (key: keyof typeof TEXTS) => TEXTS[key][column];
  const list = (key: keyof typeof TEXTS) => text(key).split(',');

  return (
    <>
      <KitGroup title="Plugin icons: the pictures; then what stands in for them; avatars">
        <div className="grid grid-cols-[repeat(auto-fill,minmax(6.5rem,1fr))] gap-4">
          {thumbnails.map(({ type }) => {
            const [category = '', name] = type.split('.');
            return (
              <div key={type} className="flex flex-col items-center gap-2 text-caption text-muted">
                <PluginIcon pluginType={type} category={category as GlyphCategory} size={52} />
                <span className="max-w-full truncate">{name}</span>
              </div>
            );
          })}
        </div>
        <div className="mt-5 flex flex-wrap items-center gap-3">
          {(Object.keys(CATEGORY_GLYPHS) as GlyphCategory[]).map((one) => (
            <CategoryGlyph key={one} category={one} />
          ))}
          <PluginIcon pluginType="image.unknown" category="image" size={20} src="/missing.png" />
          <Avatar name="Mina Park" />
          <Avatar name="Jun" className="size-14" size={56} />
          <Avatar name="Mina Park" src={sharedAssetPaths.astronaut} className="size-14" size={56} />
        </div>
      </KitGroup>

      <PageTabsFrame title={text('tabs')}>
        <ScrollStrip
          activeKey={category}
          previousLabel={text('previous')}
          nextLabel={text('next')}
          className="max-w-2xl"
        >
          {list('categories').map((label, index) => (
            <button
              key={String(index)}
              type="button"
              aria-pressed={category === String(index)}
              onClick={() => setCategory(String(index))}
            >
              {label}
            </button>
          ))}
        </ScrollStrip>
      </PageTabsFrame>

      <KitGroup title="Thumbnails, placeholders">
        <div className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3">
          {[
            ...thumbnails.map(({ type }) => pluginThumbnailPath(type)),
            sharedAssetPaths.placeholder,
            sharedAssetPaths.soundPlaceholder,
            sharedAssetPaths.gradientPlaceholder,
          ].map((path) => (
            <Image key={path} src={path} alt="" sizes="208px" className="aspect-video w-full rounded-xl object-cover" />
          ))}
        </div>
      </KitGroup>

      <KitGroup title="Tabs, switches">
        <div className="flex flex-col gap-4">
          <nav className="quorvel-tabs" aria-label={text('account')}>
            <ScrollStrip activeKey="2" previousLabel={text('previous')} nextLabel={text('next')}>
              {list('accountTabs').map((label, index) => (
                <button key={String(index)} type="button" aria-current={index === 2 ? 'page' : undefined}>
                  {label}
                </button>
              ))}
            </ScrollStrip>
          </nav>
          <div className="flex items-center gap-3">
            {text('news')}
            <ToggleSwitch checked={news} label={text('news')} onChange={() => setNews(!news)} />
            <ToggleSwitch checked={!news} label={text('news')} onChange={() => setNews(!news)} />
          </div>
        </div>
      </KitGroup>

      <div className="grid gap-4 md:grid-cols-2 lg:grid-cols-3">
        {(['fields', 'rows', 'table', 'number'] as const).map((kind) => (
          <KitGroup key={kind} title={`Skeleton: ${kind}`}>
            <SkeletonList label={text('loading')} kind={kind} />
          </KitGroup>
        ))}
        <KitGroup title="Skeleton: messages">
          <MessageListSkeleton label={text('loading')} messages />
        </KitGroup>
        <KitGroup title="Empty stage" className="[&>div]:h-full">
          <EmptyState layout="stage" icon={<ImageIcon />} title={text('result')} description={text('noResult')} />
        </KitGroup>
      </div>
      <SkeletonList label={text('loading')} kind="cards" />
      <SkeletonList label={text('loading')} kind="plugins" />
      <div className="h-96">
        <WorkspaceSkeleton label={text('loading')} />
      </div>
    </>
  );
}
