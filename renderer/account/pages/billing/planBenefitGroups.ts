// What a plan's credits are good for: for some plugins, how often they can run in a month.

declare module '../../../core/services' {
  interface AppServices {
    /** The catalogue, as far as prices go. */
    pricedPlugins: { list(): Promise<readonly PricedPlugin[]> };
  }
}

interface PlanBenefit {
  /** Korean source text. */
  title: string;
  pluginType: string;
  /** The plugin's feature that is priced; without one its base price counts. */
  feature?: string;
  unit: 'item' | 'call';
}

export const PLAN_BENEFIT_GROUPS: readonly { title: string; items: readonly PlanBenefit[] }[] = [
  {
    title: '2D 이미지',
    items: [
      { title: 'Game Art 에셋', pluginType: 'image.artwork', unit: 'item' },
      { title: '스프라이트 시트', pluginType: 'sprite.sprite', unit: 'item' },
    ],
  },
  {
    title: '사운드 제작',
    items: [
      { title: 'SFX/효과음', pluginType: 'sound.sfx', unit: 'item' },
      { title: '배경음악/BGM', pluginType: 'sound.bgm', feature: '30', unit: 'item' },
    ],
  },
  {
    title: '3D 제작',
    items: [{ title: '3D생성', pluginType: 'three_d.ai_maker', feature: 'generate_model', unit: 'item' }],
  },
  {
    title: 'AI 에이전트',
    items: [
      { title: 'Vibe Coding', pluginType: 'code.vibe_coding', unit: 'call' },
      { title: 'Game Design', pluginType: 'planning.game_planning', unit: 'call' },
    ],
  },
];

/** What a price needs of a plugin of the catalogue. */
export interface PricedPlugin {
  pluginType: string;
  manifest: {
    creditCost?: { base: number };
    featureCreditCosts?: Readonly<Record<string, number>>;
  };
}

export function benefitCreditCost(
  plugins: readonly PricedPlugin[],
  pluginType: string,
  feature?: string,
): number | undefined {
  const manifest = plugins.find((plugin) => plugin.pluginType === pluginType)?.manifest;
  return feature === undefined ? manifest?.creditCost?.base : manifest?.featureCreditCosts?.[feature];
}
