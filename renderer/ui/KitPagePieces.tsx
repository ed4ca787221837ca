// The part of the kit page that shows what pages are made of.
import { useState } from 'react';
import {
  AccountLayout,
  AuthFormLayout,
  AuthFrame,
  Avatar,
  Badge,
  Button,
  CATEGORY_GLYPHS,
  CategoryGlyph,
  FactList,
  FormPanel,
  type GlyphCategory,
  HistoryTable,
  type IllustratedPluginType,
  Image,
  InfoNotice,
  InputField,
  LanguageSelect,
  MessageListSkeleton,
  PageTabsFrame,
  PlanBenefits,
  PluginCardFrame,
  PluginIcon,
  PricingLayout,
  ProductCard,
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
  start: ['Start', '시작하기'],
  about: [
    'Concepts, key art and backgrounds for the world of your game.',
    '게임 세계를 위한 콘셉트, 키 아트, 배경을 만듭니다.',
  ],
  previous: ['Previous categories', '이전 카테고리'],
  next: ['Next categories', '다음 카테고리'],
  categories: [
    'All,Game design,Artwork,Sprites,Interface,Characters,Props,Environments,Music,Sound effects,Voice,Code',
    '전체,게임 기획,아트워크,스프라이트,인터페이스,캐릭터,소품,환경,배경 음악,효과음,음성,코드',
  ],
  plugin: ['Plugin', '플러그인'],
  credits: ['Credits used', '사용한 크레딧'],
  date: ['Date', '날짜'],
  category: ['Category', '카테고리'],
  more: ['Load more', '더 보기'],
  noUsage: ['No credits used in this period.', '이 기간에 사용한 크레딧이 없습니다.'],
  account: ['My page', '마이페이지'],
  accountTabs: ['Account,Credits,Subscription', '계정 설정,크레딧 내역,구독'],
  subscription: ['Subscription', '구독'],
  plan: ['Current plan', '현재 플랜'],
  period: ['Renews on', '갱신일'],
  news: ['Email newsletter', '이메일 뉴스레터'],
  language: ['Language', '언어'],
  loading: ['Loading…', '불러오는 중…'],
  result: ['Result', '결과'],
  noResult: ['What you generate appears here.', '생성한 결과가 여기에 표시됩니다.'],
  signIn: ['Sign in', '로그인'],
  welcome: ['Continue to your studio.', '내 스튜디오로 이동합니다.'],
  email: ['E-mail', '이메일'],
  password: ['Password', '비밀번호'],
  links: ['Create account,Forgot password?', '회원가입,비밀번호를 잊으셨나요?'],
  providers: ['Continue with Google,Continue with Kakao', 'Google로 계속하기,카카오로 계속하기'],
  monthly: ['Monthly,Annual', '월간,연간'],
  month: [' / month', ' / 월'],
  perMonth: ['2,400 credits a month', '월 2,400 크레딧'],
  subscribe: ['Subscribe', '구독하기'],
  benefits: ['What that makes', '만들 수 있는 양'],
  images: ['Images', '이미지'],
  packs: ['Credit packs', '크레딧 팩'],
  buy: ['Buy', '구매하기'],
} satisfies Record<string, readonly [english: string, korean: string]>;

export function KitPagePieces({ korean }: { korean: boolean }) {
  const [category, setCategory] = useState('0');
  const [news, setNews] = useState(true);
  const [language, setLanguage] = useState('fr-FR');
  const column = korean ? 1 : 0;
  const text = (key: keyof typeof TEXTS) => TEXTS[key][column];
  const list = (key: keyof typeof TEXTS) => text(key).split(',');
  const plugins = Object.entries(PLUGINS).map(([type, names]) => ({
    type,
    name: names[column],
    category: type.split('.')[0] as GlyphCategory,
  }));
  const headings = [text('plugin'), text('category'), text('credits'), text('date')];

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
        <div className="grid grid-cols-[repeat(auto-fill,minmax(17rem,1fr))] gap-4">
          {plugins.map((one, index) => (
            <PluginCardFrame
              key={one.type}
              background={index < 8 && <Image src={pluginThumbnailPath(one.type)} alt="" sizes="384px" fill />}
              icon={<PluginIcon pluginType={one.type} category={one.category} />}
              badge={index % 5 === 1 && <Badge tone="accent">20</Badge>}
              title={one.name}
              description={text('about')}
              actions={
                <Button size="sm" variant="subtle">
                  {text('start')}
                </Button>
              }
            />
          ))}
        </div>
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

      <KitGroup title="Table">
        <div className="flex flex-col gap-4">
          <HistoryTable
            responsive
            numericColumns={[2]}
            headings={headings}
            rows={plugins.slice(0, 4).map((one, index) => ({
              key: one.type,
              cells: [one.name, one.category, (index + 1) * 120, '2026-01-0'.concat(String(index + 1))],
            }))}
            footer={
              <Button size="sm" variant="ghost">
                {text('more')}
              </Button>
            }
          />
          <HistoryTable headings={headings} rows={[]} empty={text('noUsage')} />
        </div>
      </KitGroup>

      <AccountLayout
        title={text('account')}
        navigation={
          <ScrollStrip activeKey="2" previousLabel={text('previous')} nextLabel={text('next')}>
            {list('accountTabs').map((label, index) => (
              <button key={String(index)} type="button" aria-current={index === 2 ? 'page' : undefined}>
                {label}
              </button>
            ))}
          </ScrollStrip>
        }
      >
        <div className="grid gap-4 md:grid-cols-2">
          <FormPanel title={text('subscription')}>
            <FactList
              items={[
                { label: text('plan'), value: <Badge tone="success">PRO</Badge> },
                { label: text('period'), value: '2026-02-01' },
              ]}
            />
          </FormPanel>
          <FormPanel title={text('language')}>
            <div className="flex items-center justify-between">
              {text('news')}
              <span className="flex gap-3">
                <ToggleSwitch checked={news} label={text('news')} onChange={() => setNews(!news)} />
                <ToggleSwitch checked={!news} label={text('news')} onChange={() => setNews(!news)} />
              </span>
            </div>
            <LanguageSelect
              label={text('language')}
              value={language}
              onChange={setLanguage}
              options={[
                { value: 'ko', label: '한국어' },
                { value: 'en', label: 'English' },
              ]}
            />
          </FormPanel>
        </div>
      </AccountLayout>

      <PricingLayout
        cycle={list('monthly').map((label, index) => (
          <Button key={label} size="sm" variant={index ? 'ghost' : 'primary'} aria-pressed={!index}>
            {label}
          </Button>
        ))}
        plans={['Free', 'Basic', 'Pro', 'Studio'].map((plan, index) => (
          <ProductCard
            key={plan}
            title={plan}
            highlighted={index === 2}
            badge={index === 2 && <Badge tone="accent">{text('plan')}</Badge>}
            price={
              <>
                ₩{(index * 19_900).toLocaleString('en')}
                <span>{text('month')}</span>
              </>
            }
            description={text('perMonth')}
            details={
              <PlanBenefits
                title={text('benefits')}
                groups={[{ title: '2D', items: [{ label: text('images'), value: 120 * (index + 1) }] }]}
              />
            }
            actions={<Button variant={index === 2 ? 'subtle' : 'primary'}>{text('subscribe')}</Button>}
          />
        ))}
        creditHeading={text('packs')}
        credits={[1000, 5000, 10_000].map((credits) => (
          <ProductCard
            key={credits}
            title={credits.toLocaleString('en')}
            price={`₩${(credits * 10).toLocaleString('en')}`}
            actions={<Button variant="subtle">{text('buy')}</Button>}
          />
        ))}
      />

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

      <AuthFrame>
        <AuthFormLayout
          title={text('signIn')}
          description={text('welcome')}
          form={
            <div className="quorvel-form-stack">
              <InputField id="kit-sign-in" label={text('email')} placeholder="mina@example.com" />
              <InputField id="kit-secret" label={text('password')} type="password" />
              <Button>{text('signIn')}</Button>
            </div>
          }
          navigation={list('links').map((label) => (
            <button key={label} type="button">
              {label}
            </button>
          ))}
          social={list('providers').map((label, index) => (
            <button
              key={label}
              type="button"
              className={`quorvel-social-button quorvel-social-button--${index ? 'kakao' : 'google'}`}
            >
              <img
                src={index ? sharedAssetPaths.kakaoSymbol : sharedAssetPaths.googleSymbol}
                alt=""
                className="quorvel-social-button__icon"
              />
              {label}
            </button>
          ))}
          extension={null}
        />
      </AuthFrame>
    </>
  );
}
