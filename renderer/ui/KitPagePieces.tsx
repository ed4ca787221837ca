// The part of the kit page that shows what pages are made of.
import { useState } from 'react';
import {
  Avatar,
  CATEGORY_GLYPHS,
  CategoryGlyph,
  type GlyphCategory,
  type IllustratedPluginType,
  Image,
  InfoNotice,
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

const PLUGINS: Record<IllustratedPluginType, readonly [english: string, korean: string]> = {
  'planning.game_planning': ['Game planning', '게임 기획'],
  'image.artwork': ['Artwork', '아트워크'],
  'image.standing_image': ['Standing image', '스탠딩 이미지'],
  'image.turnaround_sheet': ['Turnaround', '턴어라운드'],
  'sprite.sprite': ['Sprite sheet', '스프라이트 시트'],
  'sprite.sprite_editor': ['Sprite editor', '스프라이트 편집기'],
  'ui_icon.ui_panel': ['UI panel', 'UI 패널'],
  'ui_icon.ingame_icon': ['In-game icon', '인게임 아이콘'],
  'ui_icon.skill_icon': ['Skill icon', '스킬 아이콘'],
  'ui_icon.app_icon': ['App icon', '앱 아이콘'],
  'three_d.ai_maker': ['AI 3D maker', 'AI 3D 메이커'],
  'three_d.character_curation': ['3D characters', '3D 캐릭터'],
  'three_d.prop_curation': ['3D props', '3D 소품'],
  'three_d.environment_curation': ['3D environments', '3D 환경'],
  'sound.bgm': ['Music', '배경 음악'],
  'sound.sfx': ['Sound effects', '효과음'],
  'code.godot': ['Godot code', 'Godot 코드'],
  'code.unity': ['Unity code', 'Unity 코드'],
  'code.roblox_lua': ['Roblox code', 'Roblox 코드'],
};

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
  const plugins = Object.entries(PLUGINS).map(([type, names]) => ({
    type,
    name: names[column],
    category: type.split('.')[0] as GlyphCategory,
  }));

  return (
    <>
      <KitGroup title="Plugin icons: the pictures; then what stands in for them; avatars">
        <div className="grid grid-cols-[repeat(auto-fill,minmax(6.5rem,1fr))] gap-4">
          {plugins.map((one) => (
            <div key={one.type} className="flex flex-col items-center gap-2 text-caption text-muted">
              <PluginIcon pluginType={one.type} category={one.category} size={52} />
              <span className="max-w-full truncate">{one.name}</span>
            </div>
          ))}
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
            ...plugins.map((one) => pluginThumbnailPath(one.type)),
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
        <KitGroup title="Notice" className="[&>div]:h-full">
          <InfoNotice title={text('result')} message={text('noResult')} />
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
