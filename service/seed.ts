// The believable data of a fresh service: Mina, who has worked with it for half a year, a second account, notices.
import { random } from './drawing/random';
import { categoryNames, pluginCatalog } from './pluginCatalog';
import type { Account, Notice, ProjectNode, ServiceLocale, WorkspaceCategory } from './records';

/**
 * Both seeded accounts sign in with this one password, so a change here reaches the two of them at
 * once.
 */
export const DEMO_PASSWORD = 'quorvel-demo1';
export const DEMO_EMAIL = 'mina@example.com';
export const SECOND_EMAIL = 'second@example.com';

/**
 * In milliseconds, since that is what getTime counts in: 86,400,000 a day.
 */
const DAY = 24 * 60 * 60 * 1000;
/**
 * Negative days lie in the past, and fractions are allowed: -1.5 is 36 hours ago. A day is always
 * exactly 24 hours, so a change to summer time never shifts the result, which is an ISO string in
 * UTC.
 */
const daysFrom = (now: Date, days: number): string => new Date(now.getTime() + days * DAY).toISOString();

/**
 * All dates hang on the moment handed in, so the data looks equally recent whenever the service is
 * started. Mina has something in every list but messages, while the second account covers the bare
 * cases: no subscription, no payments, no credit use and one project without channels. Each call
 * builds new objects, so changing an account later does not touch what another call returned.
 */
export function seedAccounts(now: Date): Account[] {
  return [
    {
      email: DEMO_EMAIL,
      password: DEMO_PASSWORD,
      nickname: 'Mina Park',
      hasEmailConfirmed: true,
      profileImageUrl: '',
      hasChangePassword: true,
      customerKey: 'cus_mina',
      notificationSettings: { isEnableEmailNewLetterNotification: true, isEnableEmailNoticeNotification: true },
      subscription: {
        planType: 'PRO',
        billingCycle: 'MONTHLY',
        status: 'ACTIVE',
        cardNumber: '5310-****-****-2746',
        cardCompany: 'Hana Card',
        isCancelAtPeriodEnd: false,
        nextPlanType: null,
        nextBillingCycle: null,
        currentPeriodEnd: daysFrom(now, 19),
        monthlyCredit: 9500,
      },
      subscriptionCredits: 6480,
      purchasedCredits: 6000,
      payments: seedPayments(now),
      creditUse: seedCreditUse(now),
      projects: seedProjects(),
      messages: [],
    },
    {
      email: SECOND_EMAIL,
      password: DEMO_PASSWORD,
      nickname: 'Smoke account B',
      hasEmailConfirmed: false,
      profileImageUrl: '',
      hasChangePassword: true,
      customerKey: 'cus_second',
      notificationSettings: { isEnableEmailNewLetterNotification: false, isEnableEmailNoticeNotification: true },
      subscription: null,
      subscriptionCredits: 120,
      purchasedCredits: 0,
      payments: [],
      creditUse: [],
      projects: [{ id: 201, name: 'Paper Lanterns', description: null, workChannels: [], projects: [] }],
      messages: [],
    },
  ];
}

/**
 * The subscription rows lie 30 or 31 days apart, and the latest is 11 days old. That fits the
 * period end which seedAccounts sets 19 days ahead: 11 + 19 makes a month of 30 days. Move the one
 * and the other has to move along.
 */
function seedPayments(now: Date): Account['payments'] {
  const subscription = { orderName: 'Quorvel Pro (monthly)', paymentPurpose: 'SUBSCRIPTION', amount: 79_900 };
  // The count is text because it only goes into the order's name; nothing is calculated from it.
  // What was paid is the amount.
  const credits = (count: string, amount: number) => ({
    orderName: `${count} credits`,
    paymentPurpose: 'CREDIT',
    amount,
  });
  // Newest first. The ids count down from 900 with the position, so the eight rows get 900 to 893
  // and a later payment has the higher id. A row put in at the top therefore renumbers all those
  // below it. The days are taken out by the destructuring and come back only as createdAt.
  return [
    { days: -11, ...subscription },
    { days: -24, ...credits('5,000', 48_400) },
    { days: -41, ...subscription },
    { days: -72, ...subscription },
    { days: -80, ...credits('1,000', 12_100) },
    { days: -102, ...subscription },
    { days: -133, ...subscription },
    { days: -163, ...subscription },
  ].map(({ days, ...payment }, index) => ({ id: 900 - index, ...payment, createdAt: daysFrom(now, days) }));
}

/**
 * Two numbers are drawn for each entry, first for the plugin and then for the time. One more draw
 * in between would change every entry that follows.
 */
function seedCreditUse(now: Date): Account['creditUse'] {
  const next = random('credit use');
  // Plugins without a price are left out because Number(null) is 0: they would show up as uses
  // that cost nothing.
  const paid = pluginCatalog.filter((plugin) => plugin.creditPrice.credit !== null);
  // The 96 entries run from newest to oldest. They are 1.8 days apart and shifted by less than one
  // day, so neighbours keep at least 0.8 days between them and never swap places. The last one,
  // index 95, lies 171 to 172 days back.
  return Array.from({ length: 96 }, (_, index) => {
    // At least one plugin must have a price. With an empty list this would be undefined, and
    // reading its title would throw.
    const plugin = paid[Math.floor(next() * paid.length)]!;
    // Use is written as a negative amount: a plugin that costs 30 credits gives -30.
    return {
      pluginName: plugin.title,
      pluginCategory: categoryNames[plugin.category],
      creditAmount: -Number(plugin.creditPrice.credit),
      creditType: 'SUBSCRIPTION',
      usageDate: daysFrom(now, -(index * 1.8 + next())),
    };
  });
}

/**
 * A tree: 102 and 103 lie inside 101, while 101, 104 and 105 stand at the top. Project ids and
 * channel ids each run on through the whole tree without repeating, and the second account's
 * project has 201, so no id turns up in both accounts.
 */
function seedProjects(): ProjectNode[] {
  // The key is typed as a plain string, so the compiler does not notice a misspelt one.
  const channel = (id: number, name: string, pluginKey: string) => ({ id, name, plugin: { pluginKey } });
  return [
    {
      id: 101,
      name: 'Skyforge',
      description: 'Floating islands, brass airships, a hundred small winds',
      workChannels: [
        channel(1001, 'World and rules', 'PLAN_AGENT'),
        channel(1002, 'Key art', 'ART_GENERATOR'),
        channel(1003, 'Airship models', 'GENERAL_3D_GENERATOR'),
      ],
      projects: [
        {
          id: 102,
          name: 'Heroes',
          workChannels: [
            channel(1004, 'Captain Iro', 'CURATION_CHARACTER_TURNAROUND_GENERATOR'),
            channel(1005, 'Iro, walk and jump', 'CURATION_SPRITE_SHEET_GENERATOR'),
          ],
          projects: [],
        },
        {
          id: 103,
          name: 'Sound',
          workChannels: [
            channel(1006, 'Above the clouds', 'CURATION_SOUND_BGM_GENERATOR'),
            channel(1007, 'Engines and wind', 'CURATION_SOUND_SFX_GENERATOR'),
          ],
          projects: [],
        },
      ],
    },
    {
      id: 104,
      name: 'PixelQuest',
      description: 'A dungeon that remembers you',
      workChannels: [
        channel(1008, 'Monsters', 'CURATION_SPRITE_SHEET_GENERATOR'),
        channel(1009, 'Spells', 'CURATION_SKILL_ICON_GENERATOR'),
        channel(1010, 'Game code', 'GODOT_VIBE_CODING_AGENT'),
      ],
      projects: [],
    },
    { id: 105, name: 'Tidebound', description: null, workChannels: [], projects: [] },
  ];
}

/**
 * The rows do not stand in the order of sortOrder: English has 1 but comes second. Whoever shows
 * them in order has to sort, and has to expect null, which the inactive Japanese has.
 */
export function seedLocales(): ServiceLocale[] {
  // The default follows from the code alone, so exactly one row can have it as long as en-US is
  // listed once. Rows are active unless the last argument says otherwise.
  const locale = (code: string, displayName: string, sortOrder: number | null, isActive = true) => ({
    code,
    displayName,
    isActive,
    isDefault: code === 'en-US',
    sortOrder,
  });
  return [
    locale('ko-KR', '한국어', 2),
    locale('en-US', 'English', 1),
    locale('fr-FR', 'Français (France)', 3),
    locale('fr-CA', 'Français (Canada)', 4),
    locale('ja-JP', '日本語', null, false),
  ];
}

/**
 * The numbers come from the order in which categoryNames lists its keys, beginning with 1. Moving
 * an entry there renumbers the categories here.
 */
export function seedWorkspaceCategories(): WorkspaceCategory[] {
  return Object.entries(categoryNames).map(([categoryCode, displayName], index) => ({
    categoryCode,
    displayName,
    sortNum: index + 1,
    isActive: true,
  }));
}

/**
 * The title is passed on as plain text, whereas the body goes through richText and becomes a JSON
 * document.
 */
interface Wording {
  title: string;
  /** One paragraph an entry; one that begins with "- " is a point of a list. */
  body: string[];
}

/**
 * Twelve notices, newest first, with ids from 300 down to 289 by position. The origin is needed
 * only for the address of the banner picture, which has to be absolute.
 */
export function seedNotices(now: Date, origin: string): Notice[] {
  // Both languages are required by the type, so a notice that lacks one does not compile. The
  // banner is the bare name of a picture; folder and ending are added below.
  const written: { days: number; category: Notice['category']; banner?: string; en: Wording; ko: Wording }[] = [
    {
      days: -2,
      category: 'EVENT',
      banner: 'airships-over-morning-clouds',
      en: {
        title: 'Weekend game jam: 48 hours, one theme',
        body: [
          'The theme is announced on Friday at 18:00. Everything that you make with Quorvel during the jam may be sold afterwards.',
          '- Teams of one to four people',
          '- 2,000 credits for every team that hands in a playable build',
          '- The ten best games are shown on the home page',
        ],
      },
      ko: {
        title: '주말 게임 잼: 48시간, 하나의 주제',
        body: [
          '주제는 금요일 18시에 공개됩니다. 게임 잼 동안 Quorvel로 만든 결과물은 이후에 판매할 수 있습니다.',
          '- 1~4인 팀',
          '- 플레이 가능한 빌드를 제출한 모든 팀에 2,000 크레딧 지급',
          '- 우수작 10편을 홈 화면에 소개',
        ],
      },
    },
    {
      days: -5,
      category: 'PATCH_NOTES',
      en: {
        title: 'Desktop 0.8.3',
        body: [
          'This version makes long sessions calmer.',
          '- The sprite editor keeps up to 200 steps of history',
          '- Models load about twice as fast',
          '- A lost connection no longer interrupts a running generation',
        ],
      },
      ko: {
        title: '데스크톱 0.8.3',
        body: [
          '오래 작업해도 더 편안한 버전입니다.',
          '- 스프라이트 에디터가 최대 200단계의 작업 기록을 보관합니다',
          '- 모델을 약 두 배 빠르게 불러옵니다',
          '- 연결이 끊겨도 진행 중인 생성 작업이 중단되지 않습니다',
        ],
      },
    },
    {
      days: -12,
      category: 'ANNOUNCEMENTS',
      en: {
        title: 'Maintenance on Sunday, 03:00 to 04:00 UTC',
        body: [
          'Generations are paused for up to an hour. Projects on your computer can be opened and edited as usual.',
        ],
      },
      ko: {
        title: '일요일 03:00~04:00(UTC) 점검 안내',
        body: [
          '최대 한 시간 동안 생성 작업이 중지됩니다. 컴퓨터에 저장된 프로젝트는 평소처럼 열고 편집할 수 있습니다.',
        ],
      },
    },
    {
      days: -20,
      category: 'PATCH_NOTES',
      en: {
        title: 'Desktop 0.8.2',
        body: ['- Sprite sheets export with their metadata', '- Canadian French is a language of its own'],
      },
      ko: {
        title: '데스크톱 0.8.2',
        body: ['- 스프라이트 시트를 메타데이터와 함께 내보냅니다', '- 캐나다 프랑스어가 별도 언어로 추가되었습니다'],
      },
    },
    {
      days: -33,
      category: 'ANNOUNCEMENTS',
      en: {
        title: 'Voices in 14 languages',
        body: ['The voice plugin now speaks 14 languages. Mark feelings in the script and it follows them.'],
      },
      ko: {
        title: '14개 언어의 음성',
        body: ['이제 음성 플러그인이 14개 언어를 지원합니다. 대본에 감정을 표시하면 그대로 연기합니다.'],
      },
    },
    {
      days: -47,
      category: 'EVENT',
      en: {
        title: 'Show us your worst first draft',
        body: ['Post the first picture of your game beside the finished one. Every post gets 300 credits.'],
      },
      ko: {
        title: '가장 서툰 첫 초안을 보여주세요',
        body: ['게임의 첫 그림과 완성본을 나란히 올려주세요. 참여하신 모든 분께 300 크레딧을 드립니다.'],
      },
    },
    {
      days: -58,
      category: 'PATCH_NOTES',
      en: { title: 'Desktop 0.8.1', body: ['- Godot projects open with diagnostics', '- Faster start on macOS'] },
      ko: {
        title: '데스크톱 0.8.1',
        body: ['- Godot 프로젝트를 진단과 함께 엽니다', '- macOS에서 더 빠르게 시작합니다'],
      },
    },
    {
      days: -74,
      category: 'ANNOUNCEMENTS',
      en: {
        title: 'What belongs to you',
        body: [
          'Everything that you make belongs to you, and it lies in your own project folder. Our terms now say so in one sentence.',
        ],
      },
      ko: {
        title: '결과물은 당신의 것입니다',
        body: [
          '만든 모든 것은 당신의 소유이며 당신의 프로젝트 폴더에 저장됩니다. 이제 약관에도 한 문장으로 적혀 있습니다.',
        ],
      },
    },
    {
      days: -90,
      category: 'PATCH_NOTES',
      en: { title: 'Desktop 0.8.0', body: ['- The 3D maker rigs and animates characters', '- A calmer, darker look'] },
      ko: {
        title: '데스크톱 0.8.0',
        body: ['- 3D 메이커가 캐릭터를 리깅하고 움직입니다', '- 더 차분하고 어두운 화면'],
      },
    },
    {
      days: -118,
      category: 'EVENT',
      en: { title: 'A birthday sale on credits', body: ['Credit packs cost 15 % less until the end of the month.'] },
      ko: { title: '생일 기념 크레딧 할인', body: ['이달 말까지 크레딧 팩을 15% 할인합니다.'] },
    },
    {
      days: -140,
      category: 'ANNOUNCEMENTS',
      en: {
        title: 'Support answers at the weekend too',
        body: ['Write to us from the contact page, seven days a week.'],
      },
      ko: {
        title: '주말에도 고객 문의에 답변합니다',
        body: ['고객 문의 페이지에서 일주일 내내 문의하실 수 있습니다.'],
      },
    },
    {
      days: -171,
      category: 'ANNOUNCEMENTS',
      en: {
        title: 'Welcome to Quorvel Desktop',
        body: ['Plan it, draw it, model it, score it and code it, in one place.'],
      },
      ko: {
        title: 'Quorvel Desktop에 오신 것을 환영합니다',
        body: ['기획, 그림, 모델, 음악, 코드를 한곳에서 만드세요.'],
      },
    },
  ];
  // Without a banner the spread gets undefined, which adds nothing, so the notice has no
  // bannerImageUrl key at all instead of one that is undefined.
  return written.map(({ days, category, banner, en, ko }, index) => ({
    id: 300 - index,
    title: { en: en.title, ko: ko.title },
    category,
    createdAt: daysFrom(now, days),
    content: { en: richText(en.body), ko: richText(ko.body) },
    ...(banner && { bannerImageUrl: `${origin}/files/pictures/${banner}.jpg` }),
  }));
}

/**
 * Turns the lines into a document tree and returns it as a JSON string. All points are gathered
 * into a single list behind the paragraphs, whatever their place: "a", "- b", "c" comes out as a,
 * c and then the list with b. Points therefore belong at the end of a body, as they are in the
 * notices above.
 */
function richText(lines: string[]): string {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] });
  const points = lines.filter((line) => line.startsWith('- '));
  // A list item holds a paragraph and not bare text. The first two characters, the dash and the
  // space, are cut off because the list itself stands for them.
  const list = {
    type: 'bulletList',
    content: points.map((point) => ({ type: 'listItem', content: [paragraph(point.slice(2))] })),
  };
  // map also hands over the index, which paragraph ignores. A second parameter added to paragraph
  // would receive it.
  const paragraphs = lines.filter((line) => !line.startsWith('- ')).map(paragraph);
  // The list is left out when there are no points, so that no empty list gets into the document.
  return JSON.stringify({ type: 'doc', content: points.length > 0 ? [...paragraphs, list] : paragraphs });
}
